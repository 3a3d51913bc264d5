/*
 * Plays a keyboard against a live editor and checks what becomes of a line's words when it turns
 * into code or joins it. `edit` mounts an editor with the given blocks, and `type` sends letters
 * through the plugins' handlers, so typing shortcuts run without a browser's input events.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'

/**
 * The formula holds no text of its own, so `textContent` leaves it out until code takes it in as
 * `$x^2$`.
 */
const words = [
  { type: 'text', text: 'See ', styles: { bold: true } },
  { type: 'link', href: 'https://a.b', content: 'this page' },
  { type: 'inlineMath', props: { expression: 'x^2' } },
]

function edit(...blocks: unknown[]): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, blocks as PartialDocumentBlock[])
  return editor
}

function type(editor: DocumentEditor, text: string): void {
  const view = editor.prosemirrorView
  for (const letter of text) {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter, from, to)
    // A handler that returns true has dealt with the letter. Inserting it as well would write it
    // twice.
    if (!view.someProp('handleTextInput', handle => handle(view, from, to, letter, insert)))
      view.dispatch(insert())
  }
}

// Three hyphens make no divider here because words stand behind them, so the item keeps its type.
test.each([
  ['```ts ', 'codeBlock', 'See this page$x^2$'],
  ['--- ', 'bulletListItem', '--- See this page'],
  ['# ', 'heading', 'See this page'],
])('“%s” typed before the words of an item leaves them in a %s', (typed, expected, text) => {
  const editor = edit({ type: 'bulletListItem', content: words })
  editor.setTextCursorPosition(editor.document[0]!, 'start')
  type(editor, typed)
  expect(editor.document[0]!.type).toBe(expected)
  expect(editor.prosemirrorState.doc.textContent).toBe(text)
})

test('a line that Delete pulls into code brings its words, and nothing else', () => {
  const editor = edit({ type: 'codeBlock', content: 'a' }, { type: 'paragraph', content: words })
  editor.setTextCursorPosition(editor.document[0]!, 'end')
  const view = editor.prosemirrorView
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Delete' })))
  // Shows that the cursor stayed where the two lines met, between `a` and `See`.
  type(editor, '!')
  expect(editor.document).toMatchObject([
    { type: 'codeBlock', content: [{ type: 'text', text: 'a!See this page$x^2$', styles: {} }] },
  ])
})
