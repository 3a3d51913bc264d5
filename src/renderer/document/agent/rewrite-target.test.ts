import { expect, test } from 'vitest'
import type { DocumentEditor } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { captureRewriteTarget, replaceText, resolveRewriteTarget } from './rewrite-target.ts'
import { selectedText } from './tracked-selection.ts'

function edit(...texts: string[]): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.replaceBlocks(editor.document, [
    { content: 'Title', type: 'heading' },
    ...texts.map(content => ({ content, type: 'paragraph' as const })),
  ])
  return editor
}

/** Selects from the first letter of one passage to the last of another. */
function select(editor: DocumentEditor, first: string, last = first): void {
  const places: { from: number; text: string }[] = []
  editor.prosemirrorState.doc.descendants((node, from) => {
    if (node.isText) places.push({ from, text: node.text! })
  })
  const placeOf = (sought: string) => {
    const { from, text } = places.find(({ text }) => text.includes(sought))!
    return from + text.indexOf(sought)
  }
  editor._tiptapEditor.commands.setTextSelection({ from: placeOf(first), to: placeOf(last) + last.length })
}

const lines = (editor: DocumentEditor) =>
  editor.document
    .slice(1)
    .map(({ content }) => (content as { text: string }[]).map(({ text }) => text).join(''))

test('new words take the place of the old ones, with their line breaks, and are selected', () => {
  const editor = edit('One old phrase here.')
  select(editor, 'old phrase')
  const target = captureRewriteTarget(editor.prosemirrorState)!
  editor.updateBlock(editor.document[1]!, { content: 'Now one old phrase here.' })
  const range = resolveRewriteTarget(editor.prosemirrorState.doc, target)!
  editor.transact(transaction => replaceText(transaction, range, 'new\nwords'))
  expect(lines(editor)).toEqual(['Now one new\nwords here.'])
  const { doc, selection } = editor.prosemirrorState
  expect(selectedText(doc, selection.from, selection.to)).toBe('new\nwords')
})

test.each([
  ['the phrase was changed', 'An older phrase.'],
  ['the phrase stands there twice', 'An old phrase, an old phrase.'],
])('nothing is replaced when %s', (_, changed) => {
  const editor = edit('An old phrase.')
  select(editor, 'old phrase')
  const target = captureRewriteTarget(editor.prosemirrorState)!
  editor.updateBlock(editor.document[1]!, { content: changed })
  expect(resolveRewriteTarget(editor.prosemirrorState.doc, target)).toBeUndefined()
})

test('a selection over two paragraphs is none to rewrite', () => {
  const editor = edit('First words', 'Second words')
  select(editor, 'words', 'Second')
  expect(captureRewriteTarget(editor.prosemirrorState)).toBeUndefined()
})
