import type { Editor, TLShape } from 'tldraw'

/** Everything that lies in a context container, also deep inside. Containers in it only hold what counts. */
export function contextNodeContents(editor: Editor, node: Pick<TLShape, 'id'>): TLShape[] {
  return editor.getSortedChildIdsForParent(node.id).flatMap(id => {
    const child = editor.getShape(id)
    if (!child) return []
    const inside = contextNodeContents(editor, child)
    return child.type === 'context-node' ? inside : [child, ...inside]
  })
}
