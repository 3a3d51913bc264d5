/*
 * Checks which typed addresses get a scheme and which pass as they are. A colon before a digit
 * marks a port, so "localhost:3000/a" still gets https, while "tel:123" stays.
 */
import { expect, test } from 'vitest'
import { meantAddress } from './link-address.ts'

test.each([
  ['Glossary.md', 'Glossary.md'],
  ['reports/x.md', 'reports/x.md'],
  ['../notes/x y.md', '../notes/x y.md'],
  ['#rivers', '#rivers'],
  ['acme.com', 'https://acme.com'],
  [' acme.com/about#us ', 'https://acme.com/about#us'],
  ['localhost:3000/a', 'https://localhost:3000/a'],
  ['http://a.b/c', 'http://a.b/c'],
  ['mira@acme.com', 'mailto:mira@acme.com'],
  ['tel:123', 'tel:123'],
])('%s, written as the address of a link, leads to %s', (typed, address) => {
  expect(meantAddress(typed)).toBe(address)
})
