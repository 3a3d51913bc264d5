/*
 * Pins how a typed amount becomes the stored text, with or without a problem told, and which
 * letters are dropped while somebody is still typing.
 */
import { expect, test } from 'vitest'
import { readTypedAmount, withoutSlips } from './pasted-values.ts'

test.each([
  ['3,5', '3.5'],
  ['-1.234,50', '-1234.5'],
  ['1,234.50', '1234.5'],
  ['.5', '0.5'],
  ['1e3', '1000'],
  ['$5', '5'],
  ['0.123456789012345678', '0.12345678901234568'],
  ['', ''],
  ['1,23,4', '', 'is no number'],
  ['12345678901234567890', '12345678901234567000', 'too many digits'],
])('%s typed as a number is %s', (text: string, number: string, told?: string) => {
  const [read, problem] = readTypedAmount(text)
  expect(read).toBe(number)
  // Every text contains '', so for the rows without an expected message only the next line proves
  // that no problem was told.
  expect(problem ?? '').toContain(told ?? '')
  expect(problem === undefined).toBe(told === undefined)
})

test('letters that belong to no amount are left out while one is typed', () => {
  const typed = ['12 EUR', 'EUR12.5', '1e', '1e-3', '7x', '$1,200']
  expect(typed.map(withoutSlips)).toEqual(['12 ', '12.5', '1e', '1e-3', '7', '$1,200'])
})
