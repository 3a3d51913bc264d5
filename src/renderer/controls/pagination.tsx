/*
 * Draws the parts of a page navigation and keeps no state: the caller decides which pages are
 * listed, where each link leads and which one is active. The steps back and forward are built on
 * the same link as the page numbers, so look and `aria-current` are settled in one place. Props
 * are spread after the defaults, so a caller's own `aria-label` or `size` wins.
 */
import { ChevronLeftIcon, ChevronRightIcon, EllipsisIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { type ButtonProps, buttonVariants } from './button.tsx'
import { cn } from './cn.ts'

export function Pagination({ className, ...props }: ComponentProps<'nav'>) {
  return (
    <nav
      data-slot="pagination"
      aria-label="Pagination"
      className={cn('mx-auto flex w-full justify-center', className)}
      {...props}
    />
  )
}

export function PaginationContent({ className, ...props }: ComponentProps<'ul'>) {
  return <ul data-slot="pagination-content" className={cn('flex items-center gap-1', className)} {...props} />
}

export function PaginationItem(props: ComponentProps<'li'>) {
  return <li data-slot="pagination-item" {...props} />
}

/**
 * `size` is the button's, because the link borrows the button's classes.
 */
export interface PaginationLinkProps extends ComponentProps<'a'>, Pick<ButtonProps, 'size'> {
  isActive?: boolean
}

/**
 * `isActive` is taken out here and doesn't reach the anchor. It sets both the outline and
 * `aria-current`, which is left off entirely when undefined.
 */
export function PaginationLink({ className, isActive, size = 'icon', ...props }: PaginationLinkProps) {
  return (
    <a
      data-slot="pagination-link"
      aria-current={isActive ? 'page' : undefined}
      className={cn(
        buttonVariants({ size, variant: isActive ? 'outline' : 'ghost' }),
        'tabular-nums',
        className,
      )}
      {...props}
    />
  )
}

/**
 * The icon and text written here win over `children` from the props, so a caller can't replace
 * them. The default size makes room for the text, which `icon` is not meant for.
 */
export function PaginationPrevious({ className, ...props }: PaginationLinkProps) {
  return (
    <PaginationLink aria-label="Previous page" size="default" className={cn('px-2', className)} {...props}>
      <ChevronLeftIcon />
      <span>Previous</span>
    </PaginationLink>
  )
}

export function PaginationNext({ className, ...props }: PaginationLinkProps) {
  return (
    <PaginationLink aria-label="Next page" size="default" className={cn('px-2', className)} {...props}>
      <span>Next</span>
      <ChevronRightIcon />
    </PaginationLink>
  )
}

/**
 * The icon is hidden from screen readers, which get the unseen text instead.
 */
export function PaginationEllipsis({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="pagination-ellipsis"
      className={cn('flex size-7 items-center justify-center text-muted-foreground', className)}
      {...props}
    >
      <EllipsisIcon aria-hidden className="size-4" />
      <span className="sr-only">More pages</span>
    </span>
  )
}
