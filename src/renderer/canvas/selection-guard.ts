import type { Editor, TLInstancePageState, TLShapeId } from 'tldraw'
import { disposeAll } from '../../shared/disposers.ts'

/**
 * Keeps locked shapes, and what lies in a locked frame or group, out of every selection. What was just locked stays
 * selected until something else is, so that it can be unlocked again.
 */
export function installLockAwareSelection(editor: Editor): () => void {
  const { sideEffects } = editor
  const isExcluded = (id: TLShapeId) => !editor.getShape(id) || editor.isShapeOrAncestorLocked(id)
  const isInLocked = (id: TLShapeId) => {
    const parent = editor.getShapeParent(id)
    return parent !== undefined && editor.isShapeOrAncestorLocked(parent)
  }
  const guard = (before: TLInstancePageState, after: TLInstancePageState): TLInstancePageState => {
    const { hoveredShapeId, selectedShapeIds } = after
    const isSelected = selectedShapeIds !== before.selectedShapeIds && selectedShapeIds.some(isExcluded)
    const isHovered = hoveredShapeId !== null && isExcluded(hoveredShapeId)
    if (!isSelected && !isHovered) return after
    return {
      ...after,
      hoveredShapeId: isHovered ? null : hoveredShapeId,
      selectedShapeIds: isSelected ? selectedShapeIds.filter(id => !isExcluded(id)) : selectedShapeIds,
    }
  }
  const stops = [
    sideEffects.registerBeforeChangeHandler('instance_page_state', guard),
    sideEffects.registerAfterChangeHandler('shape', (before, after) => {
      if (before.isLocked === after.isLocked && before.parentId === after.parentId) return
      const selected = editor.getSelectedShapeIds()
      const allowed = selected.filter(id => !isInLocked(id))
      if (allowed.length < selected.length) editor.setSelectedShapes(allowed)
    }),
  ]
  return () => disposeAll(stops)
}
