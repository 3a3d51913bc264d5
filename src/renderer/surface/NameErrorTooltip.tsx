import { Tooltip } from 'radix-ui'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { cn } from '../controls/cn.ts'
import { type PortalTarget, usePortalTarget } from '../controls/portal-container.tsx'

export interface NameConflictTooltipContentProps extends ComponentProps<typeof Tooltip.Content> {
  /** Puts the arrow near the start, for a field that is much wider than its text. */
  arrowAtStart?: boolean
  container?: PortalTarget
}

export function NameConflictTooltipContent({
  arrowAtStart = false,
  children,
  className,
  container,
  sideOffset = 4,
  ...props
}: NameConflictTooltipContentProps) {
  return (
    <Tooltip.Portal container={usePortalTarget(container)}>
      <Tooltip.Content
        data-slot="workspace-name-conflict-tooltip-content"
        // Its field may be scrolled away, or stand in a part of the sidebar that gives way to another.
        hideWhenDetached
        sideOffset={sideOffset}
        className={cn(
          'z-[10001] max-w-80 animate-pop-in rounded-md border border-destructive/25 px-2 py-1 text-destructive text-xs',
          'bg-[color-mix(in_srgb,var(--destructive)_10%,var(--popover))] shadow-floating',
          arrowAtStart && '-ml-3',
          className,
        )}
        {...props}
      >
        {children}
        <Tooltip.Arrow
          width={12}
          height={6}
          className={cn(
            'fill-[color-mix(in_srgb,var(--destructive)_10%,var(--popover))] stroke-destructive/25',
            arrowAtStart && 'translate-x-5',
          )}
        />
      </Tooltip.Content>
    </Tooltip.Portal>
  )
}

/** Shows what is wrong with a name right below the field that it was typed into. */
export function NameErrorTooltip({
  arrowAtStart = false,
  children,
  descriptionId,
  message,
}: {
  arrowAtStart?: boolean
  children: (field: { 'aria-describedby'?: string }) => ReactNode
  descriptionId?: string
  message?: string
}) {
  const ownId = useId()
  const id = descriptionId ?? ownId
  return (
    <Tooltip.Provider>
      <Tooltip.Root open={Boolean(message)}>
        <Tooltip.Trigger asChild>{children(message ? { 'aria-describedby': id } : {})}</Tooltip.Trigger>
        {message && (
          <NameConflictTooltipContent align="start" arrowAtStart={arrowAtStart} side="bottom">
            <span id={id} role="alert">
              {message}
            </span>
          </NameConflictTooltipContent>
        )}
      </Tooltip.Root>
    </Tooltip.Provider>
  )
}
