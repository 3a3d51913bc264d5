/*
 * Builds a searchable list of commands on `cmdk`, to stand in a page or in a dialog. `cmdk`
 * matches the items against the typed text and keeps track of the highlighted one; the parts here
 * add the look and have to be placed inside a `Command`. `CommandDialog` brings that `Command`
 * along, so its children are the input and the list themselves.
 */
import { Command as Primitive } from 'cmdk'
import { SearchIcon } from 'lucide-react'
import { type ComponentProps, useRef } from 'react'
import { cn } from './cn.ts'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from './dialog.tsx'
import { useMarkedOption } from './marked-option.ts'
import { menuItemClass, menuSeparatorClass, menuShortcutClass } from './menu-look.ts'

/** A list that narrows while the user types. `label` names it for screen readers. */
export function Command({ className, label = 'Commands', ...props }: ComponentProps<typeof Primitive>) {
  // The input and the list are the caller's children, so they are looked up under the root through
  // functions. During the first render the ref is still null and neither could be handed over.
  const root = useRef<HTMLDivElement>(null)
  useMarkedOption(
    () => root.current?.querySelector('input'),
    () => root.current?.querySelector('[role="listbox"]'),
  )
  return (
    <Primitive
      ref={root}
      data-slot="command"
      label={label}
      className={cn(
        'flex h-full w-full flex-col overflow-hidden rounded-lg bg-popover text-popover-foreground text-sm',
        className,
      )}
      {...props}
    />
  )
}

export interface CommandDialogProps extends ComponentProps<typeof Dialog> {
  className?: string
  description?: string
  title?: string
}

export function CommandDialog({
  children,
  className,
  description = 'Type to narrow the list, then choose with the arrow keys and Enter.',
  title = 'Commands',
  ...props
}: CommandDialogProps) {
  // The title names both the dialog and the list in it. Title and description are hidden from view
  // but remain for screen readers. Without padding and gap, the line under the search row runs
  // from edge to edge.
  return (
    <Dialog {...props}>
      <DialogContent
        showCloseButton={false}
        className={cn('mt-[12vh] max-w-xl gap-0 overflow-hidden p-0', className)}
      >
        <DialogTitle className="sr-only">{title}</DialogTitle>
        <DialogDescription className="sr-only">{description}</DialogDescription>
        <Command label={title}>{children}</Command>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Class and props go to the input, not to the row around it that holds the icon and the line.
 */
export function CommandInput({ className, ...props }: ComponentProps<typeof Primitive.Input>) {
  return (
    <div data-slot="command-input-row" className="flex h-9 shrink-0 items-center gap-2 border-b px-3">
      <SearchIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <Primitive.Input
        data-slot="command-input"
        className={cn('h-full w-full bg-transparent outline-none disabled:opacity-60', className)}
        {...props}
      />
    </div>
  )
}

/**
 * `cmdk` scrolls the highlighted item into view; the scroll padding keeps it a little off the edge
 * when it does.
 */
export function CommandList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      data-slot="command-list"
      className={cn('max-h-80 scroll-py-1 overflow-y-auto overflow-x-hidden', className)}
      {...props}
    />
  )
}

/**
 * `cmdk` renders this only while no item matches the typed text, so it can always stand in the
 * list.
 */
export function CommandEmpty({ className, ...props }: ComponentProps<typeof Primitive.Empty>) {
  return (
    <Primitive.Empty
      data-slot="command-empty"
      className={cn('py-6 text-center text-muted-foreground', className)}
      {...props}
    />
  )
}

/**
 * `cmdk` draws the heading itself, from the `heading` prop, so it can be styled only through the
 * attribute that it carries.
 */
export function CommandGroup({ className, ...props }: ComponentProps<typeof Primitive.Group>) {
  return (
    <Primitive.Group
      data-slot="command-group"
      className={cn(
        'p-1 [&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:py-1 [&_[cmdk-group-heading]]:font-medium',
        '[&_[cmdk-group-heading]]:text-muted-foreground [&_[cmdk-group-heading]]:text-xs',
        className,
      )}
      {...props}
    />
  )
}

/**
 * `data-selected` marks the item that the arrow keys or the pointer are on and that Enter would
 * run. It is no lasting choice.
 */
export function CommandItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      data-slot="command-item"
      className={cn(
        menuItemClass,
        // This kit writes "false" where others leave the attribute out.
        'data-[disabled=false]:pointer-events-auto data-[disabled=false]:opacity-100',
        'data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground',
        className,
      )}
      {...props}
    />
  )
}

/**
 * `cmdk` leaves the separator out while there is text in the search, unless `alwaysRender` is set.
 */
export function CommandSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="command-separator"
      className={cn(menuSeparatorClass, className)}
      {...props}
    />
  )
}

/**
 * Only shows the keys as text; it doesn't listen for them.
 */
export function CommandShortcut({ className, ...props }: ComponentProps<'span'>) {
  return <span data-slot="command-shortcut" className={cn(menuShortcutClass, className)} {...props} />
}
