import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state'
import { addRow, goToNextCell, isInTable, nextCell, selectedRect, selectionCell } from 'prosemirror-tables'
import { keyExtension } from '../key-extension.ts'
import { lineBelow } from '../write-below.ts'

/** A new last row, with the cursor in its first cell. */
function appendRow(state: EditorState): Transaction {
  const rect = selectedRect(state)
  const transaction = addRow(state.tr, rect, rect.map.height)
  const end = rect.tableStart + rect.table.content.size
  return transaction.setSelection(TextSelection.near(transaction.doc.resolve(end + 1))).scrollIntoView()
}

/**
 * The Tab key leads through a table and makes the next row at its end, and Enter leads down and out of it. The kit knows
 * no way on from the last cells: it would indent the whole table, or leave the text, and what is typed then is lost.
 */
export const tableKeys = keyExtension(
  'tableKeys',
  (editor, { dispatch, editable, state }, { altKey, ctrlKey, key, metaKey, shiftKey }) => {
    if (!editable || altKey || ctrlKey || metaKey || !isInTable(state)) return false
    if (key === 'Tab') {
      if (!goToNextCell(shiftKey ? -1 : 1)(state, dispatch) && !shiftKey) dispatch(appendRow(state))
      return true
    }
    if (key !== 'Enter' || shiftKey || nextCell(selectionCell(state), 'vert', 1)) return false
    editor.setTextCursorPosition(lineBelow(editor, editor.getTextCursorPosition().block), 'start')
    return true
  },
)
