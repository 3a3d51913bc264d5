/*
 * Lets files be dropped on a cell of a files column and adds them to what the cell holds. Both
 * handlers look up the cell under the pointer and leave the event alone when there is none, so
 * other drags go on to whoever else listens. Reading is asynchronous, and the document is changed
 * only once the files are read.
 */
import type { DragEvent } from 'react'
import { errorMessage } from '../../../shared/error-message.ts'
import { cellOf } from '../../../shared/multi-table/index.ts'
import { toast } from '../../controls/toast.tsx'
import { writeCells } from '../cell-changes.ts'
import { type CellPosition, isSameCell } from '../grid-cells.ts'
import { cellElementOf, cellPositionOf } from '../grid-targets.ts'
import type { TableEditor } from '../table-editor.ts'
import { cellWithFiles, readFiles } from './attachments.ts'

/** Files can be dropped on a File cell without opening it. The cell under them is selected meanwhile. */
export function fileDropEvents(editor: TableEditor) {
  const fileCellUnder = (event: DragEvent): CellPosition | undefined => {
    if (!event.dataTransfer.types.includes('Files')) return undefined
    const cell = cellPositionOf(cellElementOf(event.target))
    return cell && editor.fieldOf(cell)?.type === 'files' ? cell : undefined
  }
  return {
    onDragOver(event: DragEvent) {
      const cell = fileCellUnder(event)
      if (!cell) return
      // Without this the browser doesn't allow a drop here.
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer.dropEffect = 'copy'
      // The event keeps firing while the pointer rests, so the selection changes only with the
      // cell.
      if (!isSameCell(editor.state.get().activeCell, cell)) editor.selectCell(cell)
    },
    onDrop(event: DragEvent) {
      const cell = fileCellUnder(event)
      if (!cell) return
      event.preventDefault()
      event.stopPropagation()
      // The list is copied at once, because the browser empties the transfer when the event is
      // over.
      void addFiles(editor, cell, [...event.dataTransfer.files])
    },
  }
}

async function addFiles(editor: TableEditor, cell: CellPosition, files: File[]): Promise<void> {
  try {
    const items = await readFiles(files)
    editor.commitEdit()
    editor.change(document => {
      const row = document.rows.find(({ id }) => id === cell.rowId)
      // The row may have been deleted while the files were being read.
      if (!row) return document
      return writeCells(document, [{ ...cell, value: cellWithFiles(cellOf(row, cell.fieldId), items) }])
    })
  } catch (cause) {
    console.warn('Files could not be put into a cell.', cause)
    toast.error('File upload failed', { description: errorMessage(cause, 'The file could not be read.') })
  }
}
