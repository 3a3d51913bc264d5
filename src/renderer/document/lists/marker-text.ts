/** Numbers as lists show them at each depth: 1., a., i., and so on again. */

export type ListMarkerStyle = 'decimal' | 'lower-alpha' | 'lower-roman'

const STYLES: readonly ListMarkerStyle[] = ['decimal', 'lower-alpha', 'lower-roman']
const ROMAN_DIGITS: readonly [number, string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
]
const MAX_ROMAN = 3999
/**
 * The longest numeral up to 3999 is mmmdccclxxxviii, for 3888.
 */
const MAX_ROMAN_LENGTH = 15

export function listMarkerStyle(depth: number): ListMarkerStyle {
  // Styles repeat every three depths, so depth 4 gives 4 % 3 = 1, letters again. Negative depths
  // count as 0.
  return STYLES[Math.max(0, Math.floor(depth)) % STYLES.length]!
}

function lowerAlpha(value: number): string {
  let text = ''
  // There is no letter for zero, hence the - 1 in each step: 26 is "z", and 28 gives "b", then "a"
  // before it, so "ab".
  for (let rest = value; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    text = String.fromCharCode(97 + ((rest - 1) % 26)) + text
  }
  return text
}

function lowerRoman(value: number): string {
  if (value > MAX_ROMAN) return String(value)
  let rest = value
  let text = ''
  for (const [worth, digits] of ROMAN_DIGITS) {
    // Taking the largest worth first makes 14 "x" and then "iv". The pairs such as "iv" must stand
    // before their smaller digit.
    for (; rest >= worth; rest -= worth) text += digits
  }
  return text
}

export function orderedListMarkerText(number: number, depth: number): string {
  const value = Number.isFinite(number) ? Math.max(1, Math.floor(number)) : 1
  const style = listMarkerStyle(depth)
  return style === 'decimal' ? String(value) : style === 'lower-alpha' ? lowerAlpha(value) : lowerRoman(value)
}

export function readAlphaMarker(letters: string): number {
  // Undoes lowerAlpha: "ab" is 1 * 26 + 2 = 28.
  return [...letters].reduce((value, letter) => value * 26 + letter.charCodeAt(0) - 96, 0)
}

/** Undefined for what nobody would write as a number. */
export function readRomanMarker(letters: string): number | undefined {
  if (letters.length > MAX_ROMAN_LENGTH) return undefined
  let value = 0
  let rest = letters
  for (const [worth, digits] of ROMAN_DIGITS) {
    for (; rest.startsWith(digits); rest = rest.slice(digits.length)) value += worth
  }
  // Writing the value again rejects loose spellings and unread leftovers: "iiii" adds up to 4,
  // which is written "iv".
  return value > 0 && value <= MAX_ROMAN && lowerRoman(value) === letters ? value : undefined
}
