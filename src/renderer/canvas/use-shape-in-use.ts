import { type Editor, type TLShapeId, useValue } from 'tldraw'

/** Whether what is in a shape can be used. With any other tool than selecting one draws across it. */
export function useShapeInUse(editor: Editor, id: TLShapeId): boolean {
  return useValue(
    'shape is in use',
    () =>
      editor.getCurrentToolId() === 'select' &&
      !editor.isShapeOrAncestorLocked(id) &&
      !editor.getIsReadonly(),
    [editor, id],
  )
}
