/*
 * Sets buttons and fields edge to edge in a `fieldset`, purely by classes that act on its direct
 * children. A wrapper around a button would therefore get the joined corners and margins in the
 * button's place.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export interface ButtonGroupProps extends ComponentProps<'fieldset'> {
  orientation?: 'horizontal' | 'vertical'
}

/** Joins buttons and fields that belong together into one piece. Give it an `aria-label`. */
export function ButtonGroup({ className, orientation = 'horizontal', ...props }: ButtonGroupProps) {
  // Each child after the first moves back by one pixel, so that two touching borders draw as one
  // line. `relative` gives effect to the z-index that lifts the focused child, whose ring its
  // neighbour would otherwise cover.
  return (
    <fieldset
      data-slot="button-group"
      className={cn(
        'm-0 flex w-fit min-w-0 items-stretch border-0 p-0 [&>*:focus-visible]:z-10 [&>*]:relative',
        orientation === 'horizontal'
          ? '[&>*:not(:first-child)]:-ml-px [&>*:not(:first-child)]:rounded-l-none [&>*:not(:last-child)]:rounded-r-none'
          : 'flex-col [&>*:not(:first-child)]:-mt-px [&>*:not(:first-child)]:rounded-t-none [&>*:not(:last-child)]:rounded-b-none',
        className,
      )}
      {...props}
    />
  )
}

export function ButtonGroupText({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="button-group-text"
      className={cn(
        'flex select-none items-center gap-1.5 rounded-md border border-input bg-muted px-2.5 text-muted-foreground text-sm',
        "[&_svg:not([class*='size-'])]:size-4",
        className,
      )}
      {...props}
    />
  )
}
