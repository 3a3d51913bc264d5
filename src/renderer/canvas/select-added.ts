import type { Editor, TLShape, TLShapeId } from 'tldraw'

const ASIDE_PX = 20

/** As after every other paste, it can be moved and styled at once. The kit does so for shapes and files alone. */
export async function selectAdded(editor: Editor, add: () => unknown): Promise<TLShapeId[]> {
  const before = editor.getCurrentPageShapeIds()
  await add()
  const fresh = new Set<string>([...editor.getCurrentPageShapeIds()].filter(id => !before.has(id)))
  // What lies in a frame or group goes along with it.
  const added = ([...fresh] as TLShapeId[]).filter(id => !fresh.has(editor.getShape(id)!.parentId))
  if (added.length === 0) return added
  moveAside(editor, added)
  if (editor.isIn('select.idle')) editor.select(...added)
  return added
}

/**
 * What is pasted twice would lie exactly over the first, so that nobody sees that there are two. What was cut comes back to
 * where it was.
 */
function moveAside(editor: Editor, ids: readonly TLShapeId[]): void {
  const placeOf = ({ id, type }: TLShape, aside = 0) => {
    const { h, w, x, y } = editor.getShapePageBounds(id)!
    return `${type} ${[x + aside, y + aside, w, h].map(Math.round).join()}`
  }
  const added = new Set(ids)
  const moved = ids.map(id => editor.getShape(id)!)
  const others = editor.getCurrentPageShapes().filter(({ id }) => !added.has(id))
  const taken = new Set(others.map(shape => placeOf(shape)))
  const step = ASIDE_PX / editor.getZoomLevel()
  let aside = 0
  while (moved.some(shape => taken.has(placeOf(shape, aside)))) aside += step
  if (aside > 0) editor.nudgeShapes([...ids], { x: aside, y: aside })
}
