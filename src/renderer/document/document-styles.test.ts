import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from './live-editor.ts'
import { blocksToStoredMarkdown } from './markdown/markdown-writer.ts'

test('code typed between backticks leaves what stands before it', () => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const view = editor.prosemirrorView
  editor.setTextCursorPosition(editor.document[0]!, 'start')
  for (const letter of '(`a`) or x`b`') {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    if (!view.someProp('handleTextInput', handle => handle(view, from, to, letter, insert)))
      view.dispatch(insert())
  }
  expect(blocksToStoredMarkdown(editor).trim()).toBe('(`a`) or x`b`')
})
