import type { Editor, TLShape, TLShapeId } from 'tldraw'

/**
 * The kit takes shapes out of the selection one by one while it deletes them, and each time somebody looks at all that are
 * left: for hundreds of them that takes longer than everything else.
 */
export function deselectBeforeDeletion(editor: Editor): void {
  const deleteShapes = editor.deleteShapes.bind(editor) as (shapes: TLShapeId[] | TLShape[]) => Editor
  editor.deleteShapes = (shapes: TLShapeId[] | TLShape[]) => {
    if (editor.getIsReadonly()) return editor
    return editor.run(() => {
      const deleted = new Set(shapes.map(shape => (typeof shape === 'string' ? shape : shape.id)))
      const selected = editor.getSelectedShapeIds()
      // One that is locked may not go, and stays selected.
      const left = selected.filter(id => !deleted.has(id) || editor.isShapeOrAncestorLocked(id))
      if (left.length < selected.length) editor.setSelectedShapes(left)
      deleteShapes(shapes)
    })
  }
}
