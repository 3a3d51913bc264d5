import { expect, test } from 'vitest'
import { hexToOklch, oklchToHex } from './oklch.ts'

test.each([
  ['oklch(0.97 0.01 80.72)', '#f9f5ee', 'oklch(0.9713 0.0102 81.80)'],
  ['oklch(0.52 0.13 144.17)', '#307b34', 'oklch(0.5188 0.1291 144.33)'],
  [' OKLCH( 97% 0.01 80.72deg / 50% ) ', '#f9f5ee', 'oklch(0.9713 0.0102 81.80)'],
  ['oklch(0.7 0.4 30)', '#ff0000', 'oklch(0.6280 0.2577 29.23)'],
  ['#000000', '#000000', 'oklch(0.0000 0.0000 0.00)'],
  ['#ABC', '#ABC', 'oklch(0.7844 0.0307 248.22)'],
  ['#ff000080', '#ff000080', 'oklch(0.6280 0.2577 29.23 / 0.502)'],
])('%s is %s, which is %s', (text, hex, oklch) => {
  expect(oklchToHex(text)).toBe(hex)
  expect(hexToOklch(hex)).toBe(oklch)
})

test('what is no colour gives none', () => {
  for (const text of ['red', '#abcd', '##abcdef', 'oklch(0.5, 0.1, 20)', 'oklch(0.5.1 0.1 20)', '']) {
    expect.soft(oklchToHex(text), text).toBeUndefined()
    expect.soft(hexToOklch(text), text).toBeUndefined()
  }
})
