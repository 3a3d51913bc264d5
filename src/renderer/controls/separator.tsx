/*
 * Draws a line one pixel thick, across or upright.
 */
import { Separator as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * Decorative by default, so screen readers pass over it; with `decorative={false}` it gets the
 * separator role. An upright line stretches only in a flex or grid parent.
 */
export function Separator({
  className,
  decorative = true,
  orientation = 'horizontal',
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="separator"
      decorative={decorative}
      orientation={orientation}
      className={cn(
        'shrink-0 bg-border',
        orientation === 'horizontal' ? 'h-px w-full' : 'min-h-4 w-px self-stretch',
        className,
      )}
      {...props}
    />
  )
}
