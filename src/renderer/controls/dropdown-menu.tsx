/*
 * Wraps Radix's dropdown menu with the shared menu look and the same key and focus helpers that
 * the context menu uses. The trigger and content are defined here, and the entries come ready-made
 * from menuParts under the 'dropdown-menu' prefix.
 */
import { DropdownMenu as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { moveAtOnce } from './menu-keys.ts'
import { menuPanelClass } from './menu-look.ts'
import { menuParts, menuRoomClass } from './menu-parts.tsx'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'
import { passFocusOn, unlessFocusMoved } from './use-focus-return.ts'

export function DropdownMenu(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} />
}

export function DropdownMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="dropdown-menu-trigger" {...props} />
}

export interface DropdownMenuContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * The panel keeps 4 pixels from its trigger unless told otherwise, and 8 from the edges it could
 * collide with. A caller's onCloseAutoFocus is passed through unlessFocusMoved, but an onBlur or
 * onKeyDownCapture among the other props replaces the menu's handler outright, and with it that
 * part of the focus or key handling.
 */
export function DropdownMenuContent({
  className,
  container,
  onCloseAutoFocus,
  sideOffset = 4,
  ...props
}: DropdownMenuContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(menuPanelClass, menuRoomClass['dropdown-menu'], className)}
        onBlur={passFocusOn}
        onCloseAutoFocus={unlessFocusMoved(onCloseAutoFocus)}
        onKeyDownCapture={moveAtOnce}
        {...props}
      />
    </Primitive.Portal>
  )
}

export const {
  CheckboxItem: DropdownMenuCheckboxItem,
  Group: DropdownMenuGroup,
  Item: DropdownMenuItem,
  Label: DropdownMenuLabel,
  RadioGroup: DropdownMenuRadioGroup,
  RadioItem: DropdownMenuRadioItem,
  Separator: DropdownMenuSeparator,
  Shortcut: DropdownMenuShortcut,
  Sub: DropdownMenuSub,
  SubContent: DropdownMenuSubContent,
  SubTrigger: DropdownMenuSubTrigger,
} = menuParts('dropdown-menu', Primitive)
