import { type PointerEvent, useEffect, useRef } from 'react'
import { useEditor } from 'tldraw'
import { beginStyleDrag, endStyleDrag } from './style-step.ts'

export interface Drag<Start> {
  /** What was true when the pointer went down. */
  start: Start
  startX: number
  /** Pixels from there to the right. */
  dx: number
}

export interface DragHandlers {
  onLostPointerCapture: (event: PointerEvent<HTMLElement>) => void
  onPointerDown: (event: PointerEvent<HTMLElement>) => void
  onPointerMove: (event: PointerEvent<HTMLElement>) => void
}

/**
 * Follows the pointer from its press on a control until it is released. Whatever changes on the canvas meanwhile is one
 * undo step.
 */
export function useDrag<Start>({
  onEnd,
  onMove,
  onStart,
}: {
  onEnd?: (drag: Drag<Start>) => void
  onMove: (event: PointerEvent<HTMLElement>, drag: Drag<Start>) => void
  /** Undefined when nothing can be dragged there. */
  onStart: (event: PointerEvent<HTMLElement>) => Start | undefined
}): DragHandlers {
  const editor = useEditor()
  const drag = useRef<Drag<Start> & { pointerId: number }>(undefined)

  useEffect(
    () => () => {
      // The control may go while it is held, such as when its shape is deleted.
      if (drag.current) endStyleDrag(editor)
    },
    [editor],
  )

  return {
    onPointerDown(event) {
      if (event.button !== 0 || drag.current) return
      beginStyleDrag(editor)
      const start = onStart(event)
      if (start === undefined) {
        endStyleDrag(editor)
        return
      }
      event.currentTarget.setPointerCapture(event.pointerId)
      drag.current = { dx: 0, pointerId: event.pointerId, start, startX: event.clientX }
    },
    onPointerMove(event) {
      const { current } = drag
      if (event.pointerId !== current?.pointerId) return
      event.stopPropagation()
      current.dx = event.clientX - current.startX
      onMove(event, current)
    },
    // Comes after a release as well as when the system takes the pointer away.
    onLostPointerCapture(event) {
      const { current } = drag
      if (event.pointerId !== current?.pointerId) return
      drag.current = undefined
      endStyleDrag(editor)
      onEnd?.(current)
    },
  }
}
