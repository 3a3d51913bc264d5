/*
 * Wraps Radix's context menu with the shared menu styling, keyboard and focus helpers. The content
 * is portalled to whatever usePortalTarget makes of the container prop, while the entries inside
 * it all come from one menuParts call and are only renamed here.
 */
import { ContextMenu as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { moveAtOnce } from './menu-keys.ts'
import { menuPanelClass } from './menu-look.ts'
import { menuParts, menuRoomClass } from './menu-parts.tsx'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'
import { passFocusOn, unlessFocusMoved } from './use-focus-return.ts'

export function ContextMenu(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} />
}

export function ContextMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="context-menu-trigger" {...props} />
}

export interface ContextMenuContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * The remaining props are spread last, so a caller's onBlur, onKeyDownCapture or collisionPadding
 * replaces the one set here. className and onCloseAutoFocus are taken out first because they have
 * to be combined with the menu's own instead.
 */
export function ContextMenuContent({
  className,
  container,
  onCloseAutoFocus,
  ...props
}: ContextMenuContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="context-menu-content"
        collisionPadding={8}
        className={cn(menuPanelClass, menuRoomClass['context-menu'], className)}
        onBlur={passFocusOn}
        onCloseAutoFocus={unlessFocusMoved(onCloseAutoFocus)}
        onKeyDownCapture={moveAtOnce}
        {...props}
      />
    </Primitive.Portal>
  )
}

/**
 * Called once as the module loads, so these component types stay the same from render to render.
 */
export const {
  CheckboxItem: ContextMenuCheckboxItem,
  Group: ContextMenuGroup,
  Item: ContextMenuItem,
  Label: ContextMenuLabel,
  RadioGroup: ContextMenuRadioGroup,
  RadioItem: ContextMenuRadioItem,
  Separator: ContextMenuSeparator,
  Shortcut: ContextMenuShortcut,
  Sub: ContextMenuSub,
  SubContent: ContextMenuSubContent,
  SubTrigger: ContextMenuSubTrigger,
} = menuParts('context-menu', Primitive)
