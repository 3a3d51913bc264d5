import type { DocumentEditor } from './document-schema.ts'

type Change = (change: () => void) => void

const quietly = new WeakMap<DocumentEditor, Change>()

export function setQuietChange(editor: DocumentEditor, change: Change): void {
  quietly.set(editor, change)
}

/** Changes a document without an edit of the user's: nothing is saved for it, and it can't be undone. */
export function changeQuietly(editor: DocumentEditor, change: () => void): void {
  const make = quietly.get(editor)
  if (make) make(change)
  else editor.transact(change)
}
