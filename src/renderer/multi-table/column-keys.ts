import type { KeyboardEvent } from 'react'
import { moveColumn } from './column-drag.ts'
import { fieldIndexOf, isEmptyingKey } from './grid-cells.ts'
import type { TableEditor } from './table-editor.ts'

/** Selects a column by its header, from where its menu is the next stop of the Tab key. */
export function takeKeyboardToHeader(editor: TableEditor, inTable: Element, fieldId: string): void {
  editor.selectColumn(fieldId)
  const header = `th[data-multi-table-column-id="${CSS.escape(fieldId)}"]`
  inTable.closest('table')?.querySelector<HTMLElement>(`${header} button`)?.focus()
}

/** What keys do while the header of the selected column has the keyboard. */
export function followColumnKey(editor: TableEditor, event: KeyboardEvent): boolean {
  const { key, target } = event
  const fieldId = editor.state.get().selectedColumnId
  const header = (target as Element).closest('thead th')
  if (fieldId === undefined || !header) return false
  const { fields, rows } = editor.shown
  if (isEmptyingKey(key)) editor.emptySelectedCells()
  else if (key === 'ArrowDown' && rows[0]) editor.selectAndFocusCell({ fieldId, rowId: rows[0].id })
  else if (key === 'ArrowLeft' || key === 'ArrowRight') {
    const step = key === 'ArrowLeft' ? -1 : 1
    const beside = fields[fieldIndexOf(fields, fieldId) + step]
    if (!beside) return true
    if (!event.shiftKey || !(event.ctrlKey || event.metaKey)) {
      takeKeyboardToHeader(editor, header, beside.id)
      return true
    }
    moveColumn(editor, fieldId, { fieldId: beside.id, side: step < 0 ? 'left' : 'right' })
    // What is put elsewhere in the page loses the keyboard.
    const table = header.closest('table')!
    requestAnimationFrame(() => takeKeyboardToHeader(editor, table, fieldId))
  } else return false
  return true
}
