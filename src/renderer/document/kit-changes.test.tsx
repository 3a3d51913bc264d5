import { SuggestionMenu } from '@blocknote/core/extensions'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { blockPosition } from './block-index.ts'
import { type InlineItem, inlineText } from './blocks/block-record.ts'
import type { PartialDocumentBlock } from './document-schema.ts'
import { createLiveEditor } from './live-editor.ts'
import { BodySelection } from './selection/body-selection.ts'

/** Parts of the kits that are replaced here, and would be left out without a word by a kit that has changed. */

function openEditor(...blocks: PartialDocumentBlock[]) {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  const page = document.body.appendChild(document.createElement('div'))
  editor.mount(page)
  onTestFinished(() => {
    editor.unmount()
    page.remove()
  })
  editor.replaceBlocks(editor.document, [{ type: 'heading', content: 'Title' }, ...blocks])
  return editor
}
const text = (content: string): PartialDocumentBlock => ({ type: 'paragraph', content })

test('a menu that was typed stays open while somebody else writes above it', () => {
  const editor = openEditor(text('one'), text(''))
  editor.setTextCursorPosition(editor.document[2]!, 'end')
  const menu = editor.getExtension(SuggestionMenu)!
  menu.openSuggestionMenu('/')
  editor.insertBlocks([text('a line of an agent')], editor.document[1]!, 'before')
  expect(menu.shown()).toBe(true)
})

test('a key moves the blocks that are selected as a whole, and no other', () => {
  const editor = openEditor(text('one'), text('two'), text('three'))
  editor.transact(transaction => {
    const [first, end] = [1, 3].map(place => blockPosition(transaction.doc, editor.document[place]!.id)!)
    transaction.setSelection(BodySelection.create(transaction.doc, first!, end!))
  })
  editor.moveBlocksDown()
  const words = editor.document.map(({ content }) => inlineText(content as InlineItem[]))
  expect(words).toEqual(['Title', 'three', 'one', 'two'])
})

test('rows that nobody has changed stay the same objects', () => {
  const editor = openEditor({
    type: 'table',
    content: { type: 'tableContent', rows: [{ cells: ['a'] }, { cells: ['b'] }] },
  } as PartialDocumentBlock)
  const rows = () => (editor.document[1]!.content as unknown as { rows: unknown[] }).rows
  const [first, second] = rows()
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  editor._tiptapEditor.commands.insertContent('x')
  expect(rows()[0]).not.toBe(first)
  expect(rows()[1]).toBe(second)
})

test('React reads through no text that has the keyboard', () => {
  const editor = openEditor(text('one'))
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  onTestFinished(() => {
    flushSync(() => root.unmount())
    box.remove()
  })
  editor.focus()
  expect(document.activeElement).toBe(editor.domElement)
  const read = vi.spyOn(window, 'getSelection')
  onTestFinished(() => read.mockRestore())
  flushSync(() => root.render(<p>New</p>))
  expect(read).not.toHaveBeenCalled()
})
