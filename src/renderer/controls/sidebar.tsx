/*
 * Lays out a navigation column and its entries. Header, content and footer are stacked, and the
 * content takes the height that is left and scrolls by itself. Inside it, groups hold lists whose
 * entries are buttons, or the caller's own element. Nothing here knows the current page: the
 * caller says so with `isActive`.
 */
import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** A column of navigation at the side of a page. Give it an `aria-label` when a page has more than one. */
export function Sidebar({ className, ...props }: ComponentProps<'nav'>) {
  return (
    <nav
      data-slot="sidebar"
      className={cn(
        'flex h-full w-60 shrink-0 flex-col border-sidebar-border border-r bg-sidebar text-sidebar-foreground text-sm',
        className,
      )}
      {...props}
    />
  )
}

export function SidebarHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="sidebar-header" className={cn('flex flex-col gap-2 p-2', className)} {...props} />
}

/**
 * Without `min-h-0` a flex child won't shrink below its content, and a long list would push the
 * footer out instead of scrolling.
 */
export function SidebarContent({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="sidebar-content"
      className={cn('flex min-h-0 flex-1 flex-col overflow-y-auto', className)}
      {...props}
    />
  )
}

export function SidebarFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="sidebar-footer" className={cn('flex flex-col gap-2 p-2', className)} {...props} />
}

export function SidebarGroup({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="sidebar-group" className={cn('flex flex-col gap-0.5 p-2', className)} {...props} />
}

export function SidebarGroupLabel({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="sidebar-group-label"
      className={cn(
        'flex h-6 select-none items-center px-2 font-medium text-sidebar-foreground/70 text-xs',
        className,
      )}
      {...props}
    />
  )
}

export function SidebarMenu({ className, ...props }: ComponentProps<'ul'>) {
  return <ul data-slot="sidebar-menu" className={cn('flex flex-col gap-px', className)} {...props} />
}

/**
 * `group/item` lets what is inside react to the pointer being anywhere on the entry, and
 * `relative` lets it be placed against the entry.
 */
export function SidebarMenuItem({ className, ...props }: ComponentProps<'li'>) {
  return <li data-slot="sidebar-menu-item" className={cn('group/item relative', className)} {...props} />
}

export interface SidebarMenuButtonProps extends ComponentProps<'button'> {
  /**
   * Puts look and attributes on the single child, such as a link, instead of rendering a button.
   */
  asChild?: boolean
  /** The page that this entry leads to is the one on screen. */
  isActive?: boolean
}

/**
 * `type` defaults to `button` because a plain button inside a form would submit it. It is taken
 * out of the props, so with `asChild` it doesn't reach the child.
 */
export function SidebarMenuButton({
  asChild,
  className,
  isActive = false,
  type = 'button',
  ...props
}: SidebarMenuButtonProps) {
  // The look of the current page hangs on `aria-current`, not on `isActive`, so what is seen and
  // what is read out agree. The label is shortened only if it is a `span` and the last direct
  // child.
  const classes = cn(
    'focus-ring-inset flex h-7 w-full min-w-0 select-none items-center gap-2 rounded-md px-2 text-left',
    'focus-visible:outline-sidebar-ring hover:bg-sidebar-accent hover:text-sidebar-accent-foreground',
    'aria-[current=page]:bg-sidebar-accent aria-[current=page]:font-medium aria-[current=page]:text-sidebar-accent-foreground',
    'disabled:pointer-events-none disabled:opacity-60 [&>span:last-child]:truncate',
    "[&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
    className,
  )
  // Undefined leaves the attribute off, so that other entries carry no `aria-current` at all.
  const current = isActive ? 'page' : undefined
  if (asChild) {
    // Slot needs exactly one element as its child and merges these classes with the child's own.
    return <Slot.Root data-slot="sidebar-menu-button" aria-current={current} className={classes} {...props} />
  }
  return (
    <button
      data-slot="sidebar-menu-button"
      type={type}
      aria-current={current}
      className={classes}
      {...props}
    />
  )
}
