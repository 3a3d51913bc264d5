/*
 * Runs deletion and key handling around tables against a mounted editor, with Markdown as the form
 * of both input and expected result. Braces in the input become the two ends of a text selection,
 * a key goes to the plugins' handlers, and the document is written back to Markdown for
 * comparison. Each document starts with a title, so that a cursor thrown back into the first block
 * can be told from one that stayed.
 */
import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test } from 'vitest'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { blocksToStoredMarkdown } from '../markdown/markdown-writer.ts'

/** Opens a text in which braces stand around what is selected. */
function open(text: string): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, text) as PartialDocumentBlock[])
  editor.transact(transaction => {
    const ends: number[] = []
    transaction.doc.descendants((node, position) => {
      // A text node's position is that of its first character, so adding the index gives the place
      // right before the brace.
      for (const { index } of node.text?.matchAll(/[{}]/g) ?? []) ends.push(position + index)
    })
    // From the last brace to the first, so that the positions still to be used stay valid.
    for (const end of ends.toReversed()) transaction.delete(end, end + 1)
    // Deleting the first brace moved the second place back by one: braces at 10 and 15 select 10
    // to 14, and "{}" at 10 and 11 leaves a plain cursor at 10.
    transaction.setSelection(TextSelection.create(transaction.doc, ends[0]!, ends[1]! - 1))
  })
  return editor
}

/**
 * Offers the key to the plugins in their order until one handles it. No browser stands behind it,
 * so a key that nobody handles changes nothing.
 */
function press(editor: DocumentEditor, key: string): void {
  const view = editor.prosemirrorView
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key })))
}

/**
 * Writes the rows with the line that Markdown wants below the header, made from the first row: "|
 * a | b |" gives "| --- | --- |".
 */
const table = (...rows: string[]) =>
  [rows[0], rows[0]!.replace(/[^|]+/g, ' --- '), ...rows.slice(1)].join('\n')

test.each<[string, string[], string[]]>([
  [
    'from the line above',
    ['One {two', table('| a | b |', '| c} | d |'), 'End'],
    ['One', table('| <!-- --> |  |', '|  | d |'), 'End'],
  ],
  [
    'to the line below',
    [table('| a | b |', '| c{c | d |', '| e | f |'), 'Between', 'T}he end'],
    [table('| a | b |', '| c |  |', '|  |  |'), 'he end'],
  ],
  [
    'from one table to another',
    [table('| a | b{ |'), 'Between', table('| c} | d |')],
    [table('| a | b |'), table('|  | d |')],
  ],
  ['of the whole table and more', ['One {two', table('| a | b |'), 'T}he end'], ['One he end']],
  ['from its first cell on', ['One', table('| {a | b |'), 'T}he end'], ['One\nhe end']],
  [
    'from one cell to another',
    [table('| a | b |', '| c{c | d |', '| e | f}f |')],
    [table('| a | b |', '| c |  |', '|  | f |')],
  ],
  ['of two tables', [table('| {a |'), table('| b} |'), 'End'], ['\nEnd']],
  ['in a list', ['- One {two\n  - three', table('| a} | b |')], ['- One', table('|  | b |')]],
])('what is deleted over the edge of a table, %s, leaves the rest where it is', (_, before, after) => {
  const editor = open(['# Plan', ...before].join('\n\n'))
  press(editor, 'Delete')
  // The first block is the title, where the cursor must not end up, even when all blocks that were
  // selected are gone.
  expect(editor.getTextCursorPosition().block.id).not.toBe(editor.document[0]!.id)
  expect(blocksToStoredMarkdown(editor).trim()).toBe(['# Plan', ...after].join('\n\n'))
})

test('Tab and Enter lead through a table, and stay in its last cell', () => {
  const editor = open(`# Plan\n\n${table('| a | {}b |', '| c | d |')}\n\nEnd`)
  // The first Enter goes down from b to d. The other keys find no further cell, and the "e" takes
  // the place of the "d", which shows that the cell's text was selected.
  for (const key of ['Enter', 'Enter', 'Tab', 'Tab']) press(editor, key)
  editor.insertInlineContent('e')
  press(editor, 'Tab')
  expect(blocksToStoredMarkdown(editor).trim()).toBe(`# Plan\n\n${table('| a | b |', '| c | e |')}\n\nEnd`)
})
