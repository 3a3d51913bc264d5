/*
 * Tabs from radix-ui in the app's look. The root holds the chosen value, and a trigger and a panel
 * belong together by having the same `value`. Orientation is set on the root, and the list and
 * root turn their layout by the attribute it leaves on them.
 */
import { Tabs as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Tabs({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="tabs"
      className={cn('flex flex-col gap-2 data-[orientation=vertical]:flex-row', className)}
      {...props}
    />
  )
}

export function TabsList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      data-slot="tabs-list"
      className={cn(
        'inline-flex w-fit max-w-full items-center gap-0.5 rounded-lg bg-muted p-0.5 text-muted-foreground',
        'data-[orientation=vertical]:h-fit data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch',
        className,
      )}
      {...props}
    />
  )
}

/**
 * Props come last, so tabs that do have panels can pass their own `aria-controls`. An icon gets
 * the usual size unless its class names one with `size-`.
 */
export function TabsTrigger({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="tabs-trigger"
      // The kit names a panel, which tabs that only choose something don't have.
      aria-controls={undefined}
      className={cn(
        'focus-ring inline-flex h-6 flex-1 select-none items-center justify-center gap-1.5 whitespace-nowrap',
        'rounded-md px-2.5 font-medium text-sm transition-colors duration-100 hover:text-foreground',
        'data-[state=active]:bg-background data-[state=active]:text-foreground data-[state=active]:shadow-raised',
        'disabled:pointer-events-none disabled:opacity-60',
        "[&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
        className,
      )}
      {...props}
    />
  )
}

/**
 * `min-h-0` lets the panel become lower than its content, without which something inside it could
 * not scroll in a column of limited height.
 */
export function TabsContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Content
      data-slot="tabs-content"
      className={cn('focus-ring min-h-0 flex-1 rounded-md', className)}
      {...props}
    />
  )
}
