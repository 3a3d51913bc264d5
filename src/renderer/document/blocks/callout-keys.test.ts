/*
 * Runs the callout's key handling, its recovery when emptied, and the late writing of page titles
 * against a live editor mounted in a detached element. Each test builds a document below a title
 * heading, acts on it, and compares the result, for the callout tests as nested lists of text made
 * by shape.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { type BlockRecord, inlineText, toInlineItems } from './block-record.ts'
import { rememberPageTitle } from './found-titles.ts'

/**
 * The heading takes index 0, so the first block given to edit stands at document[1]. The editor is
 * unmounted when the calling test ends, so this must be called inside a test.
 */
function edit(...blocks: unknown[]): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, [{ type: 'heading' }, ...blocks] as PartialDocumentBlock[])
  return editor
}

const callout = (...lines: (string | object)[]) => ({
  type: 'callout',
  children: lines.map(line => (typeof line === 'string' ? { type: 'paragraph', content: line } : line)),
})

/**
 * Asks the handleKeyDown props in turn until one takes the key. No DOM event is sent, so a key
 * that nobody takes changes nothing.
 */
function press(editor: DocumentEditor, key: string): void {
  const view = editor.prosemirrorView
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key })))
}

/**
 * Paragraphs show their text alone, other blocks get their type in front, and children follow as a
 * list of their own: a callout with the lines a and b becomes 'callout:', ['a', 'b'].
 */
const shape = (blocks: readonly unknown[]): unknown[] =>
  (blocks as BlockRecord[]).flatMap(({ children, content, type }) => {
    const text = `${type === 'paragraph' ? '' : `${type}:`}${inlineText(toInlineItems(content))}`
    return children.length > 0 ? [text, shape(children)] : [text]
  })

// The columns are the name, the key, the callout's lines, the index of the line whose start gets
// the cursor, and the blocks expected after the title.
test.each<[string, string, (string | object)[], number, unknown[]]>([
  ['Enter in its only empty line makes a second', 'Enter', [''], 0, ['callout:', ['', '']]],
  ['Backspace in its only line takes it away', 'Backspace', [''], 0, ['after']],
  ['Backspace in an empty first line', 'Backspace', ['', 'b'], 0, ['callout:', ['b'], 'after']],
  ['Backspace joins a line to the one above', 'Backspace', ['a', 'b'], 1, ['callout:', ['ab'], 'after']],
  ['Backspace keeps the first line in', 'Backspace', ['a', 'b'], 0, ['callout:', ['a', 'b'], 'after']],
  [
    'Backspace makes a heading a paragraph',
    'Backspace',
    [{ type: 'heading', content: 'a' }],
    0,
    ['callout:', ['a'], 'after'],
  ],
])('in a callout, %s', (_, key, lines, place, expected) => {
  const editor = edit(callout(...lines), { type: 'paragraph', content: 'after' })
  editor.setTextCursorPosition(editor.document[1]!.children[place]!, 'start')
  press(editor, key)
  const [, ...body] = shape(editor.document)
  // Only as many entries as expected are compared, so blocks further down may differ. The first
  // case says nothing of 'after', for one.
  expect(body.slice(0, expected.length)).toEqual(expected)
})

test('a callout that loses all that was in it gets a line to write in', () => {
  const editor = edit(callout('a'), { type: 'paragraph', content: 'after' })
  editor.removeBlocks(editor.document[1]!.children)
  expect(shape(editor.document).slice(1)).toEqual(['callout:', [''], 'after'])
  // The cursor must land in the new line, not in the block after the callout.
  expect(editor.getTextCursorPosition().parentBlock?.type).toBe('callout')
})

test('titles of pages are written with the next edit, but for those that somebody wrote', () => {
  const link = (url: string, title: string) => ({ type: 'linkPreview', props: { title, url } })
  const editor = edit(link('https://a.b/', 'a.b'), link('https://c.d/', 'Mine'), { type: 'paragraph' })
  const titles = () => editor.document.slice(1, 3).map(({ props }) => (props as { title: string }).title)
  for (const url of ['https://a.b/', 'https://c.d/']) rememberPageTitle(editor, url, 'Theirs')
  // Remembering a title alone leaves the document as it was; the text typed into the third block
  // below brings the change.
  expect(titles()).toEqual(['a.b', 'Mine'])
  editor.setTextCursorPosition(editor.document[3]!, 'start')
  editor.insertInlineContent('x')
  expect(titles()).toEqual(['Theirs', 'Mine'])
})
