/*
 * Draws Radix's checkbox with a tick or a dash. Radix keeps the state and writes it to the root as
 * `data-state`; border, fill and icon all follow from that attribute through classes, with no
 * state here.
 */
import { CheckIcon, MinusIcon } from 'lucide-react'
import { Checkbox as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** `checked` may also be "indeterminate", for a choice that holds for some of several things. */
export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  // Radix mounts the indicator only while the box is checked or indeterminate, so an unchecked one
  // is empty. Both icons are in it, and `group` on the root lets them read its state: the dash
  // shows for indeterminate, the tick otherwise.
  return (
    <Primitive.Root
      data-slot="checkbox"
      className={cn(
        'group focus-ring flex size-4 shrink-0 items-center justify-center rounded-sm border border-muted-foreground/70',
        'bg-background text-primary-foreground transition-colors duration-100 hover:border-foreground/70',
        'data-[state=checked]:border-primary data-[state=checked]:bg-primary',
        'data-[state=indeterminate]:border-primary data-[state=indeterminate]:bg-primary',
        'aria-invalid:border-destructive disabled:pointer-events-none disabled:opacity-60',
        className,
      )}
      {...props}
    >
      <Primitive.Indicator className="flex">
        <CheckIcon strokeWidth={3} className="size-3 group-data-[state=indeterminate]:hidden" />
        <MinusIcon strokeWidth={3} className="hidden size-3 group-data-[state=indeterminate]:block" />
      </Primitive.Indicator>
    </Primitive.Root>
  )
}
