/*
 * Checks which sides of the frame are drawn on which cells, read from the page of a mounted
 * editor, for a cursor in one cell and for a selection of several.
 */
import { TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { expect, onTestFinished, test } from 'vitest'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'

test('one frame is around the cells that are selected, else around the one with the cursor', () => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const text = '| a | b | c |\n| - | - | - |\n| d | e | f |\n| g | h | i |'
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, text) as PartialDocumentBlock[])
  // The position before each cell, by its text, which is different in all nine.
  const cells = new Map<string, number>()
  editor.prosemirrorState.doc.descendants((node, position) => {
    if (/^table(Cell|Header)$/.test(node.type.name)) cells.set(node.textContent, position)
  })
  const frame = () =>
    [...editor.domElement!.querySelectorAll<HTMLElement>('[data-sides]')]
      .map(({ dataset, textContent }) => `${textContent}: ${dataset.sides}`)
      .join(', ')

  // Two steps in, past the openings of the cell and its paragraph, is the place before the "e".
  editor.transact(tr => tr.setSelection(TextSelection.create(tr.doc, cells.get('e')! + 2)))
  expect(frame()).toBe('e: top bottom left right')
  // Selected backwards, from the lower right to the upper left. The cells e and f lie in the
  // middle row and so have one outer side each.
  editor.transact(tr => tr.setSelection(CellSelection.create(tr.doc, cells.get('i')!, cells.get('b')!)))
  expect(frame()).toBe('b: top left, c: top right, e: left, f: right, h: bottom left, i: bottom right')
})
