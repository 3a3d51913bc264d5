import type { ReactNode, SyntheticEvent } from 'react'
import { createPortal } from 'react-dom'
import type { Editor } from 'tldraw'

export interface EmbeddedShapeFullScreenProps {
  children: ReactNode
  editor: Editor
  /** An `EmbeddedShapeToolbar` with `expanded`. */
  toolbar: ReactNode
}

/** One shape's content over the whole canvas. Nothing that is done in it reaches the canvas. */
export function EmbeddedShapeFullScreen({ children, editor, toolbar }: EmbeddedShapeFullScreenProps) {
  return createPortal(
    // A press beside the content must not give the canvas below the keyboard, nor a key delete what is selected there.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps keys from going further
    <div
      className="canvas-embedded-full-screen"
      tabIndex={-1}
      onKeyDown={event => {
        if (!event.ctrlKey && !event.metaKey) event.stopPropagation()
      }}
      onKeyDownCapture={event => editor.markEventAsHandled(event)}
    >
      {toolbar}
      <div
        ref={keepWheel}
        className="canvas-embedded-full-screen__content"
        data-corvana-embedded-expanded=""
        {...keptFromCanvas(editor)}
      >
        {children}
      </div>
    </div>,
    editor.getContainer(),
  )
}

/**
 * Handlers for a box in which the pointer belongs to what is shown there. The canvas around it in React leaves alone
 * what is marked as handled; menus of the application, which close when the page is pressed elsewhere, still hear of it.
 */
export function keptFromCanvas(editor: Editor) {
  const mark = (event: SyntheticEvent) => editor.markEventAsHandled(event)
  return {
    onClickCapture: mark,
    // Its menu doesn't look at the mark.
    onContextMenu: (event: SyntheticEvent) => {
      mark(event)
      event.stopPropagation()
    },
    onDoubleClickCapture: mark,
    onPointerCancelCapture: mark,
    onPointerDownCapture: mark,
    onPointerMoveCapture: mark,
    onPointerUpCapture: mark,
    onTouchEndCapture: mark,
    onTouchMoveCapture: mark,
    onTouchStartCapture: mark,
  }
}

/** A `ref`: the wheel scrolls what lies under it, and neither moves the canvas nor enlarges the whole page. */
export function keepWheel(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined
  const keep = (event: WheelEvent) => {
    event.stopPropagation()
    if (event.ctrlKey || event.metaKey) event.preventDefault()
  }
  element.addEventListener('wheel', keep, { passive: false })
  return () => element.removeEventListener('wheel', keep)
}

/** Who has scrolled something to its end turns the wheel on for a moment, and doesn't mean the canvas. */
const SAME_TURN_MS = 200

/** A `ref` for content in its place: what nothing in it can scroll by moves or enlarges the canvas, as beside it. */
export function keepUsedWheel(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined
  let usedAt = -Infinity
  const keep = (event: WheelEvent) => {
    if (event.ctrlKey || event.metaKey) return
    const isSameTurn = event.timeStamp - usedAt < SAME_TURN_MS
    // An open menu keeps what lies behind it where it is.
    if (!isSameTurn && !event.defaultPrevented && !canScrollBy(event, element)) return
    usedAt = event.timeStamp
    event.stopPropagation()
  }
  element.addEventListener('wheel', keep)
  return () => element.removeEventListener('wheel', keep)
}

function canScrollBy({ deltaX, deltaY, target }: WheelEvent, box: Element): boolean {
  const isSideways = Math.abs(deltaX) > Math.abs(deltaY)
  const delta = isSideways ? deltaX : deltaY
  for (let at = target as Element | null; at && box.contains(at); at = at.parentElement) {
    const [from, room] = isSideways
      ? [at.scrollLeft, at.scrollWidth - at.clientWidth]
      : [at.scrollTop, at.scrollHeight - at.clientHeight]
    // Places between two pixels are rounded.
    if (delta > 0 ? room - from <= 1 : from <= 0) continue
    if (/auto|scroll/.test(getComputedStyle(at)[isSideways ? 'overflowX' : 'overflowY'])) return true
  }
  return false
}
