/*
 * Wraps Radix's hover card with default delays, a look and a place to be drawn. The root holds
 * whether the card is open, and trigger and content read that from it, so both must stand inside
 * HoverCard. The content leaves its place in the markup for the container that usePortalTarget
 * answers.
 */
import { HoverCard as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'

/** For a closer look at a link. It shows on focus too, but keep nothing in it that can't be reached otherwise. */
export function HoverCard({
  closeDelay = 150,
  openDelay = 400,
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  // Both delays are milliseconds. The one for closing gives the pointer time to cross the gap of 6
  // pixels that sideOffset leaves between trigger and card.
  return <Primitive.Root closeDelay={closeDelay} openDelay={openDelay} {...props} />
}

export function HoverCardTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="hover-card-trigger" {...props} />
}

export interface HoverCardContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

export function HoverCardContent({ className, container, sideOffset = 6, ...props }: HoverCardContentProps) {
  // What is left in props comes last and so replaces what is set here, collisionPadding included;
  // only className is joined.
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="hover-card-content"
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(
          'z-50 w-64 max-w-(--radix-hover-card-content-available-width) rounded-lg border bg-popover p-3',
          'origin-(--radix-hover-card-content-transform-origin) text-popover-foreground text-sm shadow-floating',
          'data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}
