import type { ClipboardEvent } from 'react'
import { toast } from '../controls/toast.tsx'
import { writeCells } from './cell-changes.ts'
import {
  copiedCells,
  formatCopiedCells,
  formatCopiedTable,
  placePastedCells,
  readPastedCells,
} from './clipboard-cells.ts'
import { selectionBounds } from './grid-cells.ts'
import { isInteractiveGridTarget } from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'

/** False when nothing in the grid was copied. */
export function copyCells(editor: TableEditor, event: ClipboardEvent): boolean {
  const { fields, rows } = editor.shown
  const bounds = selectionBounds(editor.state.get().cellRange, editor.shown)
  if (isInteractiveGridTarget(event.target) || !bounds) return false
  const cells = copiedCells(
    rows.slice(bounds.startRowIndex, bounds.endRowIndex + 1),
    fields.slice(bounds.startFieldIndex, bounds.endFieldIndex + 1),
  )
  event.preventDefault()
  event.clipboardData.setData('text/plain', formatCopiedCells(cells))
  event.clipboardData.setData('text/html', formatCopiedTable(cells))
  return true
}

export function pasteCells(editor: TableEditor, event: ClipboardEvent): void {
  const { activeCell } = editor.state.get()
  if (isInteractiveGridTarget(event.target) || !activeCell) return
  const cells = readPastedCells(event.clipboardData)
  const { changes, rowCount } = placePastedCells(cells, activeCell, editor.shown)
  let isChanged = false
  editor.change(document => {
    const changed = writeCells(document, changes)
    isChanged = changed !== document
    return changed
  })
  if (isChanged) event.preventDefault()
  if (rowCount > 0 && rowCount < cells.length) toast(`Pasted ${rowCount} of ${cells.length} rows.`)
}
