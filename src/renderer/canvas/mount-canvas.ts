import type { Editor } from 'tldraw'
import { disposeAll } from '../../shared/disposers.ts'
import { applyDefaultNextShapeStyles, CANVAS_USER_PREFERENCES } from './canvas-options.ts'
import type { CanvasSession } from './canvas-session.ts'
import { registerCanvasSession } from './canvas-task.tsx'
import { followKeyboardFocus } from './keyboard-focus.ts'

/** Connects a canvas that has just been put on the page. The answered function ends it. */
export function mountCanvas(editor: Editor, session: CanvasSession): () => void {
  session.editor = editor
  registerCanvasSession(editor, session)
  editor.user.updateUserPreferences(CANVAS_USER_PREFERENCES)
  applyDefaultNextShapeStyles(editor)
  showSomething(editor)
  editor.clearHistory()

  const follow = ({ type }: { type: string }) => {
    if (type !== 'misc') session.touched()
  }
  editor.on('event', follow)
  const unfollowFocus = followKeyboardFocus(editor)
  return () =>
    disposeAll([
      unfollowFocus,
      () => editor.off('event', follow),
      () => {
        if (session.editor === editor) session.editor = undefined
      },
    ])
}

/** Nobody should look for a drawing on an empty canvas. */
function showSomething(editor: Editor): void {
  const bounds = editor.getCurrentPageBounds()
  if (!bounds || editor.getCulledShapes().size < editor.getCurrentPageShapeIds().size) return
  editor.zoomToBounds(bounds, { immediate: true, targetZoom: Math.min(1, editor.getZoomLevel()) })
}
