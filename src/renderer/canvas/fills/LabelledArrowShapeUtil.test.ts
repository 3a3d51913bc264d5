/*
 * Checks how wide a measured text is reported by the wrapped measuring function, with a fake in
 * place of the browser.
 */
import type { TLMeasureTextOpts } from 'tldraw'
import { expect, test } from 'vitest'
import { keepWordsWhole } from './LabelledArrowShapeUtil.ts'

test.each([
  ['a label of a short arrow', 'Inter, canvas-arrow-label', 64, 120],
  ['a label that has room', 'Inter, canvas-arrow-label', 200, 200],
  ['any other text', 'Inter', 64, 64],
])('%s is as wide as its longest word needs', (_name, fontFamily, maxWidth, width) => {
  // The fake has a longest word of 120, told only on request; otherwise it fills the width on
  // offer, or 500 without a limit.
  const measure = keepWordsWhole((_html, options) => ({
    h: 20,
    scrollWidth: options.measureScrollWidth ? 120 : 0,
    w: options.maxWidth ?? 500,
    x: 0,
    y: 0,
  }))
  const options = { fontFamily, fontSize: 18, maxWidth } as TLMeasureTextOpts
  expect(measure('approved', options).w).toBe(width)
  expect(measure('approved', { ...options, maxWidth: null }).w).toBe(500)
})
