/*
 * Copies from a nested block to the middle of a later one and pastes that behind the last word.
 * `serializeForClipboard` runs the `transformCopied` of `copiedWords`, which has to drop the empty
 * outer blocks from the slice.
 */
import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'

test.each([
  ['an item inside another', '- one\n  - two\n- three\n\nend', 'two'],
  ['two levels further in', '- one\n  - two\n    - four\n- three\n\nend', 'four'],
  ['a callout', '> [!NOTE]\n> two\n\nthree\n\nend', 'two'],
])('what is copied from %s on is pasted whole', (_, markdown, first) => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, markdown) as never)
  const view = editor.prosemirrorView
  const select = (from: number, to = from) =>
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
  const startOf = (text: string) => {
    let start = 0
    view.state.doc.descendants((node, position) => {
      if (node.text === text) start = position
    })
    return start
  }
  // The selection ends three characters into "three", so "thr" is the last that is copied.
  select(startOf(first), startOf('three') + 3)
  const { dom } = view.serializeForClipboard(view.state.selection.content())
  select(startOf('end') + 3)
  editor.pasteHTML(dom.innerHTML, true)
  // With "two" as the first text, the document must end in "endtwothr", with nothing lost between.
  expect(view.state.doc.textContent).toMatch(new RegExp(`end${first}thr$`))
})
