import { CheckIcon, ChevronRightIcon, CircleIcon } from 'lucide-react'
import { ContextMenu as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import {
  menuCheckItemClass,
  menuCheckMarkClass,
  menuItemClass,
  menuItemDestructiveClass,
  menuLabelClass,
  menuPanelClass,
  menuSeparatorClass,
  menuShortcutClass,
} from './menu-look.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'

export function ContextMenu(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} />
}

export function ContextMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="context-menu-trigger" {...props} />
}

export interface ContextMenuContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

export function ContextMenuContent({ className, container, ...props }: ContextMenuContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="context-menu-content"
        collisionPadding={8}
        className={cn(
          menuPanelClass,
          'max-h-(--radix-context-menu-content-available-height) origin-(--radix-context-menu-content-transform-origin)',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}

export function ContextMenuGroup(props: ComponentProps<typeof Primitive.Group>) {
  return <Primitive.Group data-slot="context-menu-group" {...props} />
}

export interface ContextMenuItemProps extends ComponentProps<typeof Primitive.Item> {
  variant?: 'default' | 'destructive'
}

export function ContextMenuItem({ className, variant, ...props }: ContextMenuItemProps) {
  return (
    <Primitive.Item
      data-slot="context-menu-item"
      className={cn(menuItemClass, variant === 'destructive' && menuItemDestructiveClass, className)}
      {...props}
    />
  )
}

export function ContextMenuCheckboxItem({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem
      data-slot="context-menu-checkbox-item"
      className={cn(menuItemClass, menuCheckItemClass, className)}
      {...props}
    >
      <span className={menuCheckMarkClass}>
        <Primitive.ItemIndicator>
          <CheckIcon />
        </Primitive.ItemIndicator>
      </span>
      {children}
    </Primitive.CheckboxItem>
  )
}

export function ContextMenuRadioGroup(props: ComponentProps<typeof Primitive.RadioGroup>) {
  return <Primitive.RadioGroup data-slot="context-menu-radio-group" {...props} />
}

export function ContextMenuRadioItem({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem
      data-slot="context-menu-radio-item"
      className={cn(menuItemClass, menuCheckItemClass, className)}
      {...props}
    >
      <span className={menuCheckMarkClass}>
        <Primitive.ItemIndicator>
          <CircleIcon className="size-2 fill-current" />
        </Primitive.ItemIndicator>
      </span>
      {children}
    </Primitive.RadioItem>
  )
}

export function ContextMenuLabel({ className, ...props }: ComponentProps<typeof Primitive.Label>) {
  return (
    <Primitive.Label data-slot="context-menu-label" className={cn(menuLabelClass, className)} {...props} />
  )
}

export function ContextMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="context-menu-separator"
      className={cn(menuSeparatorClass, className)}
      {...props}
    />
  )
}

/** The keys that do the same, at the end of an item. */
export function ContextMenuShortcut({ className, ...props }: ComponentProps<'span'>) {
  return <span data-slot="context-menu-shortcut" className={cn(menuShortcutClass, className)} {...props} />
}

export function ContextMenuSub(props: ComponentProps<typeof Primitive.Sub>) {
  return <Primitive.Sub {...props} />
}

export function ContextMenuSubTrigger({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger>) {
  return (
    <Primitive.SubTrigger
      data-slot="context-menu-sub-trigger"
      className={cn(menuItemClass, 'data-[state=open]:bg-accent', className)}
      {...props}
    >
      {children}
      <ChevronRightIcon className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  )
}

export interface ContextMenuSubContentProps extends ComponentProps<typeof Primitive.SubContent> {
  container?: PortalTarget
}

export function ContextMenuSubContent({ className, container, ...props }: ContextMenuSubContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.SubContent
        data-slot="context-menu-sub-content"
        collisionPadding={8}
        className={cn(
          menuPanelClass,
          'max-h-(--radix-context-menu-content-available-height) origin-(--radix-context-menu-content-transform-origin)',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}
