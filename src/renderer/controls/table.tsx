/*
 * Styled table elements that leave structure and state to the caller. Lines between rows come from
 * the rows themselves, and header, body and footer adjust them through selectors on their `tr`
 * descendants.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * Props and `className` reach the table, not the box around it, which scrolls sideways when the
 * table is too wide.
 */
export function Table({ className, ...props }: ComponentProps<'table'>) {
  return (
    <div data-slot="table-container" className="relative w-full overflow-x-auto">
      <table data-slot="table" className={cn('w-full caption-bottom text-sm', className)} {...props} />
    </div>
  )
}

export function TableHeader({ className, ...props }: ComponentProps<'thead'>) {
  return <thead data-slot="table-header" className={cn('[&_tr]:border-b', className)} {...props} />
}

/**
 * The last row drops its line, so that it doesn't double the one on top of a footer.
 */
export function TableBody({ className, ...props }: ComponentProps<'tbody'>) {
  return <tbody data-slot="table-body" className={cn('[&_tr:last-child]:border-0', className)} {...props} />
}

export function TableFooter({ className, ...props }: ComponentProps<'tfoot'>) {
  return (
    <tfoot
      data-slot="table-footer"
      className={cn('border-t bg-muted/50 font-medium', className)}
      {...props}
    />
  )
}

/**
 * The selected look needs `data-state="selected"` from the caller.
 */
export function TableRow({ className, ...props }: ComponentProps<'tr'>) {
  return (
    <tr
      data-slot="table-row"
      className={cn('border-b transition-colors hover:bg-muted/50 data-[state=selected]:bg-muted', className)}
      {...props}
    />
  )
}

/**
 * Headings don't wrap, so long ones widen the table until its box scrolls.
 */
export function TableHead({ className, ...props }: ComponentProps<'th'>) {
  return (
    <th
      data-slot="table-head"
      className={cn(
        'h-8 whitespace-nowrap px-2 text-left font-medium text-muted-foreground text-xs',
        className,
      )}
      {...props}
    />
  )
}

/**
 * In a table cell the height is a minimum: longer content makes the row grow.
 */
export function TableCell({ className, ...props }: ComponentProps<'td'>) {
  return <td data-slot="table-cell" className={cn('h-8 px-2 py-1', className)} {...props} />
}

export function TableCaption({ className, ...props }: ComponentProps<'caption'>) {
  return (
    <caption
      data-slot="table-caption"
      className={cn('mt-3 text-muted-foreground text-xs', className)}
      {...props}
    />
  )
}
