/*
 * Styles the Radix radio group, which holds the chosen value and moves between the items by arrow
 * keys; the items read their state from it and show it through `data-state`.
 */
import { RadioGroup as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * Items must stand inside this, since they take the value from its context.
 */
export function RadioGroup({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="radio-group" className={cn('grid gap-2', className)} {...props} />
}

/** Round whatever the theme's corners are: the shape says that only one can be chosen. */
export function RadioGroupItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  // The filled circle comes from the `data-state` classes, and the dot is the Indicator, which
  // Radix mounts only while the item is checked.
  return (
    <Primitive.Item
      data-slot="radio-group-item"
      className={cn(
        'focus-ring flex size-4 shrink-0 items-center justify-center rounded-full border border-muted-foreground/70 bg-background',
        'transition-colors duration-100 hover:border-foreground/70 data-[state=checked]:border-primary data-[state=checked]:bg-primary',
        'aria-invalid:border-destructive disabled:pointer-events-none disabled:opacity-60',
        className,
      )}
      {...props}
    >
      <Primitive.Indicator className="size-1.5 rounded-full bg-primary-foreground" />
    </Primitive.Item>
  )
}
