import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'
import { DEFAULT_COLUMN_WIDTH } from './table-resize.ts'

/** From here on the browser needs so long for a table that only the rows near the view are laid out. */
const MANY_CELLS = 10_000

/** Rows that are laid out by themselves have to be told how wide the columns are. */
export function alignRows(table: HTMLElement): void {
  if (!table.classList.contains('document-large-table')) return
  const widths = [...table.querySelectorAll('col')].map(
    ({ style }) => style.width || `${DEFAULT_COLUMN_WIDTH}px`,
  )
  table.style.setProperty('--columns', widths.join(' '))
}

/** A table's view whose rows are drawn one by one when there are many, unless a cell reaches over others. */
export function withLargeTables(view: NodeView, node: Node): NodeView {
  const table = (view.dom as HTMLElement).querySelector('table')!
  const follow = ({ children }: Node) => {
    const columnCount = table.querySelectorAll('col').length
    const isLarge =
      children.length * columnCount > MANY_CELLS && children.every(row => row.childCount === columnCount)
    table.classList.toggle('document-large-table', isLarge)
    alignRows(table)
  }
  const update = view.update!.bind(view)
  view.update = (next, decorations, innerDecorations) => {
    const isUpdated = update(next, decorations, innerDecorations)
    if (isUpdated) follow(next)
    return isUpdated
  }
  follow(node)
  return view
}
