import { expect, test } from 'vitest'
import { imageDownloadName } from './download-name.ts'
import { centredOver, commandDialogBounds, contextMenuPlacement, dialogHeight } from './placement.ts'

const screen = { x: 100, y: 50, width: 1000, height: 600 }

test.each([
  ['in the middle', { x: 500, y: 300 }, { x: 444, y: 244 }, { anchorX: 62, anchorY: 64 }],
  ['in the upper left corner', { x: 100, y: 50 }, { x: 108, y: 58 }, { anchorX: -2, anchorY: 0 }],
  ['in the lower right corner', { x: 1099, y: 649 }, { x: 752, y: 322 }, { anchorX: 332, anchorY: 312 }],
])('a menu opened %s stays on the screen, as near to the pointer as its window goes', (...row) => {
  const [, point, place, anchor] = row
  expect(contextMenuPlacement(point, 200, screen)).toEqual({
    bounds: { ...place, width: 340, height: 320 },
    ...anchor,
  })
})

test('a menu higher than the screen is as high as the screen allows', () => {
  expect(contextMenuPlacement({ x: 500, y: 300 }, 2_000, screen).bounds).toMatchObject({ y: 58, height: 584 })
})

test.each([
  ['over the main window', { x: 200, y: 100, width: 800, height: 400 }, { x: 400, y: 200 }],
  [
    'beside one that hangs over the screen’s edge',
    { x: 900, y: 500, width: 800, height: 400 },
    { x: 700, y: 450 },
  ],
  ['on a screen that is too small', { x: 0, y: 0, width: 100, height: 100 }, { x: 100, y: 50 }],
])('a dialog stands %s', (_where, owner, place) => {
  expect(centredOver(owner, { width: 400, height: 200 }, screen)).toEqual(place)
})

test('the list of kinds, wider than a small main window at the edge, stays on the screen', () => {
  const owner = { x: 100, y: 50, width: 600, height: 540 }
  expect(commandDialogBounds(owner, 441, screen)).toEqual({ x: 100, y: 146, width: 680, height: 441 })
})

test.each([
  [300.2, 301],
  [10, 200],
  [5_000, 552],
])('a dialog that wants %d pixels gets %d', (wanted, height) => {
  expect(dialogHeight(wanted, 200, screen)).toBe(height)
})

test.each([
  ['Photo.PNG', undefined, 'Photo.png'],
  ['a/b:c?.jpeg', 'image/png', 'a_b_c_.jpeg'],
  ['notes.txt', 'image/webp', 'notes.txt.webp'],
  ['..hidden', undefined, 'hidden.png'],
  ['.png', undefined, 'image.png'],
  ['x'.repeat(300), 'image/jpeg', `${'x'.repeat(96)}.jpg`],
])('%s of type %s is downloaded as %s', (fileName, mediaType, name) => {
  expect(imageDownloadName(fileName, mediaType)).toBe(name)
})
