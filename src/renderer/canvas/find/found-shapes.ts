import type { Box, Editor, TLShapeId } from 'tldraw'

/** The shapes in which a text stands, as one reads a page. */
export function findShapes(editor: Editor, query: string): TLShapeId[] {
  const text = plain(query)
  if (text === '') return []
  const found: { bounds: Box; id: TLShapeId }[] = []
  for (const shape of editor.getCurrentPageShapes()) {
    if (!plain(editor.getShapeUtil(shape).getText(shape) ?? '').includes(text)) continue
    const bounds = editor.isShapeHidden(shape) ? undefined : editor.getShapePageBounds(shape)
    if (bounds) found.push({ bounds, id: shape.id })
  }
  return found.sort(({ bounds: a }, { bounds: b }) => a.y - b.y || a.x - b.x).map(({ id }) => id)
}

const plain = (text: string) => text.replace(/\s+/g, ' ').trim().toLocaleLowerCase()

/** The search goes on from where the user looks. */
export function firstInView(editor: Editor, found: readonly TLShapeId[]): number {
  const view = editor.getViewportPageBounds()
  return Math.max(
    0,
    found.findIndex(id => editor.getShapePageBounds(id)?.collides(view)),
  )
}
