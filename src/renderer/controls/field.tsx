/*
 * Layout parts for forms: sets and groups stack fields, and a field holds one control with its
 * label, description and error. The parts share no React state. What links them is the markup,
 * where a field's styles react to its data-invalid attribute and to the data-slot of its children.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn.ts'
import { Label } from './label.tsx'
import { Separator } from './separator.tsx'

/**
 * Browsers keep a fieldset at least as wide as its content; min-w-0 lifts that, so it can shrink
 * with its parent.
 */
export function FieldSet({ className, ...props }: ComponentProps<'fieldset'>) {
  return (
    <fieldset
      data-slot="field-set"
      className={cn('m-0 flex min-w-0 flex-col gap-4 border-0 p-0', className)}
      {...props}
    />
  )
}

export function FieldLegend({ className, ...props }: ComponentProps<'legend'>) {
  return (
    <legend
      data-slot="field-legend"
      className={cn('mb-2 p-0 font-semibold text-base', className)}
      {...props}
    />
  )
}

export function FieldGroup({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="field-group" className={cn('flex w-full flex-col gap-4', className)} {...props} />
}

/**
 * The horizontal layout finds FieldContent by its data-slot and then aligns to the top, so
 * renaming that slot would centre the control beside a tall text column. The error colour needs
 * data-invalid="true" from the caller, as nothing here sets it.
 */
const fieldVariants = cva('group flex w-full text-sm data-[invalid=true]:text-destructive', {
  variants: {
    orientation: {
      vertical: 'flex-col gap-1.5',
      horizontal: 'flex-row items-center gap-3 has-[>[data-slot=field-content]]:items-start',
    },
  },
  defaultVariants: { orientation: 'vertical' },
})

export interface FieldProps extends ComponentProps<'div'>, VariantProps<typeof fieldVariants> {}

/** One control with its label, description and error. */
export function Field({ className, orientation, ...props }: FieldProps) {
  return <div data-slot="field" className={cn(fieldVariants({ orientation }), className)} {...props} />
}

/** Label and description as one column beside a control. */
export function FieldContent({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="field-content"
      className={cn('flex min-w-0 flex-1 flex-col gap-0.5', className)}
      {...props}
    />
  )
}

export function FieldLabel(props: ComponentProps<typeof Label>) {
  return <Label data-slot="field-label" {...props} />
}

export function FieldDescription({ className, ...props }: ComponentProps<'p'>) {
  return (
    <p
      data-slot="field-description"
      className={cn('text-muted-foreground text-xs leading-4', className)}
      {...props}
    />
  )
}

export interface FieldErrorProps extends ComponentProps<'div'> {
  errors?: Array<{ message?: string } | undefined>
}

/** Draws nothing while there is no message. */
export function FieldError({ children, className, errors, ...props }: FieldErrorProps) {
  // Entries without a message are dropped and repeated messages are shown once: "Required",
  // undefined, "Required" and "Too short" become "Required Too short".
  const messages = [...new Set(errors?.flatMap(error => error?.message ?? []))]
  // Children win over errors, and only null or undefined lets the errors through. An empty string
  // counts as given and so hides them.
  const content: ReactNode = children ?? (messages.length > 0 ? messages.join(' ') : null)
  // Returning null instead of an empty element also spares the gap that the surrounding flex
  // column would add.
  if (content === null || content === '') return null
  return (
    <div
      data-slot="field-error"
      role="alert"
      className={cn('text-destructive text-xs leading-4', className)}
      {...props}
    >
      {content}
    </div>
  )
}

/**
 * Without children this is a single line; with them, the content sits between two lines that share
 * the remaining width.
 */
export function FieldSeparator({ children, className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="field-separator"
      className={cn('flex items-center gap-3 text-muted-foreground text-xs', className)}
      {...props}
    >
      <Separator className="w-auto flex-1" />
      {children !== undefined && children !== null && (
        <>
          {children}
          <Separator className="w-auto flex-1" />
        </>
      )}
    </div>
  )
}
