/*
 * Wraps Radix's label and greys it when its control is disabled.
 */
import { Label as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Label({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // The peer rule needs the control before the label in the markup; otherwise data-disabled on the
  // label or a group around it does the same.
  return (
    <Primitive.Root
      data-slot="label"
      className={cn(
        'flex w-fit select-none items-center gap-2 font-medium text-sm',
        'peer-disabled:text-muted-foreground data-[disabled=true]:text-muted-foreground group-data-[disabled=true]:text-muted-foreground',
        className,
      )}
      {...props}
    />
  )
}
