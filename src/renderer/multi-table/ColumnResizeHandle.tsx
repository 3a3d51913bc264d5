import type { PointerEvent } from 'react'
import { cn } from '../controls/cn.ts'
import { followPointer } from '../controls/follow-pointer.ts'

export interface ColumnResizeHandleProps {
  columnId: string
  initialWidth: number
  isResizing: boolean
  onResize: (width: number) => void
  onResizeEnd: (width: number) => void
  onResizeStart: () => void
}

export function ColumnResizeHandle({
  columnId,
  initialWidth,
  isResizing,
  onResize,
  onResizeEnd,
  onResizeStart,
}: ColumnResizeHandleProps) {
  function start(press: PointerEvent<HTMLElement>) {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    let width = initialWidth
    const scale = scaleOf(press.currentTarget)
    onResizeStart()
    followPointer(press, {
      onCancel: () => onResizeEnd(initialWidth),
      onEnd: () => onResizeEnd(width),
      onMove: ({ clientX }) => {
        width = initialWidth + (clientX - press.clientX) / scale
        onResize(width)
      },
    })
  }

  return (
    <button
      aria-label="Resize column"
      className={cn(
        'absolute inset-y-0 right-0 z-10 w-2 cursor-col-resize touch-none select-none',
        'after:absolute after:inset-y-0 after:-right-px after:w-0.5 after:bg-(--multi-table-accent) after:opacity-0 hover:after:opacity-100',
        isResizing && 'after:opacity-100',
      )}
      data-column-id={columnId}
      tabIndex={-1}
      type="button"
      onClick={event => event.stopPropagation()}
      onPointerDown={start}
    />
  )
}

/** A table can stand in a box that is drawn larger or smaller than it is. */
function scaleOf(element: HTMLElement): number {
  const { offsetWidth } = element
  return offsetWidth > 0 ? element.getBoundingClientRect().width / offsetWidth || 1 : 1
}
