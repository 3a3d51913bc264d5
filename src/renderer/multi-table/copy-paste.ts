/*
 * Moves cells between the grid and the clipboard. Copying writes the selected rectangle twice, as
 * plain text and as an HTML table. Pasting reads the clipboard, lays the cells out over the shown
 * rows and fields, applies them in one editor.change and tells in a toast what didn't fit or was
 * lost. The result says whether the event was dealt with; preventing the browser's default is left
 * to the caller.
 */
import { toast } from '../controls/toast.tsx'
import { writeCells } from './cell-changes.ts'
import { countOf } from './cells/cell-problems.ts'
import {
  copiedCells,
  formatCopiedCells,
  formatCopiedTable,
  placePastedCells,
  readPastedCells,
} from './clipboard-cells.ts'
import { countCells, firstCellOf, isSameCell, selectionBounds } from './grid-cells.ts'
import { cellElementOf, cellPositionOf, hasTextSelectionInside } from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'

/** False when nothing in the grid was copied. `at` has the keyboard. */
export function copyCells(editor: TableEditor, event: ClipboardEvent, at: Element | null): boolean {
  const { fields, rows } = editor.shown
  const bounds = selectionBounds(editor.state.get().cellRange, editor.shown)
  if (!bounds) return false
  // Words that were marked in the cell are meant, not all of it. Those of a cell that was left since stay marked.
  const cell = cellElementOf(at)
  const isOfCell =
    countCells(bounds) === 1 && isSameCell(cellPositionOf(cell), firstCellOf(bounds, editor.shown))
  // Returning false leaves the marked words to the browser. Other events, such as a cut, go on
  // with the whole cell.
  if (event.type === 'copy' && isOfCell && hasTextSelectionInside(cell!)) return false
  // Bounds include their last index and slice doesn't: columns 1 to 2 need slice(1, 3).
  const copied = fields.slice(bounds.startFieldIndex, bounds.endFieldIndex + 1)
  const cells = copiedCells(rows.slice(bounds.startRowIndex, bounds.endRowIndex + 1), copied)
  event.clipboardData?.setData('text/plain', formatCopiedCells(cells))
  event.clipboardData?.setData('text/html', formatCopiedTable(cells, copied))
  return true
}

/** False when no cell is chosen. */
export function pasteCells(editor: TableEditor, { clipboardData }: ClipboardEvent): boolean {
  const { activeCell, cellRange } = editor.state.get()
  if (!activeCell || !clipboardData) return false
  const cells = readPastedCells(clipboardData)
  const bounds = selectionBounds(cellRange, editor.shown)
  // A selection made upwards from row 5 to row 2 is still filled from row 2. The active cell
  // serves when there is no range or one of its ends isn't shown.
  const start = bounds ? firstCellOf(bounds, editor.shown) : activeCell
  const { changes, left, lostCount, roundedCount } = placePastedCells(cells, start, editor.shown)
  editor.change(document => writeCells(document, changes))
  const sentences = [
    left.rows > 0 && `Pasted ${cells.length - left.rows} of ${cells.length} rows.`,
    left.fields > 0 && `${countOf(left.fields, 'column')} found no place.`,
    lostCount > 0 && `${countOf(lostCount, 'value')} could not be read.`,
    roundedCount > 0 && `${countOf(roundedCount, 'number')} had too many digits and lost some.`,
  ].filter(sentence => typeof sentence === 'string')
  // A paste that fitted entirely stays silent. With 3 of 10 rows left over it says "Pasted 7 of 10
  // rows."
  if (sentences.length > 0) toast(sentences.join(' '))
  return true
}
