import type { Editor, TLShape, TLShapeId } from 'tldraw'

/** Lets the user work in a shape. False when the canvas doesn't allow it, as with a locked one. */
export function startEditingShape(editor: Editor, { id }: Pick<TLShape, 'id'>): boolean {
  editor.setEditingShape(id)
  const shape = editor.getEditingShape()
  if (shape?.id !== id) return false
  editor.setCurrentTool('select.editing_shape', { shape, target: 'shape' })
  return true
}

export function stopEditingShape(editor: Editor, id: TLShapeId): void {
  if (editor.getEditingShapeId() !== id) return
  if (editor.isIn('select.editing_shape')) editor.setCurrentTool('select.idle')
  else editor.setEditingShape(null)
}

/** For presses of which the canvas itself hears nothing: somebody who selects something else is done there. */
export function leaveEditedShape(editor: Editor): void {
  const id = editor.getEditingShapeId()
  if (id) stopEditingShape(editor, id)
}
