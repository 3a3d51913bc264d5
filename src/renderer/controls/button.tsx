/*
 * Holds the look of a button as a table of classes by variant and size, and a component that
 * applies it. The table is exported on its own so that elements drawn by other libraries can wear
 * the same look, as the calendar's navigation does.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Slot } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * The transparent border takes up the same room as the visible one of `outline`, so variants of
 * one size are equally large. `aria-disabled` is styled like `disabled` for elements that have no
 * such attribute, for instance links. An icon gets the preset size only if its own class names no
 * `size-`.
 */
export const buttonVariants = cva(
  [
    'focus-ring inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap',
    'border border-transparent font-medium transition-colors duration-100',
    'disabled:pointer-events-none disabled:opacity-60 aria-disabled:pointer-events-none aria-disabled:opacity-60',
    "[&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
  ],
  {
    variants: {
      variant: {
        default: 'bg-primary text-primary-foreground hover:bg-primary/85 active:bg-primary/80',
        secondary: 'bg-secondary text-secondary-foreground hover:bg-secondary/70 active:bg-secondary/60',
        outline: 'border-input bg-background text-foreground hover:bg-accent hover:text-accent-foreground',
        ghost:
          'text-foreground hover:bg-accent hover:text-accent-foreground data-[state=open]:bg-accent data-[state=open]:text-accent-foreground',
        destructive:
          'bg-destructive text-destructive-foreground hover:bg-destructive/85 active:bg-destructive/80',
        link: 'text-primary underline-offset-4 hover:underline',
      },
      size: {
        default: 'h-7 rounded-md px-3 text-sm',
        xs: "h-5 gap-1 rounded-sm px-1.5 text-xs [&_svg:not([class*='size-'])]:size-3.5",
        sm: "h-6 gap-1 rounded-md px-2 text-xs [&_svg:not([class*='size-'])]:size-3.5",
        lg: 'h-8 rounded-md px-4 text-sm',
        icon: 'size-7 rounded-md',
        'icon-xs': "size-5 rounded-sm [&_svg:not([class*='size-'])]:size-3.5",
        'icon-sm': "size-6 rounded-md [&_svg:not([class*='size-'])]:size-3.5",
        'icon-lg': 'size-8 rounded-md',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
)

export interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonVariants> {
  /** Draws the one child element with the look of a button. */
  asChild?: boolean
}

/**
 * `type` defaults to "button" because a bare `button` inside a form submits it. With `asChild` the
 * type is taken out of the props and not handed on, as the child need not be a button.
 */
export function Button({ asChild, className, size, type = 'button', variant, ...props }: ButtonProps) {
  // The caller's classes come last, so that `cn` lets them win over the variant's.
  const classes = cn(buttonVariants({ size, variant }), className)
  if (asChild) return <Slot.Root data-slot="button" className={classes} {...props} />
  return <button data-slot="button" type={type} className={classes} {...props} />
}
