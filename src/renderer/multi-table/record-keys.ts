import type { KeyboardEvent } from 'react'
import { NOTHING_CHECKED } from './editor-state.ts'
import { isEmptyingKey } from './grid-cells.ts'
import type { TableEditor } from './table-editor.ts'

/** Keys on checked records count wherever the keyboard is in the table, also on the box that was just pressed. */
export function followRecordKey(editor: TableEditor, event: KeyboardEvent<HTMLElement>): boolean {
  const { key } = event
  if (key === 'Escape') return editor.escape()
  if (!isEmptyingKey(key)) return false
  // On the head of a column it empties nothing, and a text that the table stands in would take it for its own.
  if (editor.state.get().checkedRows === NOTHING_CHECKED) return true
  editor.deleteCheckedRows()
  return true
}
