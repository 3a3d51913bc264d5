import { LoaderCircleIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** Hide it with `aria-hidden` where a text beside it already says what is going on. */
export function Spinner({ className, ...props }: ComponentProps<'svg'>) {
  return (
    <LoaderCircleIcon
      data-slot="spinner"
      role="status"
      aria-label="Loading"
      className={cn('size-4 shrink-0 animate-spin', className)}
      {...props}
    />
  )
}
