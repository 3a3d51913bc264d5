import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLiveEditor } from './live-editor.ts'

vi.mock('../controls/is-mac.ts', () => ({ isMac: true }))

test.each([
  [{ key: 'h', ctrlKey: true }, 'at the edge of a line', 1, 1, 0, 'OneTwo'],
  [{ key: 'd', ctrlKey: true }, 'at the edge of a line', 0, 0, 3, 'OneTwo'],
  [{ key: 'Backspace', ctrlKey: true }, 'at the edge of a line', 1, 1, 0, 'OneTwo'],
  [{ key: 'Delete', ctrlKey: true }, 'at the edge of a line', 0, 0, 3, 'OneTwo'],
  [{ key: 'Backspace', altKey: true }, 'over two lines', 0, 1, 1, 'Owo'],
  [{ key: 'Delete', metaKey: true }, 'over two lines', 0, 1, 1, 'Owo'],
])('%o deletes %s', (init, _, first, last, offset, text) => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, [{ content: 'One' }, { content: 'Two' }])
  editor.transact(transaction => {
    const starts: number[] = []
    transaction.doc.descendants((node, position) => {
      if (node.isTextblock) starts.push(position + 1)
    })
    const ends = [starts[first]! + offset, starts[last]! + offset] as const
    transaction.setSelection(TextSelection.create(transaction.doc, ...ends))
  })
  const view = editor.prosemirrorView
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', init)))
  const { doc } = view.state
  expect(doc.textBetween(0, doc.content.size, '\n')).toBe(text)
})

test('words that Delete joins to bold ones of an item stay as they are', () => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const bold = [{ type: 'text', text: 'One', styles: { bold: true } }]
  editor.replaceBlocks(editor.document, [
    { type: 'bulletListItem', content: bold, children: [{ content: 'Two' }] },
  ] as never)
  editor.setTextCursorPosition(editor.document[0]!, 'end')
  const view = editor.prosemirrorView
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Delete' })))
  expect(editor.document[0]!.content).toEqual([...bold, { type: 'text', text: 'Two', styles: {} }])
})
