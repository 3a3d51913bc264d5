import type { Node } from 'prosemirror-model'
import { Selection, type Transaction } from 'prosemirror-state'
import { CellSelection, TableMap } from 'prosemirror-tables'
import { blockPosition } from '../block-index.ts'
import type { DocumentEditor } from '../document-schema.ts'
import type { TableGrid } from './table-content.ts'
import { documentBlockToNode } from './table-nodes.ts'

/** Puts changed content into a table, if it is still there. The cells that are selected stay so. */
export function changeTable(
  editor: DocumentEditor,
  id: string,
  change: (content: TableGrid) => TableGrid,
): void {
  const block = editor.getBlock(id)
  if (block?.type !== 'table') return
  const content = block.content as unknown as TableGrid
  const changed = change(content)
  if (changed === content) return
  editor.transact(transaction => {
    const start = blockPosition(transaction.doc, id)
    if (start === undefined) return
    const old = transaction.doc.nodeAt(start + 1)!
    const node = documentBlockToNode({ ...block, children: [], content: changed }, editor.pmSchema)
    const { selection } = transaction
    const cells = selectedCells(transaction, start + 2)
    transaction.replaceWith(start + 1, start + 1 + old.nodeSize, node.firstChild!)
    if (cells) selectCells(transaction, node.firstChild!, start + 2, cells)
    // Where only looks have changed, the cursor is where it was.
    else if (node.firstChild!.nodeSize === old.nodeSize)
      transaction.setSelection(Selection.fromJSON(transaction.doc, selection.toJSON()))
  })
}

/** Puts the cursor into a cell of a table, or into the last one where there aren't that many. */
export function turnToCell(editor: DocumentEditor, id: string, cell: { column: number; row: number }): void {
  editor.transact(transaction => {
    const start = blockPosition(transaction.doc, id)
    const table = start === undefined ? undefined : transaction.doc.nodeAt(start)?.firstChild
    if (start === undefined || table?.type.name !== 'table') return
    const map = TableMap.get(table)
    const [row, column] = [Math.min(cell.row, map.height - 1), Math.min(cell.column, map.width - 1)]
    const place = transaction.doc.resolve(start + 3 + map.positionAt(row, column, table))
    transaction.setSelection(Selection.near(place))
  })
}

type Cell = { left: number; top: number }

/** Their rows and columns: the cells themselves are others afterwards. */
function selectedCells({ selection }: Transaction, tableStart: number): Cell[] | undefined {
  if (!(selection instanceof CellSelection) || selection.$anchorCell.start(-1) !== tableStart)
    return undefined
  const map = TableMap.get(selection.$anchorCell.node(-1))
  return [selection.$anchorCell, selection.$headCell].map(({ pos }) => map.findCell(pos - tableStart))
}

function selectCells(
  transaction: Transaction,
  table: Node,
  tableStart: number,
  cells: readonly Cell[],
): void {
  const { height, map, width } = TableMap.get(table)
  const [anchor, head] = cells.map(({ left, top }) => {
    return tableStart + map[Math.min(top, height - 1) * width + Math.min(left, width - 1)]!
  })
  transaction.setSelection(CellSelection.create(transaction.doc, anchor!, head))
}
