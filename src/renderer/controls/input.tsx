/*
 * Holds the look that typed fields share, and the single-line input built on it. States such as
 * disabled and invalid are read from the element's own attributes, so the aria-invalid that
 * FormControl sets is enough to colour the border.
 */
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** Shared by every control that is typed into or opens a list of values. */
export const fieldClass = cn(
  'focus-ring-inset w-full min-w-0 rounded-md border border-input bg-background text-foreground text-sm',
  'transition-colors duration-100 hover:border-ring/60',
  'disabled:cursor-not-allowed disabled:bg-muted disabled:text-muted-foreground disabled:hover:border-input',
  'aria-invalid:border-destructive aria-invalid:focus-visible:outline-destructive',
)

export function Input({ className, ...props }: ComponentProps<'input'>) {
  // The file: classes style the button inside a file input and do nothing for other types.
  return (
    <input
      data-slot="input"
      className={cn(
        fieldClass,
        'h-7 px-2 read-only:text-muted-foreground',
        'file:mr-2 file:h-full file:border-0 file:bg-transparent file:font-medium file:text-foreground file:text-xs',
        className,
      )}
      {...props}
    />
  )
}
