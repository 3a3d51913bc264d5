/*
 * Checks the search against a real editor: each case becomes one paragraph, and the text between
 * the answered positions is read back. So a position that is off by one behind a link or a formula
 * shows up as wrong letters.
 */
import { expect, test } from 'vitest'
import { createDocumentEditor, type PartialDocumentBlock } from '../document-schema.ts'
import { findPlaces } from './found-places.ts'

const words = (text: string, styles = {}) => ({ type: 'text' as const, text, styles })

// In "aaaa a" the search for "aa" goes on behind each hit: it finds 0 and 2, but not 1.
test.each([
  [
    'a word that is partly bold',
    [words('Rock and '), words('Qu', { bold: true }), words('artz.')],
    'quartz',
    ['Quartz'],
  ],
  [
    'what stands behind a link',
    [{ type: 'link', href: 'https://a.example', content: 'one' }, words(' two')],
    'TWO',
    ['two'],
  ],
  [
    'a word behind a formula',
    [{ type: 'inlineMath', props: { expression: 'a+b' } }, words(' is c')],
    'c',
    ['c'],
  ],
  ['every place, without overlaps', [words('aaaa a')], 'aa', ['aa', 'aa']],
  ['nothing for nothing', [words('one')], '', []],
])('finds %s', (_, content, query, expected) => {
  const editor = createDocumentEditor()
  editor.replaceBlocks(editor.document, [{ type: 'paragraph', content } as PartialDocumentBlock])
  const { doc } = editor.prosemirrorState
  expect(findPlaces(doc, query).map(({ from, to }) => doc.textBetween(from, to))).toEqual(expected)
})
