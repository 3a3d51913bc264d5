/*
 * After a change that gave a table more rows, appends a transaction that copies cell alignments
 * into its empty rows. The changed range leads to the blocks, each is compared with the block of
 * the same id before the change, and only a grown table is gone through.
 */
import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { TableMap } from 'prosemirror-tables'
import { Mapping } from 'prosemirror-transform'
import { blockPosition } from '../block-index.ts'
import { blocksIn, changedRange, isTextChange } from '../changed-blocks.ts'

const tableIn = (block: Node | null | undefined) =>
  block?.firstChild?.type.name === 'table' ? block.firstChild : undefined

/** Markdown aligns whole columns: a row that a table gets is aligned as the one above it. */
export function alignedRows(): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { doc, tr }) {
      const changes = transactions.filter(({ docChanged }) => docChanged)
      if (changes.length === 0 || (changes.length === 1 && isTextChange(changes[0]!, before.doc))) return null
      const { from, to } = changedRange({
        doc,
        mapping: new Mapping(changes.flatMap(one => one.mapping.maps)),
      })
      for (const { node, position } of blocksIn(doc, from, to)) {
        const table = tableIn(node)
        const start = table && blockPosition(before.doc, node.attrs.id)
        const old = start === undefined ? undefined : tableIn(before.doc.nodeAt(start))
        // A table that is new has no old one to compare with and keeps its alignments, as does one
        // with no more rows than before.
        if (!table || !old || old.childCount >= table.childCount) continue
        const { height, map, width } = TableMap.get(table)
        for (let row = 0; row < height; row++) {
          if (table.child(row).textContent) continue
          // Above the first row there is none.
          const model = row === 0 ? 1 : row - 1
          for (let column = 0; column < width; column++) {
            const cell = map[row * width + column]!
            // Read from tr.doc, so the second of two new rows sees what the first was just given.
            // Setting attributes moves nothing, which keeps the map valid; the 2 steps into the
            // block and then into the table.
            const { textAlignment } = tr.doc.nodeAt(position + 2 + map[model * width + column]!)!.attrs
            if (tr.doc.nodeAt(position + 2 + cell)!.attrs.textAlignment !== textAlignment)
              tr.setNodeAttribute(position + 2 + cell, 'textAlignment', textAlignment)
          }
        }
      }
      return tr.docChanged ? tr : null
    },
  })
}
