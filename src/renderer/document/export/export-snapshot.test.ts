import { expect, test } from 'vitest'
import { printedSize } from './export-snapshot.ts'

test.each([
  [{ height: 800, width: 1200 }, 300, { height: 200, width: 300 }],
  [{ height: 1000, width: 2000 }, undefined, { height: 320, width: 640 }],
  [{ height: 1, width: 900 }, 100, { height: 1, width: 100 }],
  [{ height: 800, width: 1200 }, 0, { height: 20, width: 30 }, 20],
  [{ height: 800, width: 1200 }, 1280, { height: 50, width: 640 }, 100],
])('a picture of %j, shown %s wide, is printed as %j', (natural, width, expected, height = 0) => {
  expect(printedSize(natural, width, height)).toEqual(expected)
})
