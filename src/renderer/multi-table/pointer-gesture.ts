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
  /** Also called when the pointer is lost. */
  onEnd: (hasMoved: boolean) => void
}

/** Follows the pressed pointer over the whole window until it is released. The answered function ends it early. */
export function followPointer(press: ReactPointerEvent, gesture: PointerGesture): () => void {
  const { clientX, clientY, pointerId } = press
  const handle = press.currentTarget
  let hasMoved = false
  const end = new AbortController()

  const consume = (event: PointerEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  const move = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (!hasMoved) {
      const travel = { x: Math.abs(event.clientX - clientX), y: Math.abs(event.clientY - clientY) }
      if (gesture.isDrag && !gesture.isDrag(travel)) return
      hasMoved = true
      capture(handle, pointerId)
      gesture.onStart?.()
    }
    consume(event)
    gesture.onMove(event)
  }
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (hasMoved) consume(event)
    stop()
    gesture.onEnd(hasMoved)
  }
  const stop = () => {
    end.abort()
    if (handle.hasPointerCapture?.(pointerId)) handle.releasePointerCapture(pointerId)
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
