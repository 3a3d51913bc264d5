/*
 * Wraps the Radix popover and names its content after its trigger. The root makes one id and hands
 * it down by context; the trigger wears it and the content points to it with `aria-labelledby`.
 * Context also passes through the portal, so this works wherever the content is attached.
 */
import { Popover as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, useContext, useId } from 'react'
import { cn } from './cn.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

/**
 * Undefined outside a Popover, in which case neither part gets an id from here.
 */
const TriggerId = createContext<string | undefined>(undefined)

/** It is called like its trigger, unless it has a name of its own. */
export function Popover(props: ComponentProps<typeof Primitive.Root>) {
  return (
    <TriggerId value={useId()}>
      <Primitive.Root {...props} />
    </TriggerId>
  )
}

/**
 * An `id` in the props replaces the shared one, and the content's label would then no longer lead
 * to this trigger.
 */
export function PopoverTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="popover-trigger" id={useContext(TriggerId)} {...props} />
}

/** What the popover is placed against, where that isn't its trigger. */
export function PopoverAnchor(props: ComponentProps<typeof Primitive.Anchor>) {
  return <Primitive.Anchor data-slot="popover-anchor" {...props} />
}

export function PopoverClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="popover-close" {...props} />
}

export interface PopoverContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * The order of the spreads matters: a caller's props win over the defaults, and what
 * `useFocusReturn` answers wins over both. Radix measures the free space and gives it as CSS
 * variables, so a tall popover scrolls instead of leaving the window.
 */
export function PopoverContent({ className, container, sideOffset = 6, ...props }: PopoverContentProps) {
  const focusReturn = useFocusReturn(props)
  // An `aria-label` switches this reference off, as `aria-labelledby` would otherwise take
  // precedence over it.
  const triggerId = useContext(TriggerId)
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="popover-content"
        aria-labelledby={props['aria-label'] ? undefined : triggerId}
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(
          'z-50 w-72 overflow-y-auto rounded-lg border bg-popover p-3 text-popover-foreground text-sm',
          'max-h-(--radix-popover-content-available-height) max-w-(--radix-popover-content-available-width)',
          'origin-(--radix-popover-content-transform-origin) shadow-floating outline-none',
          'data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
          className,
        )}
        {...props}
        {...focusReturn}
      />
    </Primitive.Portal>
  )
}
