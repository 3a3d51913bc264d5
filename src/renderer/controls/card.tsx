/*
 * Lays out a panel from stateless parts that the caller nests. The card itself pads only above and
 * below; header, content and footer bring their own padding at the sides, so a child placed
 * straight into the card reaches its edges.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Card({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card"
      className={cn(
        'flex flex-col gap-4 rounded-xl border bg-card py-4 text-card-foreground text-sm',
        className,
      )}
      {...props}
    />
  )
}

/**
 * The second column exists only while an element with the slot "card-action" is inside, so that
 * attribute is part of the layout and must keep its value.
 */
export function CardHeader({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="card-header"
      className={cn(
        'grid auto-rows-min items-start gap-1 px-4 has-data-[slot=card-action]:grid-cols-[1fr_auto]',
        className,
      )}
      {...props}
    />
  )
}

export function CardTitle({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="card-title" className={cn('font-semibold text-base', className)} {...props} />
}

export function CardDescription({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="card-description" className={cn('text-muted-foreground', className)} {...props} />
}

/** Stands at the right of the title and description. */
export function CardAction({ className, ...props }: ComponentProps<'div'>) {
  // The place in the grid is given outright, so the action may be written before or after the
  // title. Title and description then fill the two rows of the first column beside it.
  return (
    <div
      data-slot="card-action"
      className={cn('col-start-2 row-span-2 row-start-1 self-start justify-self-end', className)}
      {...props}
    />
  )
}

export function CardContent({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="card-content" className={cn('px-4', className)} {...props} />
}

export function CardFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="card-footer" className={cn('flex items-center gap-2 px-4', className)} {...props} />
}
