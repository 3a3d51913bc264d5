import type { ClipboardEvent, KeyboardEvent } from 'react'
import type { Editor } from 'tldraw'
import { keptFromCanvas } from '../../content/index.ts'

/** Marks text that scrolls by itself when there is more of it than fits. */
export const SCROLLS = { 'data-canvas-scrolls': '' }

const SCROLLING = `[data-canvas-scrolls]`

/** Whether the wheel belongs to a text on the canvas, which then scrolls instead of the canvas. */
function scrollsByItself(event: WheelEvent): boolean {
  if (event.ctrlKey || event.metaKey || !(event.target instanceof Element)) return false
  const element = event.target.closest(SCROLLING)
  return (
    element !== null &&
    (element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth)
  )
}

/** For a card, whose wheel the canvas would take otherwise. The answered function ends it. */
export function keepWheelOfTexts(card: HTMLElement): () => void {
  const keep = (event: WheelEvent) => {
    if (scrollsByItself(event)) event.stopPropagation()
  }
  card.addEventListener('wheel', keep)
  return () => card.removeEventListener('wheel', keep)
}

/** For what is used in a card. Letters typed there choose no tool, and what is selected there is copied. */
export function ownInput(editor: Editor) {
  const mark = (event: KeyboardEvent) => editor.markEventAsHandled(event)
  const stop = (event: ClipboardEvent) => {
    editor.markEventAsHandled(event)
    event.stopPropagation()
  }
  return {
    ...keptFromCanvas(editor),
    onCopy: stop,
    onCut: stop,
    onKeyDownCapture: mark,
    onKeyUpCapture: mark,
    onPaste: stop,
  }
}
