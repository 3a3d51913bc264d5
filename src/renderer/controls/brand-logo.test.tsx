/*
 * Pins down what the logo parser accepts and what it refuses, on small handwritten drawings and
 * not on the real asset.
 */
import { expect, test } from 'vitest'
import { parseLogoGeometry } from './brand-logo.tsx'

test('reads the geometry in either kind of quotes', () => {
  // The view box has padding and a double space, the title's id is "d" and there are two paths,
  // yet only four plain numbers and the first path's data may come out.
  const svg = `<svg viewBox=' 0 0  46 35 '><title id="d">x</title><path fill="none" d="M0 0Z"/><path d="M1 1Z"/></svg>`
  expect(parseLogoGeometry(svg)).toEqual({ path: 'M0 0Z', viewBox: [0, 0, 46, 35] })
})

test.each([
  ['no path', '<svg viewBox="0 0 46 35"></svg>'],
  ['empty path', '<svg viewBox="0 0 46 35"><path d=""/></svg>'],
  ['no view box', '<svg><path d="M0 0Z"/></svg>'],
  ['three numbers', '<svg viewBox="0 0 46"><path d="M0 0Z"/></svg>'],
  ['no width', '<svg viewBox="0 0 0 35"><path d="M0 0Z"/></svg>'],
  ['a word', '<svg viewBox="0 0 wide 35"><path d="M0 0Z"/></svg>'],
])('refuses a drawing with %s', (_, svg) => {
  expect(() => parseLogoGeometry(svg)).toThrow('The Corvana Logo SVG does not contain usable geometry.')
})
