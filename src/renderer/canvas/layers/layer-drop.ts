import type { Editor, TLParentId, TLShapeId } from 'tldraw'
import { canReparentLayer, moveLayerBeside, reparentLayer, type StackPosition } from './layer-edits.ts'

/** Where a dragged row would land. The line in the list and the place in the stack run in opposite directions. */
export type LayerDropTarget =
  | { kind: 'append'; parentId: TLParentId }
  | { kind: 'inside'; shapeId: TLShapeId }
  | { indicatorPosition: StackPosition; kind: 'sibling'; shapeId: TLShapeId }

/** `height`: how far down the row the pointer is, from 0 to 1. */
export function layerDropTarget(
  editor: Editor,
  draggedId: TLShapeId,
  targetId: TLShapeId,
  height: number,
): LayerDropTarget | undefined {
  const dragged = editor.getShape(draggedId)
  const target = editor.getShape(targetId)
  if (!dragged || !target || dragged === target) return undefined
  if (editor.isShapeOrAncestorLocked(dragged) || editor.isShapeOrAncestorLocked(target)) return undefined
  const isInMiddle = height > 0.25 && height < 0.75
  const isContainer = target.type === 'frame' || target.type === 'group'
  if (isContainer && isInMiddle && canReparentLayer(editor, dragged, target.id))
    return { kind: 'inside', shapeId: targetId }

  if (dragged.parentId !== target.parentId) {
    if (!canReparentLayer(editor, dragged, target.parentId)) return undefined
    return { indicatorPosition: height < 0.5 ? 'before' : 'after', kind: 'sibling', shapeId: targetId }
  }
  const list = editor.getSortedChildIdsForParent(target.parentId).toReversed()
  const isDownward = list.indexOf(draggedId) < list.indexOf(targetId)
  return { indicatorPosition: isDownward ? 'after' : 'before', kind: 'sibling', shapeId: targetId }
}

export function applyLayerDrop(editor: Editor, draggedId: TLShapeId, target: LayerDropTarget): boolean {
  switch (target.kind) {
    case 'append':
      return reparentLayer(editor, draggedId, target.parentId)
    case 'inside':
      return reparentLayer(editor, draggedId, target.shapeId)
    case 'sibling': {
      const position = target.indicatorPosition === 'before' ? 'after' : 'before'
      return moveLayerBeside(editor, draggedId, target.shapeId, position)
    }
  }
}
