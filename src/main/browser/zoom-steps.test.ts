import { expect, it } from 'vitest'
import { type ZoomChange, zoomedBy } from './zoom-steps.ts'

it.each<[number, ZoomChange, number]>([
  [1, 'in', 1.1],
  [5, 'in', 5],
  [0.3, 'out', 0.25],
  [0.25, 'out', 0.25],
  [3, 'reset', 1],
])('zooms %d %s to %d', (from, change, to) => {
  expect(zoomedBy(from, change)).toBe(to)
})
