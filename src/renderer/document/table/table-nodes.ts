/*
 * Builds the editor's node for a block and its children, with tables filled in by its own code.
 * The kit makes the outer node of each block from a copy without children, and for a table with a
 * single empty cell in place of its rows. The real rows and the nested blocks are then put into
 * copies of that node, so that the kit never sees the large grid.
 */
import { blockToNode, inlineContentToNodes } from '@blocknote/core'
import { Fragment, type Node, type Schema } from 'prosemirror-model'
import { isRecordCell, type TableGrid } from './table-content.ts'

interface AnyBlock {
  children?: unknown
  content?: unknown
  type?: string
}

const ONE_CELL = { type: 'tableContent', rows: [{ cells: [''] }] }

/** A block as the editor's document holds it. The kit goes through the whole table for each of its cells. */
export function documentBlockToNode(block: AnyBlock, schema: Schema): Node {
  const children = (block.children ?? []) as AnyBlock[]
  const grid = block.type === 'table' ? (block.content as TableGrid | undefined) : undefined
  const alone = { ...block, ...(grid && { content: ONE_CELL }), children: [] }
  const node = blockToNode(alone as never, schema)
  // The copy keeps the attributes that the kit gave the table and exchanges the placeholder row
  // for the real ones.
  const own = grid ? node.firstChild!.copy(Fragment.from(tableRows(grid, schema))) : node.firstChild!
  const inner = children.map(child => documentBlockToNode(child, schema))
  // Without children there is no group at all, not an empty one.
  const parts = inner.length > 0 ? [own, schema.nodes.blockGroup!.createChecked({}, inner)] : [own]
  return node.copy(Fragment.from(parts))
}

function tableRows({ columnWidths = [], headerCols, headerRows, rows }: TableGrid, schema: Schema): Node[] {
  const { tableCell, tableHeader, tableParagraph, tableRow } = schema.nodes
  /** By column, the first row that no cell of the rows above reaches. */
  const free: number[] = []
  return rows.map(({ cells }, row) => {
    let column = 0
    const nodes = cells.map((cell, index) => {
      const { content, props } = isRecordCell(cell) ? cell : { content: cell ?? [], props: {} }
      const { colspan = 1, rowspan = 1 } = props as { colspan?: number; rowspan?: number }
      // Skips columns that a cell from above still covers. If row 0 holds a, a cell two rows high,
      // and c, then free is [1, 2, 1]: in row 1 the first cell goes to column 0 and the second to
      // column 2.
      while ((free[column] ?? 0) > row) column++
      const widths = Array.from({ length: colspan }, (_, place) => columnWidths[column + place])
      for (const end = column + colspan; column < end; column++) free[column] = row + rowspan
      // Header columns are counted by the cell's place in its row's list, header rows by the row.
      const isHeader = row < (headerRows ?? 0) || index < (headerCols ?? 0)
      const text = inlineContentToNodes(
        (typeof content === 'string' ? [content] : content) as never,
        schema,
        'tableParagraph',
      )
      // A cell over one column has null where no width is set, while a wider one keeps its list
      // even with gaps in it.
      const colwidth = colspan > 1 || widths[0] ? widths : null
      const type = isHeader ? tableHeader! : tableCell!
      return type.createChecked({ ...props, colwidth }, tableParagraph!.createChecked(null, text))
    })
    return tableRow!.createChecked({}, nodes)
  })
}
