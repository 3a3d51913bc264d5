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
  /** The button was let go. */
  onEnd: (hasMoved: boolean, event: PointerEvent) => void
  /** Escape has broken a drag off, or the pointer was lost: nothing is dropped. Without it a drag can't be broken off. */
  onCancel?: () => void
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
  let isCancelled = false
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
    if (!isCancelled) gesture.onMove(event)
  }
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (hasMoved) consume(event)
    stop()
    if (isCancelled) swallowNextClick()
    else if (event.type === 'pointercancel' && gesture.onCancel) gesture.onCancel()
    else gesture.onEnd(hasMoved, event)
  }
  /** What the pointer does until it is let go is nobody's business then. */
  const breakOff = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !hasMoved || isCancelled) return
    event.preventDefault()
    event.stopImmediatePropagation()
    isCancelled = true
    gesture.onCancel?.()
  }
  const stop = () => {
    end.abort()
    if (handle?.hasPointerCapture?.(pointerId)) handle.releasePointerCapture(pointerId)
  }

  const options = { capture: true, signal: end.signal }
  window.addEventListener('pointermove', move, options)
  window.addEventListener('pointerup', release, options)
  window.addEventListener('pointercancel', release, options)
  if (gesture.onCancel) window.addEventListener('keydown', breakOff, options)
  return stop
}

/** Letting go of the button also clicks what both presses have in common. After a drag nobody means that click. */
export function swallowNextClick(): void {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('click', swallow, { capture: true })
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }))
}

function capture(handle: Element, pointerId: number): void {
  try {
    handle.setPointerCapture(pointerId)
  } catch {
    // The pointer is gone already. The window hears of it.
  }
}
