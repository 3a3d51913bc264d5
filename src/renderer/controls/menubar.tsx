import { CheckIcon, ChevronRightIcon, CircleIcon } from 'lucide-react'
import { Menubar as Primitive } from 'radix-ui'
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
  sideOffset = 6,
  ...props
}: MenubarContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="menubar-content"
        align={align}
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(
          menuPanelClass,
          'max-h-(--radix-menubar-content-available-height) origin-(--radix-menubar-content-transform-origin)',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}

export function MenubarGroup(props: ComponentProps<typeof Primitive.Group>) {
  return <Primitive.Group data-slot="menubar-group" {...props} />
}

export interface MenubarItemProps extends ComponentProps<typeof Primitive.Item> {
  variant?: 'default' | 'destructive'
}

export function MenubarItem({ className, variant, ...props }: MenubarItemProps) {
  return (
    <Primitive.Item
      data-slot="menubar-item"
      className={cn(menuItemClass, variant === 'destructive' && menuItemDestructiveClass, className)}
      {...props}
    />
  )
}

export function MenubarCheckboxItem({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem
      data-slot="menubar-checkbox-item"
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

export function MenubarRadioGroup(props: ComponentProps<typeof Primitive.RadioGroup>) {
  return <Primitive.RadioGroup data-slot="menubar-radio-group" {...props} />
}

export function MenubarRadioItem({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem
      data-slot="menubar-radio-item"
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

export function MenubarLabel({ className, ...props }: ComponentProps<typeof Primitive.Label>) {
  return <Primitive.Label data-slot="menubar-label" className={cn(menuLabelClass, className)} {...props} />
}

export function MenubarSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="menubar-separator"
      className={cn(menuSeparatorClass, className)}
      {...props}
    />
  )
}

export function MenubarShortcut({ className, ...props }: ComponentProps<'span'>) {
  return <span data-slot="menubar-shortcut" className={cn(menuShortcutClass, className)} {...props} />
}

export function MenubarSub(props: ComponentProps<typeof Primitive.Sub>) {
  return <Primitive.Sub {...props} />
}

export function MenubarSubTrigger({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger>) {
  return (
    <Primitive.SubTrigger
      data-slot="menubar-sub-trigger"
      className={cn(menuItemClass, 'data-[state=open]:bg-accent', className)}
      {...props}
    >
      {children}
      <ChevronRightIcon className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  )
}

export interface MenubarSubContentProps extends ComponentProps<typeof Primitive.SubContent> {
  container?: PortalTarget
}

export function MenubarSubContent({ className, container, ...props }: MenubarSubContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.SubContent
        data-slot="menubar-sub-content"
        collisionPadding={8}
        className={cn(
          menuPanelClass,
          'max-h-(--radix-menubar-content-available-height) origin-(--radix-menubar-content-transform-origin)',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}
