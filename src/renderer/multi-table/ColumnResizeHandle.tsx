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
      onDoubleClick={event => {
        event.stopPropagation()
        onResizeEnd(contentWidth(event.currentTarget, columnId))
      }}
      onPointerDown={start}
    />
  )
}

const MAX_FITTED_WIDTH = 600

/** What the widest of the drawn cells needs to stand on one line. */
function contentWidth(handle: Element, columnId: string): number {
  const table = handle.closest('table')!
  const cells = table.querySelectorAll(`td[data-field-id="${CSS.escape(columnId)}"]`)
  const measured = document.createElement('div')
  measured.className = 'invisible absolute w-max'
  for (const cell of [handle.parentElement!, ...cells]) {
    const line = document.createElement('div')
    line.className = 'w-max pr-2'
    line.append(cell.firstElementChild!.cloneNode(true))
    measured.append(line)
  }
  table.append(measured)
  const { offsetWidth } = measured
  measured.remove()
  return Math.min(offsetWidth, MAX_FITTED_WIDTH)
}

/** A table can stand in a box that is drawn larger or smaller than it is. */
function scaleOf(element: HTMLElement): number {
  const { offsetWidth } = element
  return offsetWidth > 0 ? element.getBoundingClientRect().width / offsetWidth || 1 : 1
}
