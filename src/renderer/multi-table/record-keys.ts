import type { KeyboardEvent } from 'react'
import { NOTHING_CHECKED } from './editor-state.ts'
import { isEmptyingKey } from './grid-cells.ts'
import { cellElementOf, cellPositionOf } from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'

/** Keys on checked records count wherever the keyboard is in the table, also on the box that was just pressed. */
export function followRecordKey(editor: TableEditor, event: KeyboardEvent<HTMLElement>): boolean {
  const { currentTarget, key, target } = event
  if (key === 'Escape') return editor.escape()
  if (!isEmptyingKey(key)) return false
  // On the head of a column it empties nothing, and a text that the table stands in would take it for its own.
  if (editor.state.get().checkedRows === NOTHING_CHECKED) return true
  const cell = cellPositionOf(cellElementOf(target))
  // What has the keyboard may go with its record.
  currentTarget.focus({ preventScroll: true })
  editor.deleteCheckedRows(cell)
  return true
}
