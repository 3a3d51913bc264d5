import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from '../live-editor.ts'

test.each([
  ['goes on below the words above', 'if (a) {\n  b()', 1, 'if (a) {\n  b()\n  x'],
  ['begins at the edge again below an empty line', '  a', 2, '  a\n\nx'],
  ['leaves the code after empty lines', 'a', 3, 'a'],
])('Enter in code %s', (_, code, times, expected) => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, [{ type: 'codeBlock', content: code }])
  editor.setTextCursorPosition(editor.document[0]!, 'end')
  const view = editor.prosemirrorView
  for (let count = 0; count < times; count++)
    view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
  editor.insertInlineContent('x')
  expect(editor.document[0]!.content).toMatchObject([{ text: expected }])
})
