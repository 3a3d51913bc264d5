import { blockToNode } from '@blocknote/core'
import { Fragment, type Node, type Schema } from 'prosemirror-model'
import { isSpanningTable, type TableGrid } from './table-content.ts'

interface AnyBlock {
  children?: unknown
  content?: unknown
  type?: string
}

/**
 * A block as the editor's document holds it. For each cell the kit goes through the whole table, which takes minutes for
 * a large one; row by row it takes none, and where no cell reaches over others the result is the same.
 */
export function documentBlockToNode(block: AnyBlock, schema: Schema): Node {
  const content = block.content as TableGrid | undefined
  const isLarge = block.type === 'table' && content?.rows !== undefined && content.rows.length > 1
  if (!isLarge || isSpanningTable(content)) return blockToNode(block as never, schema)
  const { headerRows = 0, rows } = content
  const parts = rows.map((row, index) => {
    const part = { ...content, headerRows: index < headerRows ? 1 : undefined, rows: [row] }
    return blockToNode({ ...block, ...(index > 0 && { children: [] }), content: part } as never, schema)
  })
  const [first] = parts
  const table = first!.firstChild!.copy(Fragment.from(parts.map(part => part.firstChild!.firstChild!)))
  return first!.copy(first!.content.replaceChild(0, table))
}
