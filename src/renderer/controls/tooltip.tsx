/*
 * Tooltips from radix-ui that bring their own provider where none is above them. A context records
 * whether there is one, and the content is drawn in a portal, outside the trigger's surroundings.
 */
import { Tooltip as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, useContext } from 'react'
import { cn } from './cn.ts'
import { type PortalTarget, usePortalTarget } from './portal-container.tsx'

/**
 * The primitive throws without a provider, so `Tooltip` has to know. Only `TooltipProvider` sets
 * this; the primitive's own provider goes unnoticed.
 */
const InsideProvider = createContext(false)

/** Once one tooltip has shown, its neighbours under the same provider show without delay. */
export function TooltipProvider({
  delayDuration = 500,
  ...props
}: ComponentProps<typeof Primitive.Provider>) {
  return (
    <InsideProvider value={true}>
      <Primitive.Provider delayDuration={delayDuration} {...props} />
    </InsideProvider>
  )
}

/** Works without a provider too, so that a single tooltip can stand anywhere. */
export function Tooltip(props: ComponentProps<typeof Primitive.Root>) {
  const tooltip = <Primitive.Root {...props} />
  // A tooltip that wraps itself shares no delay with its neighbours: each waits the full 500 ms.
  return useContext(InsideProvider) ? tooltip : <TooltipProvider>{tooltip}</TooltipProvider>
}

export function TooltipTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="tooltip-trigger" {...props} />
}

export interface TooltipContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * Content stays 8 px from the window's edges, unless the caller passes another `collisionPadding`.
 * The primitive keeps it mounted until the fade-out has ended.
 */
export function TooltipContent({ className, container, sideOffset = 6, ...props }: TooltipContentProps) {
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      <Primitive.Content
        data-slot="tooltip-content"
        collisionPadding={8}
        sideOffset={sideOffset}
        className={cn(
          'z-50 flex w-fit max-w-72 select-none items-center gap-2 text-balance rounded-md bg-foreground px-2 py-1',
          'origin-(--radix-tooltip-content-transform-origin) animate-fade-in text-background text-xs',
          'data-[state=closed]:animate-fade-out',
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  )
}
