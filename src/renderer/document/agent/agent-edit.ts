import { closeHistory } from 'prosemirror-history'
import { runWithEditOrigin } from '../../base/edit-origin.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { readCursor } from '../read-cursor.ts'
import { RESOURCE_LOAD } from '../resource-load.ts'

/** One step of an agent's: it is shown and stored whole, and taken back by itself with one undo. */
export function editAsAgent(editor: DocumentEditor, runId: string | undefined, edit: () => void): void {
  if (editor.isFocused()) readCursor(editor.prosemirrorView)
  runWithEditOrigin(runId, () =>
    editor.transact(transaction => {
      closeHistory(transaction.setMeta(RESOURCE_LOAD, true))
      edit()
    }),
  )
  // What the user types next isn't part of it.
  editor.transact(closeHistory)
}
