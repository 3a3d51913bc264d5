/*
 * Dresses the Radix select in the app's own look: the trigger is styled as a field, the list as a
 * menu. The root holds the value and the open state, and the other parts reach it through context.
 * The text of the chosen item appears in the trigger by way of the value part. The list opens in a
 * portal, and on closing it decides whether the keyboard may go back to the trigger.
 */
import { CheckIcon, ChevronDownIcon, ChevronUpIcon } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { fieldClass } from './input.tsx'
import { moveAtOnce } from './menu-keys.ts'
import { menuItemClass, menuLabelClass, menuPanelClass, menuSeparatorClass } from './menu-look.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'
import { unlessFocusMoved } from './use-focus-return.ts'

/**
 * Carries no `data-slot`, because the root has no element of its own to put it on.
 */
export function Select(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} />
}

/**
 * A SelectLabel inside gives the group its name for screen readers.
 */
export function SelectGroup(props: ComponentProps<typeof Primitive.Group>) {
  return <Primitive.Group data-slot="select-group" {...props} />
}

/**
 * Shows the text of the chosen item, or the placeholder while nothing is chosen.
 */
export function SelectValue(props: ComponentProps<typeof Primitive.Value>) {
  return <Primitive.Value data-slot="select-value" {...props} />
}

export interface SelectTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
  size?: 'default' | 'sm'
}

/**
 * The value is a direct `span` child, so `[&>span]:truncate` shortens a long choice instead of
 * widening the trigger. Radix sets `data-placeholder` while nothing is chosen, which greys the
 * text. The arrow is added after the children, so callers don't pass one.
 */
export function SelectTrigger({ children, className, size = 'default', ...props }: SelectTriggerProps) {
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      className={cn(
        fieldClass,
        'inline-flex w-fit select-none items-center justify-between gap-2 whitespace-nowrap px-2',
        '[&>span]:truncate data-[placeholder]:text-muted-foreground',
        "[&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
        size === 'sm' ? 'h-6 text-xs' : 'h-7',
        className,
      )}
      {...props}
    >
      {children}
      <Primitive.Icon asChild>
        <ChevronDownIcon className="size-3.5 text-muted-foreground" />
      </Primitive.Icon>
    </Primitive.Trigger>
  )
}

export interface SelectContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * `onCloseAutoFocus` is taken out of the props so that the spread further down can't replace the
 * handler that wraps it. `onKeyDownCapture` isn't: a caller who passes one replaces `moveAtOnce`.
 * The offset, the padding and the CSS variables for height and width work only with the `popper`
 * position, so another `position` loses the limits they set.
 */
export function SelectContent({
  children,
  className,
  container,
  onCloseAutoFocus,
  position = 'popper',
  ...props
}: SelectContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="select-content"
        position={position}
        sideOffset={4}
        collisionPadding={8}
        className={cn(
          menuPanelClass,
          'flex max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) flex-col',
          'origin-(--radix-select-content-transform-origin) overflow-hidden p-0',
          className,
        )}
        onCloseAutoFocus={event => {
          // A dialog around it takes the keyboard itself where nobody has it. Else its user has gone on to another field.
          const isFree = document.activeElement?.matches('[role="dialog"], [role="alertdialog"]')
          // `matches` tests the focused element itself, so a field inside a dialog doesn't count
          // as free, only the dialog's own box. Here the caller's handler runs directly, and
          // unless it prevents the default, Radix focuses the trigger.
          if (isFree) onCloseAutoFocus?.(event)
          else unlessFocusMoved(onCloseAutoFocus)(event)
        }}
        onKeyDownCapture={moveAtOnce}
        {...props}
      >
        <Primitive.ScrollUpButton className="flex h-5 shrink-0 items-center justify-center text-muted-foreground">
          <ChevronUpIcon className="size-3.5" />
        </Primitive.ScrollUpButton>
        <Primitive.Viewport className="p-1.5">{children}</Primitive.Viewport>
        <Primitive.ScrollDownButton className="flex h-5 shrink-0 items-center justify-center text-muted-foreground">
          <ChevronDownIcon className="size-3.5" />
        </Primitive.ScrollDownButton>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/**
 * What stands in ItemText is also what the trigger shows once the item is chosen. The check mark
 * stays outside of it, or it would be copied there too; `pr-8` keeps the text clear of it.
 */
export function SelectItem({ children, className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item data-slot="select-item" className={cn(menuItemClass, 'pr-8', className)} {...props}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute right-2 flex">
        <CheckIcon />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  )
}

/**
 * Must stand in a SelectGroup: Radix throws when the label finds no group around it.
 */
export function SelectLabel({ className, ...props }: ComponentProps<typeof Primitive.Label>) {
  return <Primitive.Label data-slot="select-label" className={cn(menuLabelClass, className)} {...props} />
}

/**
 * For the eye only: Radix hides it from screen readers.
 */
export function SelectSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="select-separator"
      className={cn(menuSeparatorClass, className)}
      {...props}
    />
  )
}
