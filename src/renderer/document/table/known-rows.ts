import { nodeToBlock } from '@blocknote/core'
import { Fragment, type Node } from 'prosemirror-model'
import type { DocumentEditor } from '../document-schema.ts'

type Block = DocumentEditor['document'][number]

/**
 * The kit remembers how it has told each block, and tells a whole table anew when a letter in it has changed. Here its other
 * rows stay the same objects, so that who compares or stores a large table looks at few of its cells.
 */
class KnownBlocks extends WeakMap<Node, Block> {
  readonly #rows = new WeakMap<Node, unknown>()

  override get(node: Node): Block | undefined {
    return super.get(node) ?? this.#readTable(node)
  }

  #readTable(node: Node): Block | undefined {
    const table = node.firstChild
    if (table?.type.name !== 'table' || table.childCount < 2) return undefined
    const withRow = (row: Node) => {
      const short = table.copy(Fragment.from(row))
      return nodeToBlock(node.copy(node.content.replaceChild(0, short)), node.type.schema) as Block
    }
    const rows = table.children.map(row => {
      const known = this.#rows.get(row) ?? (withRow(row).content as unknown as { rows: unknown[] }).rows[0]
      this.#rows.set(row, known)
      return known
    })
    const headers = table.children.map(row => row.children.map(cell => cell.type.name === 'tableHeader'))
    const block = withRow(table.firstChild!)
    const content = {
      ...(block.content as object),
      headerCols: headers[0]!.filter((_, column) => headers.every(row => row[column])).length || undefined,
      headerRows: headers.filter(row => row.every(Boolean)).length || undefined,
      rows,
    }
    const told = { ...block, content } as unknown as Block
    this.set(node, told)
    return told
  }
}

export function rememberRows(editor: DocumentEditor): void {
  editor.blockCache = new KnownBlocks() as typeof editor.blockCache
}
