/*
 * Draws a grip button that reports pointer presses and arrow keys; the list around it does the
 * moving.
 */
import { GripVerticalIcon } from 'lucide-react'
import type { PointerEvent } from 'react'

export interface ReorderHandleProps {
  label: string
  /**
   * 1 is one place down the list, -1 one place up.
   */
  onMove: (step: 1 | -1) => void
  onPointerDown: (event: PointerEvent) => void
}

/** Moves an item of a list: by dragging, or by the arrow keys. */
export function ReorderHandle({ label, onMove, onPointerDown }: ReorderHandleProps) {
  return (
    <button
      aria-label={label}
      className="focus-ring-inset flex size-6 shrink-0 cursor-grab touch-none items-center justify-center rounded-sm text-muted-foreground"
      title="Drag to reorder"
      type="button"
      onKeyDown={event => {
        if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
        // Keeps the arrow keys from scrolling the list.
        event.preventDefault()
        onMove(event.key === 'ArrowDown' ? 1 : -1)
      }}
      onPointerDown={onPointerDown}
    >
      <GripVerticalIcon aria-hidden className="size-4" />
    </button>
  )
}
