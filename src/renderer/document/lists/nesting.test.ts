/*
 * Checks where the cursor lands after Enter in an empty last item, by typing an x there and
 * comparing the Markdown of the whole document.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { blocksToStoredMarkdown } from '../markdown/markdown-writer.ts'

test.each([
  ['goes on with the list around it', '- [ ] a\n  - b\n  - \n', '- [ ] a\n  - b\n- [ ] x'],
  ['ends a list that is in no other', '- a\n- \n', '- a\n\nx'],
])('Enter in an empty last item %s', (_, before, after) => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, before) as PartialDocumentBlock[])
  const last = editor.document.at(-1)!
  // The empty item is the last child of the last block, or that block itself when nothing is
  // nested in it.
  editor.setTextCursorPosition(last.children.at(-1) ?? last, 'end')
  const view = editor.prosemirrorView
  // Hands the key straight to the plugins' handlers, stopping at the first that takes it.
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
  editor.insertInlineContent('x')
  expect(blocksToStoredMarkdown(editor).trim()).toBe(after)
})
