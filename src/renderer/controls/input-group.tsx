/*
 * Draws one border around a field and its addons, and lets that frame show the field's focus,
 * error and disabled state. It does so in CSS alone: the frame looks for an input or textarea
 * within it, so no state is passed between the parts. Addons choose their side by flex order,
 * whatever their place in the markup.
 */
import type { ComponentProps } from 'react'
import { Button } from './button.tsx'
import { cn } from './cn.ts'
import { Input } from './input.tsx'
import { Textarea } from './textarea.tsx'

/** One frame around a field and what stands beside it: icons, units, small buttons. */
export function InputGroup({ className, ...props }: ComponentProps<'div'>) {
  // The has- rules find a field at any depth, but the rules that strip its border and outline
  // reach direct children only. A field wrapped in another element would therefore keep its own
  // frame inside this one.
  return (
    <div
      data-slot="input-group"
      className={cn(
        'flex min-h-7 w-full min-w-0 flex-wrap items-center rounded-md border border-input bg-background text-sm',
        'outline-2 outline-transparent -outline-offset-2 transition-colors duration-100 hover:border-ring/60',
        'has-[:is(input,textarea):focus-visible]:outline-ring has-[:is(input,textarea)[aria-invalid=true]]:border-destructive',
        'has-[:is(input,textarea):disabled]:bg-muted has-[:is(input,textarea):disabled]:text-muted-foreground',
        // The frame is the field: whatever field stands in it loses its own.
        '[&>:is(input,textarea)]:w-0 [&>:is(input,textarea)]:flex-1 [&>:is(input,textarea)]:border-0 [&>:is(input,textarea)]:bg-transparent [&>:is(input,textarea)]:outline-none',
        '[&>input]:h-6.5',
        className,
      )}
      {...props}
    />
  )
}

/**
 * The block values take the full width, and as the frame wraps, that puts them on a row of their
 * own above or below the field. The inline ones share the field's row.
 */
const alignClasses = {
  'inline-start': 'order-first pl-2',
  'inline-end': 'order-last pr-1',
  'block-start': 'order-first w-full px-2 pt-1.5',
  'block-end': 'order-last w-full px-1.5 pb-1.5',
}

export interface InputGroupAddonProps extends ComponentProps<'div'> {
  align?: keyof typeof alignClasses
}

export function InputGroupAddon({ align = 'inline-start', className, ...props }: InputGroupAddonProps) {
  // The order classes change only what is seen. Tab and screen readers still follow the markup.
  return (
    <div
      data-slot="input-group-addon"
      className={cn(
        "flex select-none items-center gap-1 text-muted-foreground [&_svg:not([class*='size-'])]:size-4",
        alignClasses[align],
        className,
      )}
      {...props}
    />
  )
}

export function InputGroupButton({
  size = 'xs',
  variant = 'ghost',
  ...props
}: ComponentProps<typeof Button>) {
  return <Button data-slot="input-group-button" size={size} variant={variant} {...props} />
}

export function InputGroupText({ className, ...props }: ComponentProps<'span'>) {
  return <span data-slot="input-group-text" className={cn('text-muted-foreground', className)} {...props} />
}

/**
 * Plain other names: the frame restyles whichever input or textarea is its direct child, so
 * neither needs a variant for use in here.
 */
export const InputGroupInput = Input

export const InputGroupTextarea = Textarea
