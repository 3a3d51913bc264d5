/*
 * Tries the pattern on whole lines of text, without an emulator.
 */
import { expect, it } from 'vitest'
import { WEB_ADDRESS } from './terminal-links.ts'

// A closed pair of brackets belongs to the address, an unclosed one ends it.
it.each([
  ['ready at http://localhost:3000, press q', 'http://localhost:3000'],
  ['(see https://site.example/wiki/Ship_(sailing)).', 'https://site.example/wiki/Ship_(sailing)'],
  ['[docs](https://site.example/docs)', 'https://site.example/docs'],
  ['https://site.example/a(b', 'https://site.example/a'],
])('finds where an address ends in %s', (text, address) => {
  expect(WEB_ADDRESS.exec(text)?.[0]).toBe(address)
})
