/*
 * Types "xy" into a loaded document, over a selection or at a cursor, and compares the Markdown
 * that would be stored. Letters are offered to the plugins first, as the view does with real
 * input.
 */
import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from './live-editor.ts'
import { markdownToBlocks } from './markdown/markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown/markdown-writer.ts'

test.each([
  ['over a word behind a number that is no list makes none', '1\\. one', 3, 6, '1\\. xy'],
  ['behind a footnote’s number is plain text', 'one[^1]', 6, 6, 'one<sup>&#91;1&#93;</sup>xy'],
  ['before one, too', 'one[^1]', 3, 3, 'onexy<sup>&#91;1&#93;</sup>'],
  ['over the whole title looks as it did', '# *one*', 0, 3, '# *xy*'],
])('what is typed %s', (_, markdown, from, to, expected) => {
  const editor = createLiveEditor({ hasTitle: markdown.startsWith('# '), place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, markdown) as never)
  const view = editor.prosemirrorView
  editor.setTextCursorPosition(editor.document[0]!, 'start')
  // The offsets in the table count from here, the start of the first block's text. In "1. one", 3
  // to 6 is "one".
  const { head } = view.state.selection
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, head + from, head + to)))
  for (const letter of 'xy') {
    // Read anew for each letter: "x" replaces 3 to 6, and "y" then goes in at 4.
    const { selection } = view.state
    const insert = () => view.state.tr.insertText(letter)
    const isTaken = view.someProp('handleTextInput', handle =>
      handle(view, selection.from, selection.to, letter, insert),
    )
    // Stands in for the plain insertion that follows when no plugin takes the letter.
    if (!isTaken) view.dispatch(insert())
  }
  expect(blocksToStoredMarkdown(editor).trim()).toBe(expected)
})
