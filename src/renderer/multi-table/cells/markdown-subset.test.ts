/*
 * Holds the two Markdown parsers to their exact blocks and parts, and to finishing quickly on huge
 * texts that nearly match. The block cases go through parseMarkdownSubset and joinParagraphs, the
 * rest through parseInlineMarkdown.
 */
import { expect, test } from 'vitest'
import { joinParagraphs, parseInlineMarkdown, parseMarkdownSubset } from './markdown-subset.ts'

test.each([
  [
    '- one\n* two\nplain',
    [
      { type: 'unordered-list', items: ['one', 'two'] },
      { type: 'paragraph', text: 'plain' },
    ],
  ],
  ['3) three\r\n  7. seven', [{ type: 'ordered-list', items: ['three', 'seven'] }]],
  [
    '- one\n\n- two',
    [
      { type: 'unordered-list', items: ['one'] },
      { type: 'unordered-list', items: ['two'] },
    ],
  ],
  ['-one', [{ type: 'paragraph', text: '-one' }]],
  ['# Title', [{ type: 'paragraph', text: '# Title' }]],
  [' \n', []],
])('%j is drawn as blocks', (text, blocks) => {
  expect(parseMarkdownSubset(text)).toEqual(blocks)
})

test('lines that are drawn as one stay lines', () => {
  // The blank line is dropped and the paragraphs are joined with a line break. A label may not
  // contain one, so the two halves don't become a link.
  const blocks = joinParagraphs(parseMarkdownSubset('one [a\n\nb](c.md)\n- item\nthree'))
  expect(blocks).toEqual([
    { type: 'paragraph', text: 'one [a\nb](c.md)' },
    { type: 'unordered-list', items: ['item'] },
    { type: 'paragraph', text: 'three' },
  ])
  expect(parseInlineMarkdown('one [a\nb](c.md)')).toEqual([{ type: 'text', text: 'one [a\nb](c.md)' }])
})

test.each(['[', '![a](https://b', '[a]('])('a text full of %j is read without a pause', mark => {
  // Each text has about 500,000 characters whatever the length of its piece; repeat drops the
  // fraction of the count.
  const text = mark.repeat(500_000 / mark.length)
  expect(parseInlineMarkdown(text)).toEqual([{ type: 'text', text }])
})

test('a line is cut into pictures, links, bold words and what lies between', () => {
  expect(parseInlineMarkdown('See **a __b__** and [notes](notes.md) ![](https://e.com/a.png)!')).toEqual([
    { type: 'text', text: 'See ' },
    { type: 'bold', text: 'a __b__' },
    { type: 'text', text: ' and ' },
    { type: 'link', text: 'notes', target: 'notes.md', source: '[notes](notes.md)' },
    { type: 'text', text: ' ' },
    { type: 'image', alt: '', url: 'https://e.com/a.png' },
    { type: 'text', text: '!' },
  ])
  // Only web addresses make a picture, so here the exclamation mark stays text and the rest is a
  // link.
  expect(parseInlineMarkdown('![plan](plan.png)')).toEqual([
    { type: 'text', text: '!' },
    { type: 'link', text: 'plan', target: 'plan.png', source: '[plan](plan.png)' },
  ])
})

test.each(['![', '[a](', '[a](b', '- ', ' ', '**', '1. '])('a cell full of %j holds nobody up', piece => {
  // U+2028 does not split the text into lines, yet the dot of a pattern stops at it. The line
  // therefore begins like a list item and fails at its very end, which is where costly
  // backtracking would show.
  const text = `- ${piece.repeat(500_000)}\u2028x`
  const begun = performance.now()
  parseMarkdownSubset(text)
  parseInlineMarkdown(text)
  expect(performance.now() - begun).toBeLessThan(2000)
})
