/*
 * Handles the key in two parts: the cell selection tells whether it is a row or a column, the
 * table handles tell which one and in which block. The copy then goes through changeTable.
 */
import { TableHandlesExtension } from '@blocknote/core/extensions'
import { CellSelection } from 'prosemirror-tables'
import { keyExtension } from '../key-extension.ts'
import { changeTable } from './change-table.ts'
import { duplicateTableRowOrColumn } from './table-content.ts'

/** Ctrl+D doubles the row or column that is selected through its handle. */
export const duplicateTableKey = keyExtension(
  'duplicateTableKey',
  (editor, { state: { selection } }, { altKey, ctrlKey, key, metaKey, shiftKey }) => {
    const isDuplicate = key.toLowerCase() === 'd' && (ctrlKey || metaKey) && !altKey && !shiftKey
    if (!isDuplicate || !editor.isEditable || !(selection instanceof CellSelection)) return false
    // A selection of the whole table is both, and counts as a row.
    const orientation = selection.isRowSelection() ? 'row' : selection.isColSelection() ? 'column' : undefined
    const handles = editor.getExtension(TableHandlesExtension)?.store.state
    const index = orientation === 'row' ? handles?.rowIndex : handles?.colIndex
    if (!orientation || index === undefined || !handles) return false
    changeTable(editor, handles.block.id, content => duplicateTableRowOrColumn(content, index, orientation))
    // The key counts as handled even where the table stays as it was, as with merged cells.
    return true
  },
  ['default'],
)
