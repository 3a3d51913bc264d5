import type { KeyboardEvent } from 'react'
import { NOTHING_CHECKED } from './editor-state.ts'
import { isEmptyingKey } from './grid-cells.ts'
import { cellElementOf, cellPositionOf } from './grid-targets.ts'
import { moveRows } from './row-changes.ts'
import type { TableEditor } from './table-editor.ts'
import { activeViewOf } from './view-fields.ts'

/** Keys on checked records count wherever the keyboard is in the table, also on the box that was just pressed. */
export function followRecordKey(editor: TableEditor, event: KeyboardEvent<HTMLElement>): boolean {
  const { currentTarget, key, target } = event
  if (key === 'Escape') return editor.escape()
  if (editor.state.get().checkedRows === NOTHING_CHECKED) return false
  if (isMovingKey(event)) return moveCheckedRows(editor, key === 'ArrowUp' ? -1 : 1)
  if (!isEmptyingKey(key)) return false
  const cell = cellPositionOf(cellElementOf(target))
  // What has the keyboard may go with its record.
  currentTarget.focus({ preventScroll: true })
  editor.deleteCheckedRows(cell)
  return true
}

/** The same keys move the blocks of a note. */
export function isMovingKey({ altKey, ctrlKey, key, metaKey, shiftKey }: KeyboardEvent): boolean {
  return (key === 'ArrowUp' || key === 'ArrowDown') && shiftKey && (ctrlKey || metaKey) && !altKey
}

/** Past the next record that isn't one of them. Records that are sorted have their places. */
function moveCheckedRows(editor: TableEditor, step: -1 | 1): boolean {
  const { activeViewId, checkedRows } = editor.state.get()
  const { rows } = editor.shown
  if (activeViewOf(editor.host.document.views, activeViewId).sorts?.length) return false
  const isMoved = ({ id }: { id: string }) => checkedRows[id] === true
  const end = step < 0 ? rows.findIndex(isMoved) : rows.findLastIndex(isMoved)
  const target = end === -1 ? undefined : rows[end + step]
  const ids = rows.filter(isMoved).map(({ id }) => id)
  if (target) editor.change(document => moveRows(document, ids, target.id, step < 0 ? 'top' : 'bottom'))
  return true
}
