/*
 * Checks the three-way merge and its search for unchanged parts on texts written as keys with
 * blanks between them; each row gives base, mine, theirs and the expected merge.
 */
import { expect, test } from 'vitest'
import { findParts, mergeChanges } from './merge-changes.ts'

/**
 * Splitting an empty text gives one empty key, which is dropped so that an emptied text has no
 * parts.
 */
const parts = (text: string) => text.split(' ').flatMap(key => (key ? [{ key }] : []))

test.each([
  ['only they changed it', 'a b c', 'a b c', 'a x c y', 'a x c y'],
  ['only I changed it', 'a b c', 'a c d', 'a b c', 'a c d'],
  ['different places', 'a b c d', 'a1 b c d', 'a b d e', 'a1 b d e'],
  ['the same change', 'a b', 'a x', 'a x', 'a x'],
  ['the same part', 'a b c', 'a b1 c', 'a b2 c', 'a b1 b2 c'],
  ['I write in the last line, they add one', 'a b', 'a b1', 'a b c', 'a b1 c'],
  ['both add at the end', 'a', 'a m', 'a t', 'a m t'],
  ['they delete what I changed', 'a b c', 'a b1 c', 'a c', 'a b1 c'],
  ['they emptied it', 'a b', 'a b', '', ''],
  ['neighbours', 'a b c', 'a1 b c', 'a b1 c', 'a1 b1 c'],
  ['I write below a part that they change', 'a b c', 'a m b c', 'a1 b c1', 'a1 m b c1'],
  ['they replace what I changed parts of', 'a b c d', 'a b1 c d1', 'x d', 'b1 x d1'],
  ['repeated parts', 'a - b -', 'a - b - m', 'a - t b -', 'a - t b - m'],
])('%s', (_, base, mine, theirs, expected) => {
  const merged = mergeChanges(parts(base), parts(mine), parts(theirs))
  expect(merged.map(part => part.key).join(' ')).toBe(expected)
})

test('in a long text every part is found between lines that are new everywhere', () => {
  const base = Array.from({ length: 3000 }, (_, index) => ({ key: String(index) }))
  // The empty key repeats, so only the numbers can be anchors; about 3000 × 6000 comparisons are
  // too many to match closely without them.
  const changed = base.toSpliced(5, 1).flatMap(part => [part, { key: '' }])
  const found = findParts(base, changed)
  expect(found[5]).toBeUndefined()
  // Without part 5, part 6 is sixth in the changed text, at place 10.
  expect(found.toSpliced(5, 1)).toEqual(Array.from({ length: 2999 }, (_, index) => index * 2))
})
