import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'
import { DEFAULT_COLUMN_WIDTH } from './table-resize.ts'

/** From here on the browser needs so long for a table that only the rows near the view are laid out. */
const MANY_CELLS = 10_000

/** Whether its rows are drawn one by one: there are many cells, and none reaches over others. */
export function isLargeTable({ children }: Node): boolean {
  const columnCount = children[0]?.children.reduce((count, { attrs }) => count + attrs.colspan, 0) ?? 0
  return children.length * columnCount > MANY_CELLS && children.every(row => row.childCount === columnCount)
}

/** Rows that are laid out by themselves have to be told how wide the columns are. */
export function alignRows(table: HTMLElement): void {
  if (!table.classList.contains('document-large-table')) return
  const columns = [...table.querySelectorAll('col')]
    .map(({ style }) => style.width || `${DEFAULT_COLUMN_WIDTH}px`)
    .join(' ')
  // Even the same would have the browser go through all cells.
  if (table.style.getPropertyValue('--columns') !== columns) table.style.setProperty('--columns', columns)
}

/** A table's view that draws the rows of a large one by themselves. */
export function withLargeTables(view: NodeView, node: Node): NodeView {
  const table = (view.dom as HTMLElement).querySelector('table')!
  const follow = (node: Node) => {
    table.classList.toggle('document-large-table', isLargeTable(node))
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
