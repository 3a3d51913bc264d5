import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** Stands in for content that is on its way. Give the region around it `aria-busy`. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden
      className={cn('h-4 animate-pulse rounded-md bg-muted', className)}
      {...props}
    />
  )
}
