/*
 * Checks the repairs made to stored blocks: language names, the alignment of lists and the shape
 * of a whole document. Most of them are given plain objects, as they might be read from storage,
 * and the results are compared by type and props, or by identity where nothing should change.
 */
import { expect, test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { type BlockRecord, createBlockMaker, textItem } from './block-record.ts'
import { canonicalCodeLanguage, normalizeCodeBlockLanguages } from './code-languages.ts'
import {
  createTitledDocumentBlocks,
  forceListItemsLeftAligned,
  normalizeDocumentShapeBlocks,
} from './document-defaults.ts'

const make = createBlockMaker(createDocumentEditor())

// Names are trimmed and compared without regard to case. An unknown one comes back trimmed but
// otherwise as written.
test.each([
  [' MMD ', 'mermaid'],
  ['Plain Text', 'text'],
  ['KaTeX', 'latex'],
  ['PY', 'python'],
  [' foo ', 'foo'],
])('the language %j is %s', (name, id) => {
  expect(canonicalCodeLanguage(name)).toBe(id)
})

test('only formulas are drawn as such, and blocks that are right stay the same objects', () => {
  const code = (language: string) => ({ type: 'codeBlock', props: { displayMath: true, language } })
  const right = [{ type: 'paragraph', children: [code('latex')] }]
  // `toBe` asks for the same array, not an equal one, so a caller can tell by identity that
  // nothing changed.
  expect(normalizeCodeBlockLanguages(right)).toBe(right)
  // One call mends both props: `py` becomes `python`, and what isn't LaTeX can't stay display
  // math.
  expect(normalizeCodeBlockLanguages([code('py')])).toEqual([
    { type: 'codeBlock', props: { displayMath: false, language: 'python' } },
  ])
})

// The centred paragraph keeps its alignment while the item inside it gains one, even without props
// of its own. The start number 2 survives.
test('list items are left-aligned at every depth, other blocks as they were', () => {
  const blocks = [
    { type: 'paragraph', props: { textAlignment: 'center' }, children: [{ type: 'bulletListItem' }] },
    { type: 'numberedListItem', props: { start: 2, textAlignment: 'right' } },
  ]
  expect(forceListItemsLeftAligned(blocks)).toEqual([
    { ...blocks[0], children: [{ type: 'bulletListItem', props: { textAlignment: 'left' } }] },
    { type: 'numberedListItem', props: { start: 2, textAlignment: 'left' } },
  ])
})

test('a document on a canvas is made whole: title, pictures of galleries, callouts with text', () => {
  const image = (url: string) => ({ block: { type: 'image', props: { url } }, width: 1 })
  // A gallery keeps its columns as JSON text in a single prop.
  const gallery = (...columns: unknown[]) => ({
    type: 'gallery',
    props: { document: JSON.stringify({ version: 1, columns }) },
  })
  const columnList = { type: 'columnList', children: [{ type: 'column', children: [{ type: 'image' }] }] }
  const stored = [
    { type: 'heading', props: { level: 2 }, content: 'Plan' },
    gallery(image('a.png'), image('b.png')),
    gallery({ ...image('c.png'), width: 0 }),
    columnList,
    { type: 'callout', content: 'Take care' },
    { type: 'poll', content: 'Vote', children: [{ type: 'quote', content: 'yes' }] },
  ]
  const blocks = normalizeDocumentShapeBlocks(stored, make) as unknown as BlockRecord[]
  // Four pictures go in and three come out, as blocks of their own. The poll becomes a paragraph,
  // and its quote moves up to follow it.
  expect(blocks.map(block => block.type)).toEqual([
    'heading',
    'image',
    'image',
    'image',
    'callout',
    'paragraph',
    'quote',
  ])
  expect(blocks[0]!.props.level).toBe(1)
  // The callout's own words move into a paragraph inside it.
  expect(blocks[4]!.children).toMatchObject([{ type: 'paragraph', content: [textItem('Take care')] }])
  // An empty document gets the same blocks as a new one titled `Untitled`.
  expect(normalizeDocumentShapeBlocks([], make)).toEqual(createTitledDocumentBlocks('Untitled'))
})
