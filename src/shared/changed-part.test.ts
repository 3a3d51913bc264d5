/*
 * Pins the bounds that `changedPart` finds, for texts and for lists of their characters.
 */
import { describe, expect, it } from 'vitest'
import { changedPart } from './changed-part.ts'

describe('the part that has changed', () => {
  // From 'aa' to 'aaa' the common beginning takes both letters, leaving none for the end: 2, 2, 3.
  it.each([
    ['', '', [0, 0, 0]],
    ['one two three', 'one 2 three', [4, 7, 5]],
    ['aa', 'aaa', [2, 2, 3]],
    ['aaa', 'a', [1, 3, 1]],
    ['abc', 'xyz', [0, 3, 3]],
  ])('from %j to %j is the smallest one, and begins late rather than early', (before, now, expected) => {
    const { end, oldEnd, start } = changedPart(before, now)
    expect([start, oldEnd, end]).toEqual(expected)
    expect(changedPart([...before], [...now])).toEqual({ end, oldEnd, start })
  })
})
