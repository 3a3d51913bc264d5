/*
 * Checks the search on small pieces of HTML, from matches that cross elements to queries that must
 * find nothing.
 */
import { expect, test } from 'vitest'
import { findText } from './found-text.ts'

test.each([
  ['a word that is partly bold', '<p>Rock and <b>Qu</b>artz.</p>', 'quartz', ['Quartz']],
  ['words around a line break of the source', '<p>one\ntwo</p>', 'one two', ['one\ntwo']],
  ['every place, without overlaps', '<p>aaaa a</p>', 'aa', ['aa', 'aa']],
  ['nothing across paragraphs', '<p>one</p><p>two</p>', 'onetwo', []],
  ['nothing for nothing', '<p>one</p>', '', []],
])('finds %s', (_, html, query, expected) => {
  const root = document.createElement('div')
  root.innerHTML = html
  const found = findText([root], query).map(place => {
    // The places are only nodes and offsets; a live range turns them back into text, which also
    // shows that both ends are right.
    const range = document.createRange()
    range.setStart(place.startContainer, place.startOffset)
    range.setEnd(place.endContainer, place.endOffset)
    return range.toString()
  })
  expect(found).toEqual(expected)
})
