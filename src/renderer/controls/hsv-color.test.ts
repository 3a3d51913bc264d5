/*
 * Checks the two conversions against known values and against each other: each colour must come
 * back as exactly the same text.
 */
import { expect, test } from 'vitest'
import { hexToHsv, hsvToHex } from './hsv-color.ts'

test.each([
  ['#ffffff', 0, 0, 100],
  ['#000000', 0, 0, 0],
  ['#dceaff', 216, 13.7, 100],
  ['#ff0080', 330, 100, 100],
  ['#336633', 120, 50, 40],
])('%s keeps its colour on the way there and back', (color, hue, saturation, brightness) => {
  const hsv = hexToHsv(color)
  // The hue may be off by less than 0.5, the other two by less than 0.05.
  expect(hsv.hue).toBeCloseTo(hue, 0)
  expect(hsv.saturation).toBeCloseTo(saturation, 1)
  expect(hsv.brightness).toBeCloseTo(brightness, 1)
  expect(hsvToHex(hsv)).toBe(color)
})

test('halves are rounded up, and the circle of hues closes', () => {
  // Red comes to 0.5 * 255 = 127.5, which must become 128, or 80 in hex.
  expect(hsvToHex({ brightness: 100, hue: 210, saturation: 50 })).toBe('#80bfff')
  const around = { brightness: 80, saturation: 60 }
  expect(hsvToHex({ ...around, hue: 360 })).toBe(hsvToHex({ ...around, hue: 0 }))
})
