import { expect, test } from 'vitest'
import { Departure } from './departure.ts'

const text = document.createElement('textarea')
const other = document.createElement('textarea')

/** The keys that are taken, of all that are typed at these times after something has gone. */
function taken(departure: Departure, keys: [at: number, key: string][], at: Element | undefined = other) {
  return keys.filter(([now, key]) => departure.takes(key, at, now)).map(([, key]) => key)
}

test('who has closed something decides nothing in what comes before he has seen it, but writes on there', () => {
  const departure = new Departure()
  departure.begin(0)
  expect(
    taken(departure, [
      [100, 'Enter'],
      [900, 'Delete'],
      [950, 'a'],
      [960, 'Enter'],
    ]),
  ).toEqual(['Enter', 'Delete'])
  departure.begin(0)
  expect(taken(departure, [[1_100, 'Enter']])).toEqual([])
})

test('a word that somebody else cut off is for nothing else, until its writer pauses', () => {
  const departure = new Departure()
  departure.begin(0, { at: text, letterAt: -200 })
  const keys: [number, string][] = [
    [100, 'a'],
    [900, 'b'],
    [1_800, 'Enter'],
    [3_000, 'c'],
  ]
  expect(taken(departure, keys)).toEqual(['a', 'b', 'Enter'])
})

test('who writes where nothing has gone writes on', () => {
  const departure = new Departure()
  departure.begin(0, { at: text, letterAt: -200 })
  expect(
    taken(
      departure,
      [
        [100, 'a'],
        [110, 'Enter'],
      ],
      text,
    ),
  ).toEqual([])
  // He had paused, and sees what has come.
  departure.begin(0, { at: text, letterAt: -2_000 })
  expect(taken(departure, [[100, 'a']])).toEqual([])
})
