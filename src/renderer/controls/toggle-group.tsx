/*
 * A group of toggles that share one look. The group hands `size` and `variant` down through a
 * context, so items at any depth get them without being told.
 */
import type { VariantProps } from 'class-variance-authority'
import { ToggleGroup as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, useContext } from 'react'
import { cn } from './cn.ts'
import { toggleVariants } from './toggle.tsx'

type Look = VariantProps<typeof toggleVariants>

const LookContext = createContext<Look>({})

export function ToggleGroup({
  children,
  className,
  size,
  variant,
  ...props
}: ComponentProps<typeof Primitive.Root> & Look) {
  return (
    <Primitive.Root
      data-slot="toggle-group"
      className={cn(
        'flex w-fit items-center gap-0.5 data-[orientation=vertical]:flex-col',
        variant === 'switch' && 'rounded-lg bg-muted p-0.5',
        className,
      )}
      {...props}
    >
      <LookContext value={{ size, variant }}>{children}</LookContext>
    </Primitive.Root>
  )
}

export function ToggleGroupItem({
  className,
  size,
  variant,
  ...props
}: ComponentProps<typeof Primitive.Item> & Look) {
  // Each of the two falls back by itself: in a group with `sm` and `outline`, an item with `lg` is
  // larger but still outlined. What neither sets is left to the defaults of `toggleVariants`.
  const group = useContext(LookContext)
  return (
    <Primitive.Item
      data-slot="toggle-group-item"
      className={cn(
        toggleVariants({ size: size ?? group.size, variant: variant ?? group.variant }),
        className,
      )}
      {...props}
    />
  )
}
