import {
  type Editor,
  getIndexAbove,
  getIndexBelow,
  getIndexBetween,
  type IndexKey,
  isShapeId,
  type TLParentId,
  type TLShape,
  type TLShapeId,
} from 'tldraw'
import { leaveEditedShape } from '../content/index.ts'
import { centerCameraOnBounds } from '../placement.ts'

/** Where something is put beside another shape, as they lie on each other: `before` is right below it. */
export type StackPosition = 'after' | 'before'

export function selectLayer(editor: Editor, id: TLShapeId, isAdding: boolean): void {
  if (!isAdding) editor.select(id)
  else if (editor.getSelectedShapeIds().includes(id)) editor.deselect(id)
  else editor.setSelectedShapes([...editor.getSelectedShapeIds(), id])
  // Last, because an empty text is gone with it.
  leaveEditedShape(editor)
}

export function centerOnLayer(editor: Editor, id: TLShapeId): void {
  const bounds = editor.getShapePageBounds(id)
  if (bounds) centerCameraOnBounds(editor, bounds)
}

export function toggleLayerVisibility(editor: Editor, shape: TLShape): void {
  const wasHidden = editor.isShapeHidden(shape)
  const isParentHidden = isShapeId(shape.parentId) && editor.isShapeHidden(shape.parentId)
  editor.markHistoryStoppingPoint('canvas-layers:visibility')
  const meta = { ...shape.meta, corvanaForceShow: wasHidden && isParentHidden, corvanaHidden: !wasHidden }
  editor.updateShape({ id: shape.id, meta, type: shape.type })
}

export function toggleLayerLock(editor: Editor, { id }: TLShape): void {
  editor.markHistoryStoppingPoint('locking')
  editor.toggleLock([id])
}

export function renameLayer(editor: Editor, shape: TLShape, text: string): void {
  const name = text.trim()
  if (!name) return
  editor.markHistoryStoppingPoint('canvas-layers:rename')
  const { id, meta, type } = shape
  if (type === 'frame') editor.updateShape({ id, props: { name }, type })
  else editor.updateShape({ id, meta: { ...meta, name }, type })
}

export function canReparentLayer(editor: Editor, shape: TLShape, parentId: TLParentId): boolean {
  if (shape.parentId === parentId || editor.isShapeOrAncestorLocked(shape)) return false
  if (!isShapeId(parentId)) return true
  const parent = editor.getShape(parentId)
  if (!parent || (parent.type !== 'frame' && parent.type !== 'group')) return false
  const isOwn = parent.id === shape.id || editor.hasAncestor(parent, shape.id)
  return !isOwn && !editor.isShapeOrAncestorLocked(parent)
}

/** On top of everything in there. It keeps its place on the page. */
export function reparentLayer(
  editor: Editor,
  id: TLShapeId,
  parentId: TLParentId,
  index?: IndexKey,
): boolean {
  const shape = editor.getShape(id)
  if (!shape || !canReparentLayer(editor, shape, parentId)) return false
  editor.markHistoryStoppingPoint('canvas-layers:reparent')
  editor.reparentShapes([id], parentId, index)
  return true
}

/** The order key of a place beside a shape, among these siblings from the lowest up. */
function indexBeside(siblings: readonly TLShape[], target: TLShape, position: StackPosition): IndexKey {
  const at = siblings.findIndex(({ id }) => id === target.id)
  if (position === 'before') {
    const below = siblings[at - 1]
    return below ? getIndexBetween(below.index, target.index) : getIndexBelow(target.index)
  }
  const above = siblings[at + 1]
  return above ? getIndexBetween(target.index, above.index) : getIndexAbove(target.index)
}

const siblingsOf = (editor: Editor, { parentId }: TLShape): TLShape[] =>
  editor.getSortedChildIdsForParent(parentId).flatMap(id => editor.getShape(id) ?? [])

export function moveLayerBeside(
  editor: Editor,
  draggedId: TLShapeId,
  targetId: TLShapeId,
  position: StackPosition,
): boolean {
  const dragged = editor.getShape(draggedId)
  const target = editor.getShape(targetId)
  if (!dragged || !target || dragged === target) return false
  const siblings = siblingsOf(editor, target)
  if (dragged.parentId !== target.parentId)
    return reparentLayer(editor, draggedId, target.parentId, indexBeside(siblings, target, position))

  if (editor.isShapeOrAncestorLocked(dragged) || editor.isShapeOrAncestorLocked(target)) return false
  const step = position === 'before' ? -1 : 1
  const at = siblings.findIndex(({ id }) => id === targetId)
  if (siblings[at + step]?.id === draggedId) return false
  const others = siblings.filter(({ id }) => id !== draggedId)
  editor.markHistoryStoppingPoint('canvas-layers:reorder')
  const index = indexBeside(others, target, position)
  editor.run(() => editor.updateShape({ id: draggedId, index, type: dragged.type }), {
    ignoreShapeLock: true,
  })
  return true
}
