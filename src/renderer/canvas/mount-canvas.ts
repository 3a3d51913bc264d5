/*
 * Prepares an editor for its session in two stages: first settings and the opening view, then
 * listeners whose ends are gathered in one list for the answered function. The order matters,
 * since the history is cleared after the preparations and input is followed only from then on.
 */
import type { Editor, TLEventInfo, TLShape } from 'tldraw'
import { disposeAll } from '../../shared/disposers.ts'
import { trackCanvasShapeCreated } from '../base/analytics.ts'
import { getEditOrigin } from '../base/edit-origin.ts'
import { applyDefaultNextShapeStyles, CANVAS_USER_PREFERENCES } from './canvas-options.ts'
import type { CanvasSession } from './canvas-session.ts'
import { registerCanvasSession } from './canvas-task.tsx'
import { deselectBeforeDeletion } from './delete-at-once.ts'
import { keepEnterFromOtherShapes } from './enter-in-tools.ts'
import { copyShapesAsTheyAre } from './fills/GeoFillShapeUtil.tsx'
import { followKeyboardFocus, followWheel, hearEachPress, letMenusEnd } from './keyboard-focus.ts'
import { takeBackOwnChanges } from './own-steps.ts'
import { drawWholePictures } from './pictures.ts'
import { restWhileNothingHappens } from './resting-canvas.ts'
import { installLockAwareSelection } from './selection-guard.ts'

/** Connects a canvas that has just been put on the page. The answered function ends it. */
export function mountCanvas(editor: Editor, session: CanvasSession): () => void {
  session.editor = editor
  registerCanvasSession(editor, session)
  drawWholePictures(editor)
  copyShapesAsTheyAre(editor)
  deselectBeforeDeletion(editor)
  keepEnterFromOtherShapes(editor)
  letMenusEnd(editor)
  editor.user.updateUserPreferences(CANVAS_USER_PREFERENCES)
  applyDefaultNextShapeStyles(editor)
  showSomething(editor)
  // Undo must not reach back into what was set up above.
  editor.clearHistory()

  let isTouched = false
  const follow = ({ type }: TLEventInfo) => {
    // Events such as cancel and complete are no input, so they don't count as a touch.
    if (type === 'misc') return
    isTouched = true
    session.touched()
  }
  editor.on('event', follow)
  const stops = [
    () => editor.off('event', follow),
    editor.sideEffects.registerAfterCreateHandler('shape', ({ type }, source) => {
      // Counts only shapes made in this editor, after the first input, and while the edit's origin
      // is the user.
      if (source === 'user' && isTouched && getEditOrigin().origin === 'user') trackCanvasShapeCreated(type)
    }),
    installLockAwareSelection(editor),
    followKeyboardFocus(editor),
    followWheel(editor),
    hearEachPress(editor),
    restWhileNothingHappens(editor),
    takeBackOwnChanges(editor),
    () => {
      // A later canvas may already have taken the session over, and its editor must stay.
      if (session.editor === editor) session.editor = undefined
    },
  ]
  return () => disposeAll(stops)
}

/** Nobody should look for a drawing on an empty canvas. */
export function showSomething(editor: Editor): void {
  const bounds = editor.getCurrentPageBounds()
  const view = editor.getViewportPageBounds()
  // Overlapping the view is enough, and hidden shapes don't count.
  const isSeen = (shape: TLShape) =>
    !editor.isShapeHidden(shape) && editor.getShapePageBounds(shape)?.collides(view)
  // A page without shapes has no bounds, and the camera stays.
  if (!bounds || editor.getCurrentPageShapes().some(isSeen)) return
  // Zooms out as far as needed but not in: from 2 it goes to at most 1, and from 0.5 it stays at
  // 0.5 or below.
  editor.zoomToBounds(bounds, { immediate: true, targetZoom: Math.min(1, editor.getZoomLevel()) })
}
