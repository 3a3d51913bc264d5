import type { PointerEvent as ReactPointerEvent } from 'react'

export interface Point {
  x: number
  y: number
}

export interface PointerGesture {
  /** Whether the pointer has gone far enough for a drag. Without it every move counts. */
  isDrag?: (travel: Point) => boolean
  onStart?: () => void
  onMove: (event: PointerEvent) => void
  /** The event is a `pointercancel` when the pointer was lost, and nothing let go. */
  onEnd: (hasMoved: boolean, event: PointerEvent) => void
  /** What becomes of each event of the drag beyond this. Usually nobody else hears of it. */
  consume?: (event: PointerEvent) => void
  /** What holds the pointer, usually what was pressed; null where the page goes on feeling what lies under it. */
  handle?: Element | null
}

const keepToUs = (event: PointerEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

/** Follows the pressed pointer over the whole window until it is released. The answered function ends it early. */
export function followPointer(
  press: PointerEvent | ReactPointerEvent,
  { consume = keepToUs, handle = press.currentTarget as Element | null, ...gesture }: PointerGesture,
): () => void {
  const { clientX, clientY, pointerId } = press
  let hasMoved = false
  const end = new AbortController()

  const move = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (!hasMoved) {
      const travel = { x: Math.abs(event.clientX - clientX), y: Math.abs(event.clientY - clientY) }
      if (gesture.isDrag && !gesture.isDrag(travel)) return
      hasMoved = true
      if (handle) capture(handle, pointerId)
      gesture.onStart?.()
      if (end.signal.aborted) return
    }
    consume(event)
    gesture.onMove(event)
  }
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (hasMoved) consume(event)
    stop()
    gesture.onEnd(hasMoved, event)
  }
  const stop = () => {
    end.abort()
    if (handle?.hasPointerCapture?.(pointerId)) handle.releasePointerCapture(pointerId)
  }

  const options = { capture: true, signal: end.signal }
  window.addEventListener('pointermove', move, options)
  window.addEventListener('pointerup', release, options)
  window.addEventListener('pointercancel', release, options)
  return stop
}

function capture(handle: Element, pointerId: number): void {
  try {
    handle.setPointerCapture(pointerId)
  } catch {
    // The pointer is gone already. The window hears of it.
  }
}
