import { followPointer, swallowNextClick } from '../follow-pointer.ts'
import { scrollerOf } from '../scroller-of.ts'

/** So far the pointer has to go before a press becomes a drag: a hand is never quite still while it clicks. */
const ACTIVATION_DISTANCE_PX = 10
/** This near to its edges a list scrolls while something is dragged in it, the faster the nearer. */
const SCROLL_EDGE_PX = 36
const MAX_SCROLL_STEP_PX = 12

export interface DragPoint {
  clientX: number
  clientY: number
  /** What lies under the pointer. */
  target: Element | null
}

export interface DragHandlers {
  /** False when nothing can be dragged there. */
  onStart: () => boolean
  onMove: (point: DragPoint) => void
  onDrop: () => void
  /** After the drop, or when the drag was given up. */
  onEnd: () => void
}

/**
 * Follows a press on a row of a tree. Rows aren't registered anywhere: what lies under the pointer is read from the
 * page, so that a tree of hundreds of rows costs nothing while one of them is dragged.
 */
export function trackDrag(press: PointerEvent, source: HTMLElement, handlers: DragHandlers): void {
  if (press.button !== 0 || !press.isPrimary) return
  const scroller = scrollerOf(source)
  const listeners = new AbortController()
  const { signal } = listeners
  let isDragging = false
  let last = { clientX: press.clientX, clientY: press.clientY }
  let frame = 0

  const report = () =>
    handlers.onMove({ ...last, target: document.elementFromPoint(last.clientX, last.clientY) })

  const scroll = () => {
    const before = scroller?.scrollTop
    scroller?.scrollBy(0, scrollStep(last, scroller.getBoundingClientRect()))
    if (scroller?.scrollTop !== before) report()
    frame = requestAnimationFrame(scroll)
  }

  /** The press goes on, and its click is still swallowed. */
  const leaveDrag = () => {
    if (!isDragging) return
    isDragging = false
    cancelAnimationFrame(frame)
    handlers.onEnd()
  }

  const stop = followPointer(press, {
    // Whatever lies under the pointer, and the picture of what is dragged, go on following it.
    consume: () => {},
    handle: null,
    isDrag: ({ x, y }) => Math.hypot(x, y) >= ACTIVATION_DISTANCE_PX,
    onStart: () => {
      if (handlers.onStart()) {
        isDragging = true
        frame = requestAnimationFrame(scroll)
      } else giveUp()
    },
    onMove: ({ clientX, clientY }) => {
      if (!isDragging) return
      last = { clientX, clientY }
      report()
    },
    onCancel: () => {
      listeners.abort()
      leaveDrag()
    },
    onEnd: (hasMoved, { clientX, clientY }) => {
      listeners.abort()
      if (hasMoved) swallowNextClick()
      if (isDragging) {
        last = { clientX, clientY }
        report()
        handlers.onDrop()
      }
      leaveDrag()
    },
  })
  const giveUp = () => {
    stop()
    listeners.abort()
    leaveDrag()
  }

  window.addEventListener('blur', giveUp, { signal })
}

function scrollStep({ clientX, clientY }: { clientX: number; clientY: number }, list: DOMRect): number {
  if (clientX < list.left || clientX > list.right) return 0
  const above = Math.min(0, clientY - list.top - SCROLL_EDGE_PX)
  const below = Math.max(0, clientY - list.bottom + SCROLL_EDGE_PX)
  const share = (above + below) / SCROLL_EDGE_PX
  return Math.round(Math.max(-1, Math.min(1, share)) * MAX_SCROLL_STEP_PX)
}
