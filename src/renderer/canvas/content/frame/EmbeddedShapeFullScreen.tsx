import { type ReactNode, type SyntheticEvent, useEffect, useRef } from 'react'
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
  const contentRef = useRef<HTMLDivElement>(null)
  useEffect(() => keepWheel(contentRef.current!), [])
  return createPortal(
    <div className="canvas-embedded-full-screen">
      {toolbar}
      <div
        ref={contentRef}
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

/** The wheel scrolls what lies under it, and neither moves the canvas nor enlarges the whole page. */
export function keepWheel(element: HTMLElement): () => void {
  const keep = (event: WheelEvent) => {
    event.stopPropagation()
    if (event.ctrlKey || event.metaKey) event.preventDefault()
  }
  element.addEventListener('wheel', keep, { passive: false })
  return () => element.removeEventListener('wheel', keep)
}
