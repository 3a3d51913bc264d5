/*
 * Loads a Markdown table with three differently aligned columns into a live editor, adds a row the
 * way the table handles do, and reads the alignments back from the document.
 */
import { TableHandlesExtension } from '@blocknote/core/extensions'
import { expect, onTestFinished, test } from 'vitest'
import type { TableContentRecord } from '../blocks/block-record.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'

test('a row that a table gets is aligned as the others, and goes with one undo', () => {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const text = '# T\n\n| a | b | c |\n| --- | :-: | --: |\n| 1 | 2 | 3 |\n'
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, text) as never)
  const [, table] = editor.document
  const alignments = () => {
    const { rows } = editor.document[1]!.content as unknown as TableContentRecord
    return rows.map(({ cells }) => cells.map(({ props }) => props.textAlignment).join(' '))
  }
  const rows = editor.getExtension(TableHandlesExtension)!.addRowsOrColumns(table as never, 'rows', 1)
  editor.updateBlock(table!, { content: { ...(table!.content as object), rows } } as never)
  // Header, body row and the new row make three, and the new cells have taken left, center and
  // right from the row above.
  expect(alignments()).toEqual(Array(3).fill('left center right'))
  editor.undo()
  // One undo brings back two rows, so the alignment that was set afterwards is no undo step of its
  // own.
  expect(alignments()).toHaveLength(2)
})
