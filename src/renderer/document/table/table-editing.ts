import { type EditorState, Plugin, TextSelection } from 'prosemirror-state'
import { CellSelection, findTable, fixTables, tableEditing } from 'prosemirror-tables'
import { outlineCells } from './table-outline.ts'

/** Words are selected from a table to what is beside it. */
function leadsOverEdge({ selection }: EditorState): boolean {
  if (!(selection instanceof TextSelection) || selection.empty) return false
  return findTable(selection.$from)?.pos !== findTable(selection.$to)?.pos
}

/**
 * The engine of tables. Of a selection that grows into a table, or out of it, it would keep the cell or the line at one end
 * and forget the other: nobody could select past a table by keyboard.
 */
export function documentTableEditing(): Plugin {
  const { spec } = tableEditing()
  const { appendTransaction, props } = spec
  return new Plugin({
    ...spec,
    appendTransaction(transactions, before, after) {
      if (leadsOverEdge(after)) return fixTables(after, before)
      return appendTransaction!.call(this, transactions, before, after)
    },
    props: {
      ...props,
      decorations: outlineCells,
      handleKeyDown(view, event) {
        if (leadsOverEdge(view.state)) return false
        // Where no cell follows, the browser would select something else.
        const isGrowing = event.shiftKey && event.key.startsWith('Arrow')
        const isHeld = isGrowing && view.state.selection instanceof CellSelection
        return props!.handleKeyDown!.call(this, view, event) || isHeld
      },
    },
  })
}
