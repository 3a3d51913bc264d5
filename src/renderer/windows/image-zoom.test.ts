/*
 * Checks the preview's scale arithmetic: fitting, wheel steps and limits.
 */
import { expect, test } from 'vitest'
import { fitScale, scaleAfterWheel, wheelPixels, zoomLabel } from './image-zoom.ts'

// For the wide picture, 0.72 × 1000 / 4000 = 0.18 is below 0.72 × 800 / 3000 = 0.192, so the width
// decides.
test.each([
  ['wide', { height: 3000, width: 4000 }, '18%'],
  ['tall', { height: 5760, width: 100 }, '10%'],
  ['small', { height: 100, width: 100 }, '100%'],
  ['not loaded', undefined, '100%'],
])('a %s picture is fitted into the window, and never enlarged', (_name, picture, label) => {
  expect(zoomLabel(fitScale(picture, { height: 800, width: 1000 }))).toBe(label)
})

test('the wheel zooms in even steps and stops at both ends', () => {
  // Three lines of 16 pixels make -48, and 0.18 × e^0.48 is about 0.291.
  const turn = { deltaMode: 1, deltaY: -3 }
  const larger = scaleAfterWheel(0.18, wheelPixels(turn, 800))
  expect(larger).toBeCloseTo(0.291, 3)
  expect(scaleAfterWheel(larger, -wheelPixels(turn, 800))).toBeCloseTo(0.18)
  expect(scaleAfterWheel(1, wheelPixels({ deltaMode: 2, deltaY: -1 }, 800))).toBe(5)
  expect(scaleAfterWheel(1, 800)).toBe(0.1)
})
