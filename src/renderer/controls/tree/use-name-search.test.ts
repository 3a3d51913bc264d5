import { expect, it } from 'vitest'
import { findByName } from './use-name-search.ts'

const rows = ['docs', 'data.csv', 'Über uns.md', 'Note 1.md', 'Note 2.md', 'aa.txt'].map(name => ({ name }))

it.each([
  ['a letter leads to the next name, and begins anew after the last', 'd', 1, 0],
  ['the same letter again goes on', 'dd', 0, 1],
  ['more letters stay where they still fit', 'da', 1, 1],
  ['a whole name is found with its blank', 'note 2', 3, 4],
  ['capitals make no difference', 'ü', 0, 2],
  ['what no name begins with leads nowhere', 'x', 0, -1],
])('%s', (_, typed, from, found) => {
  expect(findByName(rows, typed, from)).toBe(found)
})
