import { expect, test } from 'vitest'
import { changeBetween, type TextChange } from './text-change.ts'

/** What a store makes of it: bytes that it has, around those that it is sent. */
function textAfter(former: string, { kept, text }: TextChange): string {
  const stored = new TextEncoder().encode(former)
  expect(kept!.length).toBe(stored.length)
  const [before, after] = [stored.subarray(0, kept!.before), stored.subarray(stored.length - kept!.after)]
  const decoder = new TextDecoder('utf-8', { fatal: true })
  return [before, new TextEncoder().encode(text), after].map(part => decoder.decode(part)).join('')
}

const LONG = 'Zeile über 表格 😀. '.repeat(20_000)

test.each([
  ['a word within', LONG, `${LONG.slice(0, 150_003)}new${LONG.slice(150_010)}`],
  ['more at the end', LONG, `${LONG}more`],
  ['less at the start', LONG, LONG.slice(5000)],
  ['what repeats itself', 'a'.repeat(200_000), 'a'.repeat(200_001)],
  ['a character with the same first half', `${LONG}😀${LONG}`, `${LONG}😁${LONG}`],
  ['a character with the same second half', `${LONG}\u{1f600}${LONG}`, `${LONG}\u{1fa00}${LONG}`],
])('tells %s by little', (_, former, text) => {
  const change = changeBetween([former], [text])!
  expect(change.text.length).toBeLessThan(10)
  expect(textAfter(former, change)).toBe(text)
})

test('finds a change among pieces that stayed', () => {
  const pieces = ['ä'.repeat(70_000), 'one two', LONG]
  const change = changeBetween(pieces, pieces.with(1, 'one or two').toSpliced(1, 0, '+'))!
  expect(change.text).toBe('+one or')
  expect(textAfter(pieces.join(''), change)).toBe(`${pieces[0]}+one or two${LONG}`)
})

test('tells of no change where most is new', () => {
  expect(changeBetween([LONG], ['x'.repeat(LONG.length)])).toBeUndefined()
})
