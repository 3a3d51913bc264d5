import type { Editor, TLParentId, TLShapeId } from 'tldraw'

/** One row of the list, from the uppermost shape down, with what is in frames and groups below them. */
export interface LayerRowPlace {
  depth: number
  hasChildren: boolean
  id: TLShapeId
  isExpanded: boolean
  /** A frame or group around it is selected. */
  parentIsSelected: boolean
}

type Tree = Pick<Editor, 'getSelectedShapeIds' | 'getSortedChildIdsForParent'>

export function layerRows(
  editor: Tree,
  root: TLParentId,
  collapsed: ReadonlySet<TLShapeId>,
): LayerRowPlace[] {
  const selected = new Set(editor.getSelectedShapeIds())
  const rows: LayerRowPlace[] = []
  const add = (parentId: TLParentId, depth: number, parentIsSelected: boolean) => {
    for (const id of editor.getSortedChildIdsForParent(parentId).toReversed()) {
      const hasChildren = editor.getSortedChildIdsForParent(id).length > 0
      const isExpanded = hasChildren && !collapsed.has(id)
      rows.push({ depth, hasChildren, id, isExpanded, parentIsSelected })
      if (isExpanded) add(id, depth + 1, parentIsSelected || selected.has(id))
    }
  }
  add(root, 0, false)
  return rows
}
