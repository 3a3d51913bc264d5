import { goToNextCell, isInTable, nextCell, selectionCell } from 'prosemirror-tables'
import { keyExtension } from '../key-extension.ts'

/**
 * The Tab key leads through a table, and Enter down in it. At its end they do nothing: the kit would indent the whole
 * table, or leave the text, and what is typed then is lost.
 */
export const tableKeys = keyExtension(
  'tableKeys',
  (_editor, { dispatch, editable, state }, { altKey, ctrlKey, key, metaKey, shiftKey }) => {
    if (!editable || altKey || ctrlKey || metaKey || !isInTable(state)) return false
    if (key === 'Tab') {
      goToNextCell(shiftKey ? -1 : 1)(state, dispatch)
      return true
    }
    return key === 'Enter' && !shiftKey && !nextCell(selectionCell(state), 'vert', 1)
  },
)
