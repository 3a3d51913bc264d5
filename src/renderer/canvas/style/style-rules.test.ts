/*
 * Pins down the rules behind the style controls: reading and mixing colours, editing gradient
 * stops, parsing typed numbers, snapping to the nearest option and remembering mixed colours. Each
 * test hands literal values to the functions and compares what they return, without an editor or
 * any rendering. A small palette and the `stop` helper supply the colour and gradient cases. The
 * recent colours keep state in localStorage, which is emptied before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import type { GradientStop } from '../../../shared/canvas/fill-model.ts'
import {
  colorToHsv,
  gradientToCss,
  hsvToCssColor,
  nearestColor,
  parseCssColor,
  pickerColorToStop,
  resolveColor,
} from './color-values.ts'
import { addGradientStop, changeGradientStop, reverseGradientColors } from './gradient-stops.ts'
import { clampOptional, formatDecimal3, parseNumericInput } from './numeric-input.ts'
import { pushRecentColor, readRecentColors } from './recent-colors.ts'
import { aspectRatioValue, linePathKind, linePathProps, nearestStrokeSize } from './style-options.ts'

const palette = { blue: { solid: '#0000ff' }, red: { solid: '#ff0000' }, text: '#000' }

// Eight hex digits carry alpha as a byte, so 80 is 128 of 255. An alpha of 2 is held at 1 and a
// channel of 300 at 255.
test.each([
  ['#abc', [170, 187, 204], 1],
  ['#aabbcc80', [170, 187, 204], 128 / 255],
  ['rgba(10, 20, 30, 2)', [10, 20, 30], 1],
  ['rgb( 300,0 ,0 )', [255, 0, 0], 1],
])('reads the colour %s', (text, rgb, alpha) => {
  expect(parseCssColor(text)).toEqual({ alpha, rgb })
})

test('a stored colour is a name of the palette or a colour, and loads nothing', () => {
  // `constructor` must come back unchanged, not as the member that the palette object inherits.
  // Text with a `url(` in it becomes transparent, even behind a closing bracket.
  const colors = [
    'red',
    'teal',
    'rgb(1 2 3 / 50%)',
    'url(https://example.com/a.png)',
    'red), url(//a',
    'constructor',
  ]
  expect(colors.map(color => resolveColor(palette, color))).toEqual([
    '#ff0000',
    'teal',
    'rgb(1 2 3 / 50%)',
    'transparent',
    'transparent',
    'constructor',
  ])
})

test('reads no colour where there is none, and mixes back what it has read', () => {
  for (const text of [' #abc', '#abcd', 'red', 'rgb(1, 2)', '']) expect(parseCssColor(text)).toBeNull()
  expect(hsvToCssColor({ alpha: 0.5, hue: 0, saturationX: 1, saturationY: 0 })).toBe('rgba(255, 0, 0, 0.50)')
  for (const color of ['#2563eb', '#000000', '#8b5cf6', '#fefefe'])
    expect(hsvToCssColor(colorToHsv(color))).toBe(color)
  expect(colorToHsv('transparent').alpha).toBe(0)
  // #d02010 is (208, 32, 16): close to red in every channel, far from blue in two.
  expect(nearestColor(palette, '#d02010', ['blue', 'red'])).toBe('red')
  expect(pickerColorToStop(palette, 'rgba(1, 2, 3, 0.40)')).toEqual({ color: '#010203', opacity: 40 })
})

/**
 * The id is the colour, so the tests below can address a stop as 'red'.
 */
const stop = (color: string, offset: number, opacity = 100): GradientStop => ({
  color,
  id: color,
  offset,
  opacity,
})

test('a new stop takes the colour that the gradient has there', () => {
  // Halfway from red to blue each channel is 127.5, rounded to 128, which is hex 80. Opacity lies
  // halfway between 100 and 0.
  const between = addGradientStop(palette, [stop('red', 0), stop('blue', 100, 0)], 1, 'new')
  expect(between?.selected).toBe(1)
  expect(between?.stops[1]).toEqual({ color: '#800080', id: 'new', offset: 50, opacity: 50 })
  // A lone stop at 100 has no neighbour to mix with: the new one copies its colour, lands at 0 and
  // goes first.
  const beside = addGradientStop(palette, [stop('red', 100)], 0, 'new')
  expect(beside).toEqual({ selected: 0, stops: [{ ...stop('red', 0), id: 'new' }, stop('red', 100)] })
})

test('reversed colours leave their opacity behind, and a moved stop stays selected', () => {
  const stops = [stop('red', 0), stop('blue', 100, 40)]
  expect(reverseGradientColors(stops).map(({ color, opacity }) => [color, opacity])).toEqual([
    ['blue', 100],
    ['red', 40],
  ])
  // At equal offsets the moved stop keeps its place, index 0. At 60 it passes the one at 50 and
  // the selection follows to index 1.
  expect(changeGradientStop([...stops, stop('green', 100)], 'red', { offset: 100 }).selected).toBe(0)
  expect(changeGradientStop([stop('red', 0), stop('blue', 50)], 'red', { offset: 60 }).selected).toBe(1)
  expect(gradientToCss('linear-vertical', [stop('#ff0000', 0, 50)], 90)).toBe(
    'linear-gradient(270deg, rgb(255 0 0 / 50.00%) 0%)',
  )
})

test('numbers are taken as people type them', () => {
  // 1e999 overflows to Infinity and is refused, as is the empty text, which `Number` would read as
  // 0.
  const typed = ['50', ' 50 ', '12.3456', '-5', 'abc', '', '1e999'].map(text => parseNumericInput(text, 0))
  expect(typed).toEqual([50, 50, 12.3456, null, null, null, null])
  expect(clampOptional(150, 0, 100)).toBe(100)
  expect([12.3456, 2.5, -0.0001].map(formatDecimal3)).toEqual(['12.346', '2.5', '0'])
})

test('lines, strokes and frames are what comes nearest', () => {
  expect([3, 7, 8].map(width => nearestStrokeSize(width, 2))).toEqual(['m', 'l', 'xl'])
  // The sign of a bend only tells the side, so its size decides. A curve without a bend gets 20,
  // or it would look straight.
  expect([0.005, -0.02].map(bend => linePathKind({ bend }))).toEqual(['straight', 'curve'])
  expect([0, -35].map(bend => linePathProps('curve', bend).bend)).toEqual([20, -35])
  expect([
    aspectRatioValue(1920, 1080),
    aspectRatioValue(1000, 1000.4),
    aspectRatioValue(1000, 1010),
  ]).toEqual(['16:9', '1:1', 'custom'])
})

beforeEach(() => localStorage.clear())

test('the last five mixed colours are remembered', () => {
  // Newest comes first. Pushing #222 again, spaces trimmed, moves it to the front instead of
  // adding a second one.
  for (const digit of '12345') pushRecentColor(`#${digit.repeat(3)}`)
  expect(pushRecentColor(' #222 ')).toEqual(['#222', '#555', '#444', '#333', '#111'])
  expect(pushRecentColor('red')).toHaveLength(5)
  // Valid JSON that is no list reads as an empty history.
  localStorage.setItem('corvana:canvas-color-history', '{"a":1}')
  expect(readRecentColors()).toEqual([])
})
