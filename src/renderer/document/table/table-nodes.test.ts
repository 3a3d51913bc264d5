import { blockToNode } from '@blocknote/core'
import { expect, test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { documentBlockToNode } from './table-nodes.ts'

test('a table that is put together row by row is the one that the kit makes', () => {
  const editor = createDocumentEditor()
  const content = {
    type: 'tableContent',
    columnWidths: [100, undefined],
    headerCols: 1,
    headerRows: 1,
    rows: [{ cells: ['a', 'b'] }, { cells: ['c', ''] }, { cells: ['e', 'f'] }],
  }
  const table = { children: [{ id: 'inside', type: 'paragraph' }], content, id: 'table', type: 'table' }
  const kit = blockToNode(table as never, editor.pmSchema)
  expect(documentBlockToNode(table, editor.pmSchema).toJSON()).toEqual(kit.toJSON())
})
