/*
 * Adds a second name for the change callback and a folding animation to Radix's collapsible. Radix
 * holds the open state and measures the content.
 */
import { Collapsible as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties } from 'react'
import { cn } from './cn.ts'

export interface CollapsibleProps extends ComponentProps<typeof Primitive.Root> {
  /** Like `onOpenChange`, under the name that every control with a value has. */
  onValueChange?: (open: boolean) => void
}

export function Collapsible({ onOpenChange, onValueChange, ...props }: CollapsibleProps) {
  return (
    <Primitive.Root
      data-slot="collapsible"
      onOpenChange={open => {
        // Both callbacks were taken out of the props, so the spread below can't overwrite this
        // handler.
        onOpenChange?.(open)
        onValueChange?.(open)
      }}
      {...props}
    />
  )
}

export function CollapsibleTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="collapsible-trigger" {...props} />
}

/**
 * Passes on the height that Radix measures. It is a reference and not a number, so it follows
 * every new measurement.
 */
const foldHeight = { '--fold-height': 'var(--radix-collapsible-content-height)' } as CSSProperties

export function CollapsibleContent({ className, style, ...props }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Content
      data-slot="collapsible-content"
      className={cn(
        'overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold',
        className,
      )}
      style={{ ...foldHeight, ...style }}
      {...props}
    />
  )
}
