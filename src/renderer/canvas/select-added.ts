import type { Editor } from 'tldraw'

/** As after every other paste, it can be moved and styled at once. The kit does so for shapes and files alone. */
export async function selectAdded(editor: Editor, add: () => unknown): Promise<void> {
  const before = editor.getCurrentPageShapeIds()
  await add()
  const added = [...editor.getCurrentPageShapeIds()].filter(id => !before.has(id))
  if (added.length > 0 && editor.isIn('select.idle')) editor.select(...added)
}
