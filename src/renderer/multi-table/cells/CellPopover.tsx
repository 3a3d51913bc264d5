import type { KeyboardEvent, ReactNode, SyntheticEvent } from 'react'
import { cn } from '../../controls/cn.ts'
import { Popover, PopoverAnchor, PopoverContent } from '../../controls/popover.tsx'

export interface CellPopoverProps {
  /** What stands in the cell itself. */
  anchor: ReactNode
  ariaLabel: string
  children: ReactNode
  className?: string
  onKeyDown?: (event: KeyboardEvent) => void
  /** Something outside the cell was pressed or has taken the keyboard. */
  onLeave: () => void
}

const stay = (event: SyntheticEvent) => event.stopPropagation()

/** What a cell opens while it is edited. The editor inside takes the keyboard by itself, at once. */
export function CellPopover({
  anchor,
  ariaLabel,
  children,
  className,
  onKeyDown,
  onLeave,
}: CellPopoverProps) {
  return (
    <Popover open>
      <PopoverAnchor asChild>
        <div data-multi-table-cell-anchor="">{anchor}</div>
      </PopoverAnchor>
      <PopoverContent
        align="start"
        aria-label={ariaLabel}
        className={cn('p-0', className)}
        data-multi-table-cell-popup=""
        sideOffset={2}
        onClick={stay}
        onCloseAutoFocus={event => event.preventDefault()}
        onFocus={stay}
        onInteractOutside={event => {
          const target = event.target as Element | null
          if (!target?.closest('[data-multi-table-cell-anchor], [data-multi-table-cell-popup]')) onLeave()
        }}
        onKeyDown={event => {
          onKeyDown?.(event)
          event.stopPropagation()
        }}
        onMouseDown={stay}
        onOpenAutoFocus={event => event.preventDefault()}
        onPointerDown={stay}
      >
        {children}
      </PopoverContent>
    </Popover>
  )
}
