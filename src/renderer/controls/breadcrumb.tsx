/*
 * Draws the path to a page as a `nav` around an ordered list, from stateless parts that the caller
 * nests. The caller's props are spread after the preset attributes and so replace them, while
 * `className` is merged with the preset classes.
 */
import { ChevronRightIcon, EllipsisIcon } from 'lucide-react'
import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Breadcrumb(props: ComponentProps<'nav'>) {
  return <nav data-slot="breadcrumb" aria-label="Breadcrumb" {...props} />
}

export function BreadcrumbList({ className, ...props }: ComponentProps<'ol'>) {
  return (
    <ol
      data-slot="breadcrumb-list"
      className={cn('flex flex-wrap items-center gap-1 break-words text-muted-foreground text-sm', className)}
      {...props}
    />
  )
}

export function BreadcrumbItem({ className, ...props }: ComponentProps<'li'>) {
  return (
    <li data-slot="breadcrumb-item" className={cn('inline-flex items-center gap-1', className)} {...props} />
  )
}

export function BreadcrumbLink({
  asChild,
  className,
  ...props
}: ComponentProps<'a'> & { asChild?: boolean }) {
  // With `asChild` the slot puts the classes and attributes on the one child element, such as a
  // router's link, and no `a` of its own is drawn.
  const Element = asChild ? Slot.Root : 'a'
  return (
    <Element
      data-slot="breadcrumb-link"
      className={cn('focus-ring rounded-sm hover:text-foreground', className)}
      {...props}
    />
  )
}

/** The page that is open now, at the end of the path. */
export function BreadcrumbPage({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="breadcrumb-page"
      aria-current="page"
      className={cn('text-foreground', className)}
      {...props}
    />
  )
}

/**
 * It is a list item itself, so it stands between two items and not inside one. Children take the
 * place of the chevron, which is drawn only when they are null or undefined.
 */
export function BreadcrumbSeparator({ children, className, ...props }: ComponentProps<'li'>) {
  return (
    <li
      data-slot="breadcrumb-separator"
      role="presentation"
      aria-hidden
      className={cn('[&>svg]:size-3.5', className)}
      {...props}
    >
      {children ?? <ChevronRightIcon />}
    </li>
  )
}

/**
 * The icon is hidden from screen readers, so the invisible word "More" is what they read. Both are
 * written as children here, and children passed in the props are not drawn.
 */
export function BreadcrumbEllipsis({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="breadcrumb-ellipsis"
      className={cn('flex size-5 items-center justify-center', className)}
      {...props}
    >
      <EllipsisIcon aria-hidden className="size-4" />
      <span className="sr-only">More</span>
    </span>
  )
}
