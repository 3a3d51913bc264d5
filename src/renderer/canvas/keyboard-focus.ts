import type { Editor } from 'tldraw'
import { scrollsByItself } from './flow/card/own-input.ts'

/**
 * The kit listens to the keys of the whole page as long as it takes itself for focused. Here it is exactly while the
 * keyboard is in the canvas: Delete on a row of the sidebar must not delete what is selected in the drawing.
 */
export function followKeyboardFocus(editor: Editor): () => void {
  const container = editor.getContainer()
  const follow = () => {
    const focused = document.activeElement
    if (container.contains(focused)) editor.focus({ focusContainer: false })
    // Where a closing menu or a deleted row leaves nobody with the keyboard, it stays with whoever had it last.
    else if (focused && focused !== document.body) editor.blur({ blurContainer: false })
  }
  document.addEventListener('focusin', follow)
  follow()
  return () => document.removeEventListener('focusin', follow)
}

/** The wheel moves what lies under the pointer, also while somebody writes in the chat beside it. */
export function followWheel(editor: Editor): () => void {
  const container = editor.getContainer()
  const move = (event: WheelEvent) => {
    const { target } = event
    if (editor.getIsFocused() || !(target instanceof Element) || !target.closest('.tl-canvas')) return
    if (scrollsByItself(event)) return
    event.preventDefault()
    event.stopPropagation()
    // The kit looks whether it is focused when the event comes, and at nothing else.
    editor.updateInstanceState({ isFocused: true })
    target.dispatchEvent(new WheelEvent(event.type, event))
    editor.updateInstanceState({ isFocused: false })
  }
  container.addEventListener('wheel', move, { capture: true, passive: false })
  return () => container.removeEventListener('wheel', move, { capture: true })
}
