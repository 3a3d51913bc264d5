/*
 * A button that stays on or off, built on radix-ui's toggle, and the classes for its look, which
 * toggle groups use too. State may be given in the words of a toggle or of a checkbox; both end up
 * in the same primitive props.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Toggle as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * The border is there in each variant, if transparent, so `outline` only colours it and the size
 * stays the same.
 */
export const toggleVariants = cva(
  [
    'focus-ring inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md border',
    'border-transparent font-medium transition-colors duration-100 hover:bg-muted hover:text-foreground',
    'data-[state=on]:bg-accent data-[state=on]:text-accent-foreground disabled:pointer-events-none disabled:opacity-60',
    "[&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
  ],
  {
    variants: {
      variant: {
        default: 'text-muted-foreground',
        outline: 'border-input bg-background text-foreground',
        /** One of a few views: the chosen one lies on the ground that they share. */
        switch: 'text-muted-foreground data-[state=on]:bg-background data-[state=on]:shadow-raised',
      },
      size: {
        sm: 'h-6 min-w-6 px-1.5 text-xs',
        default: 'h-7 min-w-7 px-2 text-sm',
        lg: 'h-8 min-w-8 px-2.5 text-sm',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
)

export interface ToggleProps
  extends ComponentProps<typeof Primitive.Root>,
    VariantProps<typeof toggleVariants> {
  /** The on/off names of checkbox and switch work here too. */
  checked?: boolean
  defaultChecked?: boolean
  onCheckedChange?: (checked: boolean) => void
}

/**
 * The toggle's own names win: `pressed={false}` with `checked` is off. Defaults are read from left
 * to right, so `checked` and `defaultChecked` have to stand before the names that fall back to
 * them.
 */
export function Toggle({
  checked,
  className,
  defaultChecked,
  defaultPressed = defaultChecked,
  onCheckedChange,
  onPressedChange,
  pressed = checked,
  size,
  variant,
  ...props
}: ToggleProps) {
  return (
    <Primitive.Root
      data-slot="toggle"
      defaultPressed={defaultPressed}
      pressed={pressed}
      onPressedChange={on => {
        // Both are told when both are given, this one first.
        onPressedChange?.(on)
        onCheckedChange?.(on)
      }}
      className={cn(toggleVariants({ size, variant }), className)}
      {...props}
    />
  )
}
