/*
 * Checks the rules that keep a document's first block its title, first on plain block lists and
 * then through a live editor. The helpers build minimal blocks, and the outline turns a result
 * into short strings, so each case compares levels and texts instead of whole records. Text
 * appended to a document is covered separately, because there the question is which title wins and
 * whether the leading heading is dropped.
 */
import { describe, expect, test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { repairDocumentTitle } from '../repair-title.ts'
import {
  documentTitleOf,
  ensureDocumentTitleHeading,
  resolveAppendTitle,
  setDocumentTitle,
  type TitledBlock,
} from './document-title.ts'

const heading = (content: string, level = 1): TitledBlock => ({ type: 'heading', props: { level }, content })
const paragraph = (content: string): TitledBlock => ({ type: 'paragraph', content })

/** "1 Plan" for a heading, the text alone for a paragraph. */
const outline = (blocks: readonly TitledBlock[]) =>
  blocks.map(block => [block.props?.level, documentTitleOf([{ ...block, type: 'heading' }])].join(' ').trim())

test.each([
  ['a lower heading', [heading('Plan', 2)], ['1 Plan']],
  ['hashes without text', [paragraph('#'), paragraph('#'), paragraph('Body')], ['1', 'Body']],
  ['an empty heading and hashes', [heading(''), paragraph('#'), paragraph('Body')], ['1', 'Body']],
  ['a title and a hash', [heading('Title'), paragraph('#')], ['1 Title', '#']],
  ['a hash after a blank', [paragraph(' #')], ['1', '#']],
  ['nothing', [], ['1']],
])('the title heading of %s', (_, blocks, expected) => {
  // A blank before the hash makes the text differ from "#", so that paragraph is kept below a new
  // empty title. The outline trims it, which is why it reads "#" here.
  expect(outline(ensureDocumentTitleHeading(blocks))).toEqual(expected)
})

test('setting a title keeps a lower heading as text and the title block’s own props', () => {
  expect(outline(setDocumentTitle([heading('Plan', 2), paragraph('x')], 'Roadmap'))).toEqual([
    '1 Roadmap',
    '2 Plan',
    'x',
  ])
  // The id and the colour must survive, since only the content of an existing title is replaced.
  const old = { ...heading('Old'), id: 'a', props: { level: 1, textColor: 'red' } }
  expect(setDocumentTitle([old], 'New')).toEqual([{ ...old, content: 'New' }])
})

describe('appended text', () => {
  const appendedBlocks = [heading('Roadmap'), paragraph('x')]

  test.each([
    ['no title is wanted', { appendedBlocks, titleAdoptable: false }, { dropsLeadingHeading: false }],
    [
      'its heading',
      { appendedBlocks, titleAdoptable: true },
      { dropsLeadingHeading: true, title: 'Roadmap' },
    ],
    [
      'another',
      { appendedBlocks, requestedTitle: 'Plan', titleAdoptable: true },
      { dropsLeadingHeading: false, title: 'Plan' },
    ],
    [
      'an empty one',
      { appendedBlocks, requestedTitle: '', titleAdoptable: true },
      { dropsLeadingHeading: false, title: '' },
    ],
    [
      'a placeholder',
      { appendedBlocks: [heading('Untitled')], titleAdoptable: true },
      { dropsLeadingHeading: false },
    ],
  ])('%s', (_, request, expected) => {
    // An empty requested title is still a request: only a missing one falls back to the heading,
    // so "" wins over "Roadmap" and the heading stays.
    expect(resolveAppendTitle(request)).toEqual(expected)
  })
})

test.each([
  ['inserts a missing title', [paragraph('a')], ['1', 'a']],
  ['raises the heading', [heading('a', 2), paragraph('b')], ['1 a', 'b']],
  ['drops left-over hashes', [heading(''), paragraph('#'), paragraph('b')], ['1', 'b']],
])('a repair %s and keeps the other blocks', (_, blocks, expected) => {
  const editor = createDocumentEditor({ initialContent: blocks as never })
  // Taken before the repair, so that the last block can be shown to keep its identity and not just
  // its text.
  const last = editor.document.at(-1)!.id
  repairDocumentTitle(editor)
  expect(outline(editor.document as TitledBlock[])).toEqual(expected)
  expect(editor.document.at(-1)!.id).toBe(last)
})
