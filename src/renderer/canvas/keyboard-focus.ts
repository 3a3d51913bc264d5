import type { Editor } from 'tldraw'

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
