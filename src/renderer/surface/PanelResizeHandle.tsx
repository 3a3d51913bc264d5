import { type PointerEvent, useEffect, useRef } from 'react'
import { cn } from '../controls/cn.ts'

export interface PanelResizeHandleProps {
  'aria-label': string
  className?: string
  /** The horizontal distance from the press, positive when the panel grows. */
  onResize: (delta: number) => void
  onResizeStart?: () => void
  onResizeEnd?: () => void
  /** The edge of the panel on which the handle lies. */
  side: 'left' | 'right'
}

const KEY_STEP = 16

/** The pointer may leave the handle while it drags: the whole page shows what is going on. */
function setDragging(dragging: boolean): void {
  document.documentElement.style.cursor = dragging ? 'ew-resize' : ''
}

/** The edge of a side panel: dragged, or moved with the arrow keys. */
export function PanelResizeHandle({
  className,
  onResize,
  onResizeEnd,
  onResizeStart,
  side,
  ...props
}: PanelResizeHandleProps) {
  const start = useRef<number>(undefined)
  const sign = side === 'right' ? 1 : -1

  // The handle may go while it is being dragged.
  useEffect(() => () => setDragging(false), [])

  function end() {
    if (start.current === undefined) return
    start.current = undefined
    setDragging(false)
    onResizeEnd?.()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be focused and moved
    <div
      {...props}
      aria-orientation="vertical"
      aria-valuenow={0}
      className={cn(
        'group/resize absolute inset-y-0 z-20 w-3 cursor-ew-resize touch-none outline-none',
        side === 'right' ? '-right-1.5' : '-left-1.5',
        className,
      )}
      role="separator"
      tabIndex={0}
      onKeyDown={event => {
        const step = event.key === 'ArrowRight' ? KEY_STEP : event.key === 'ArrowLeft' ? -KEY_STEP : 0
        if (step === 0) return
        event.preventDefault()
        onResizeStart?.()
        onResize(step * sign)
        onResizeEnd?.()
      }}
      onLostPointerCapture={end}
      // Who drags it goes on where he was, and selects nothing.
      onMouseDown={event => event.preventDefault()}
      onPointerDown={(event: PointerEvent<HTMLDivElement>) => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = event.clientX
        setDragging(true)
        onResizeStart?.()
      }}
      onPointerMove={event => {
        if (start.current !== undefined) onResize((event.clientX - start.current) * sign)
      }}
    >
      <div className="mx-auto h-full w-0.5 bg-ring/50 opacity-0 transition-opacity duration-100 group-hover/resize:opacity-100 group-focus-visible/resize:opacity-100 group-active/resize:opacity-100" />
    </div>
  )
}
