import { createShapeId, type Editor, type TLShape, type TLShapeId } from 'tldraw'
import { defaultShapeProps } from '../../shared/canvas/shape-defaults.ts'
import type { CanvasShapeProps, CanvasShapeType } from '../../shared/canvas/shape-props.ts'
import { centerCameraOnBounds, type Placement, placeInsertedContent } from './placement.ts'

/** Puts a new shape where there is room for it, selects it and brings it into view. One undo takes it back. */
export function insertCanvasShape<Type extends CanvasShapeType>(
  editor: Editor,
  type: Type,
  given: Partial<CanvasShapeProps[Type]> = {},
): TLShapeId {
  const props = { ...defaultShapeProps(type), ...given }
  editor.markHistoryStoppingPoint(`insert ${type}`)
  return insertShape(
    editor,
    { props, type } as Pick<TLShape, 'props' | 'type'>,
    placeInsertedContent(editor, props),
  )
}

/** The same for any shape, in a place that is known already. */
export function insertShape(
  editor: Editor,
  shape: Pick<TLShape, 'props' | 'type'>,
  { pageBounds, parentId, x, y }: Placement,
): TLShapeId {
  const id = createShapeId()
  editor.createShape({ ...shape, id, parentId, x, y } as Parameters<Editor['createShape']>[0])
  editor.select(id)
  centerCameraOnBounds(editor, editor.getShapePageBounds(id) ?? pageBounds)
  return id
}
