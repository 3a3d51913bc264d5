import { createShapeId, type Editor, type TLShapeId } from 'tldraw'
import { defaultShapeProps } from '../../shared/canvas/shape-defaults.ts'
import type { CanvasShapeProps, CanvasShapeType } from '../../shared/canvas/shape-props.ts'
import { centerCameraOnBounds, placeInsertedContent } from './placement.ts'

/** Puts a new shape where there is room for it, selects it and brings it into view. One undo takes it back. */
export function insertCanvasShape<Type extends CanvasShapeType>(
  editor: Editor,
  type: Type,
  given: Partial<CanvasShapeProps[Type]> = {},
): TLShapeId {
  const props = { ...defaultShapeProps(type), ...given }
  const { pageBounds, parentId, x, y } = placeInsertedContent(editor, props)
  const id = createShapeId()
  editor.markHistoryStoppingPoint(`insert ${type}`)
  editor.createShape({ id, parentId, props, type, x, y } as Parameters<Editor['createShape']>[0])
  editor.select(id)
  centerCameraOnBounds(editor, pageBounds)
  return id
}
