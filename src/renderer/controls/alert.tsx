/*
 * Shows a notice with an optional icon, a title and a description. The box is a grid of two
 * columns, and title and description both stand in the second, so they line up with or without an
 * icon. Its role makes screen readers read it out when it appears.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * The icon has to be a direct child: only then does the first column grow from 0 to 1rem. It spans
 * both rows, beside title and description.
 */
const alertVariants = cva(
  [
    'grid w-full grid-cols-[0_1fr] gap-y-0.5 rounded-lg border p-3 text-sm has-[>svg]:grid-cols-[1rem_1fr] has-[>svg]:gap-x-2.5',
    '[&>svg]:row-span-2 [&>svg]:mt-0.5 [&>svg]:size-4',
  ],
  {
    variants: {
      variant: {
        default: 'bg-card text-card-foreground',
        destructive: 'border-destructive/40 bg-destructive/5 text-destructive',
      },
    },
    defaultVariants: { variant: 'default' },
  },
)

export interface AlertProps extends ComponentProps<'div'>, VariantProps<typeof alertVariants> {}

export function Alert({ className, variant, ...props }: AlertProps) {
  return (
    <div data-slot="alert" role="alert" className={cn(alertVariants({ variant }), className)} {...props} />
  )
}

export function AlertTitle({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="alert-title" className={cn('col-start-2 font-medium', className)} {...props} />
}

export function AlertDescription({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="alert-description"
      className={cn('col-start-2 text-muted-foreground', className)}
      {...props}
    />
  )
}
