/*
 * Draws a small pill with a text or an icon, in one of four variants. The classes are exported
 * too, for elements that should look like a badge without being one.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * An icon gets size-3 unless its own class already names a size.
 */
export const badgeVariants = cva(
  [
    'focus-ring inline-flex h-5 w-fit shrink-0 select-none items-center gap-1 whitespace-nowrap rounded-pill border',
    "border-transparent px-2 font-medium text-2xs [&_svg:not([class*='size-'])]:size-3 [&_svg]:shrink-0",
  ],
  {
    variants: {
      variant: {
        default: 'bg-primary text-primary-foreground',
        secondary: 'bg-secondary text-secondary-foreground',
        outline: 'border-border text-foreground',
        destructive: 'bg-destructive text-destructive-foreground',
      },
    },
    defaultVariants: { variant: 'default' },
  },
)

export interface BadgeProps extends ComponentProps<'span'>, VariantProps<typeof badgeVariants> {
  asChild?: boolean
}

/**
 * With asChild no span is made: the Slot gives classes and props to its single child, such as a
 * link.
 */
export function Badge({ asChild, className, variant, ...props }: BadgeProps) {
  const Element = asChild ? Slot.Root : 'span'
  return <Element data-slot="badge" className={cn(badgeVariants({ variant }), className)} {...props} />
}
