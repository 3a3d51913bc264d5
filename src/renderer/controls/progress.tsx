/*
 * Draws a bar whose width is the share of `value` in `max`, or a full pulsing bar when that share
 * can't be told.
 */
import { Progress as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** Without a value it says that something is going on, but not how far it is. */
export function Progress({ className, max = 100, value, ...props }: ComponentProps<typeof Primitive.Root>) {
  // A `max` of 0 counts as unknown, which also avoids dividing by it. The width is kept within 0
  // and 100: 30 of 120 gives 25%, 130 of 100 gives 100%.
  const known = typeof value === 'number' && max > 0
  return (
    <Primitive.Root
      data-slot="progress"
      max={max}
      value={value}
      className={cn('relative h-1.5 w-full overflow-hidden rounded-pill bg-primary/15', className)}
      {...props}
    >
      <Primitive.Indicator
        className={cn(
          'h-full rounded-pill bg-primary transition-[width] duration-200',
          !known && 'w-full animate-pulse',
        )}
        style={known ? { width: `${Math.min(100, Math.max(0, (value / max) * 100))}%` } : undefined}
      />
    </Primitive.Root>
  )
}
