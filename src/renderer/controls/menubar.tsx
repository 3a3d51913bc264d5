/*
 * Puts the shared menu look and key handling on Radix's menubar. Bar, triggers and content are
 * wrapped here, while everything inside a menu comes from menuParts. Each MenubarMenu pairs one
 * trigger with one content, and the bar knows which of its menus is open.
 */
import { Menubar as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { moveAtOnce } from './menu-keys.ts'
import { menuPanelClass } from './menu-look.ts'
import { menuParts, menuRoomClass } from './menu-parts.tsx'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'
import { unlessFocusMoved } from './use-focus-return.ts'

export function Menubar({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="menubar"
      className={cn('flex h-8 w-fit items-center gap-0.5 rounded-lg border bg-background p-0.5', className)}
      {...props}
    />
  )
}

export function MenubarMenu(props: ComponentProps<typeof Primitive.Menu>) {
  // Draws no element, so there is nothing to style or to give a data-slot.
  return <Primitive.Menu {...props} />
}

export function MenubarTrigger({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="menubar-trigger"
      className={cn(
        'focus-ring-inset flex h-6 select-none items-center rounded-md px-2 font-medium text-sm',
        'hover:bg-accent data-[state=open]:bg-accent data-[state=open]:text-accent-foreground',
        'disabled:pointer-events-none disabled:opacity-60',
        className,
      )}
      {...props}
    />
  )
}

export interface MenubarContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

export function MenubarContent({
  align = 'start',
  className,
  container,
  onCloseAutoFocus,
  sideOffset = 6,
  ...props
}: MenubarContentProps) {
  // Two handlers matter here. The caller's onCloseAutoFocus is taken out of the props and handed
  // to unlessFocusMoved, since left in them it would replace the wrapped one. moveAtOnce listens
  // in the capture phase to come before the library's own key handler; it leaves the left and
  // right arrows alone, which lead to the neighbouring menus. An onKeyDownCapture in props would
  // take its place.
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="menubar-content"
        align={align}
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(menuPanelClass, menuRoomClass.menubar, className)}
        onCloseAutoFocus={unlessFocusMoved(onCloseAutoFocus)}
        onKeyDownCapture={moveAtOnce}
        {...props}
      />
    </Primitive.Portal>
  )
}

/**
 * Runs once when the module loads, so these components keep their identity for as long as the app
 * runs.
 */
export const {
  CheckboxItem: MenubarCheckboxItem,
  Group: MenubarGroup,
  Item: MenubarItem,
  Label: MenubarLabel,
  RadioGroup: MenubarRadioGroup,
  RadioItem: MenubarRadioItem,
  Separator: MenubarSeparator,
  Shortcut: MenubarShortcut,
  Sub: MenubarSub,
  SubContent: MenubarSubContent,
  SubTrigger: MenubarSubTrigger,
} = menuParts('menubar', Primitive)
