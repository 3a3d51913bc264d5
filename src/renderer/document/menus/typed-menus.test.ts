/*
 * Checks where a typed slash or colon opens its menu, with documents made in a real editor. The
 * editor is shared, and each case replaces its whole document first.
 */
import { TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { opensEmojiMenu, opensSlashMenu } from './typed-menus.ts'

const editor = createDocumentEditor()

/**
 * Puts the text into the title or into a paragraph below it, and answers the place at its end.
 */
function placeAfter(text: string, isTitle = false) {
  const title = { type: 'heading' as const, content: isTitle ? text : 'Title', props: { level: 1 as const } }
  editor.replaceBlocks(editor.document, isTitle ? [title] : [title, { type: 'paragraph', content: text }])
  editor.setTextCursorPosition(editor.document[isTitle ? 0 : 1]!, 'end')
  const { doc, selection } = editor.prosemirrorState
  return { doc, selection: TextSelection.create(doc, selection.from) }
}

// "这是" lets a slash through but no colon, and "𝒳" is one character made of two UTF-16 units.
test.each([
  ['', true, true],
  ['a ', true, true],
  ['line\n', true, true],
  ['50 km', false, false],
  ['Lunch 12', false, false],
  ['5 €', false, false],
  ['https:', false, false],
  ['café', false, false],
  ['한국', false, false],
  ['𝒳', false, false],
  ['这是', true, false],
  ['メニュー', true, false],
  ['好。', true, false],
  ['ภาษา', true, false],
])('after “%s” a slash opens its menu: %s, a colon: %s', (text, slash, colon) => {
  const place = placeAfter(text)
  expect([opensSlashMenu(place), opensEmojiMenu(place)]).toEqual([slash, colon])
})

// In the body, the blank at the end would let both menus open.
test('in the title both are characters', () => {
  const place = placeAfter('Plan ', true)
  expect([opensSlashMenu(place), opensEmojiMenu(place)]).toEqual([false, false])
})
