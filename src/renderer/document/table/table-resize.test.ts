/*
 * Checks the two calculations behind a column drag, which need no editor: the new widths, and the
 * speed of scrolling near an edge.
 */
import { expect, test } from 'vitest'
import { edgeScroll, resizedWidths } from './table-resize.ts'

/**
 * Scrolled from 10 to 40 with the pointer at 350, the travel is 50 + 30, and 100 becomes 180.
 */
const drag = { column: 0, startScrollLeft: 10, startWidths: [100, 200], startX: 300 }

test.each([
  ['by the pointer’s way', { scrollLeft: 10, x: 350 }, [150, 200]],
  ['and by how far the table scrolled', { scrollLeft: 40, x: 350 }, [180, 200]],
  ['never below its least width', { scrollLeft: 10, x: 0 }, [35, 200]],
])('the column grows %s', (_, pointer, widths) => {
  expect(resizedWidths(drag, pointer)).toEqual(widths)
})

test('a table scrolls on near its edges, faster the nearer', () => {
  const frame = { left: 100, right: 500 }
  // At 478 the pointer is 10 past 468, where the right zone begins. At 130 it is 2 inside the left
  // one, which ends at 132.
  expect([300, 478, 600, 130, 0].map(x => edgeScroll(x, frame))).toEqual([0, 10, 24, -2, -24])
})
