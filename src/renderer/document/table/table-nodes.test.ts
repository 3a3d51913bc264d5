/*
 * Compares the node built by documentBlockToNode with the one the kit builds from the same block,
 * as JSON, for tables with header cells, merged cells, missing widths and links.
 */
import { blockToNode } from '@blocknote/core'
import { expect, test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { documentBlockToNode } from './table-nodes.ts'

/**
 * A cell in its long form, with a link and a colour, to show that content and props come through
 * along with the spans.
 */
const wide = (colspan: number, rowspan: number) => ({
  type: 'tableCell',
  content: [{ type: 'link', href: 'https://a.b/', content: 'c' }],
  props: { backgroundColor: 'red', colspan, rowspan },
})

test.each([
  [
    'with a header',
    { headerCols: 1, headerRows: 1 },
    [
      ['a', 'b'],
      ['c', ''],
      ['e', 'f'],
    ],
  ],
  [
    'with cells that reach over others',
    {},
    [
      ['a', wide(1, 2), 'c'],
      ['d', 'e'],
      [wide(2, 1), 'f'],
    ],
  ],
])('a table %s is put together as the kit does it', (_, header, rows) => {
  const editor = createDocumentEditor()
  const content = {
    type: 'tableContent',
    columnWidths: [100, undefined, 50],
    ...header,
    rows: rows.map(cells => ({ cells })),
  }
  const table = { content, id: 'table', type: 'table' }
  // The table lies two levels deep, so the way through nested children is compared too.
  const item = {
    children: [{ children: [table], id: 'inside', type: 'paragraph' }],
    id: 'item',
    type: 'bulletListItem',
  }
  const kit = blockToNode(item as never, editor.pmSchema)
  expect(documentBlockToNode(item, editor.pmSchema).toJSON()).toEqual(kit.toJSON())
})
