import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { fieldClass } from './input.tsx'

/** Grows with its text; limit it with a maximum height. */
export function Textarea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      data-slot="textarea"
      className={cn(fieldClass, 'field-sizing-content min-h-16 resize-none px-2 py-1', className)}
      {...props}
    />
  )
}
