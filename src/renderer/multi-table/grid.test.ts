/*
 * Checks the arithmetic behind the grid without drawing it: steps between cells, the bounds of a
 * range, the text of copied HTML cells, column widths, and the rows to draw while scrolling. The
 * helpers build small tables whose fields and rows have ids of one character, so that a cell can
 * be named by two. Some checks ask for the very same object back, not only an equal one.
 */
import { expect, test } from 'vitest'
import type { MultiTableField } from '../../shared/multi-table/index.ts'
import { parsePastedTable } from './clipboard-cells.ts'
import { columnWidthMap, gridWidths } from './column-widths.ts'
import { type ArrowKey, cellBeside, moveGridFocus, selectionBounds } from './grid-cells.ts'
import { directionalRowRange, FIRST_SCROLL_SAMPLE, sampleScrollVelocity } from './row-window.ts'

/**
 * Without a width the member is left out altogether, so that the field counts as one whose width
 * was never stored.
 */
const field = (id: string, width?: number): MultiTableField => ({
  id,
  name: id,
  source: { kind: 'manual' },
  type: 'text',
  ...(width !== undefined && { width }),
})
const shown = {
  fields: ['A', 'B', 'C'].map(id => field(id)),
  rows: ['1', '2', '3'].map(id => ({ cells: {}, id })),
}
/**
 * "B2" is field B in row 2. Ids longer than one character would be cut, and "X2" names a field
 * that the table does not show.
 */
const cell = (key: string) => ({ fieldId: key[0]!, rowId: key[1]! })

test.each<[string, ArrowKey, string]>([
  ['B2', 'ArrowUp', 'B1'],
  ['B2', 'ArrowRight', 'C2'],
  ['A1', 'ArrowLeft', 'A1'],
  ['C3', 'ArrowDown', 'C3'],
  ['X2', 'ArrowDown', 'X2'],
])('from %s %s goes to %s', (from, key, to) => {
  // At an edge the step ends where it began, and so it does from a field that is not shown.
  expect(moveGridFocus(cell(from), key, shown)).toEqual(cell(to))
})

test('a range reaches between its ends, whichever comes first', () => {
  const range = { anchor: cell('C1'), focus: cell('B3') }
  // Each direction is put in order by itself: here the first field comes from the focus and the
  // first row from the anchor.
  const bounds = { endFieldIndex: 2, endRowIndex: 2, startFieldIndex: 1, startRowIndex: 0 }
  expect(selectionBounds(range, shown)).toEqual(bounds)
  expect(selectionBounds({ anchor: cell('B1'), focus: cell('X1') }, shown)).toBeUndefined()
  expect(cellBeside(cell('C1'), { fields: 1 }, shown)).toEqual(cell('C1'))
})

test.each([
  ['<td>a<br>b</td>', 'a\nb'],
  ['<td style="white-space:pre-wrap"> a  b<br><br>c </td>', ' a  b\n\nc '],
  [
    '<td>\n <p class=Mso>One <b>bold</b>\nword<o:p></o:p></p>\n <p>two<br></p><p>&nbsp;</p>\n</td>',
    'One bold word\ntwo',
  ],
  ['<td>List:<ul><li>a</li><li><p>b</p></li></ul></td>', 'List:\na\nb'],
])('the copied cell %j reads %j', (html, text) => {
  expect(parsePastedTable(`<table><tr>${html}</tr></table>`)).toEqual([[text]])
})

test('columns keep to their limits, and the last one takes the room that is left', () => {
  const fields = [field('narrow', 30), field('wide', 20_000), field('plain')]
  const { fields: widths } = gridWidths(fields, {}, undefined)
  expect(widths).toEqual([48, 10_000, 180])
  // Three columns of 180 take 540 of the content's 664. The 336 left of 1000 go to the actions
  // column, 80 + 336 = 416. With only 500 it keeps its 80, and the layout grows wider than the
  // room.
  expect(gridWidths(shown.fields, {}, 1000)).toMatchObject({ actions: 416, content: 664, layout: 1000 })
  expect(gridWidths(shown.fields, {}, 500)).toMatchObject({ actions: 80, layout: 664 })
})

test('a width set in this editor stays when the stored one changes', () => {
  const sizing = columnWidthMap([field('A', 100)], {})
  expect(sizing).toEqual({ A: 100 })
  // The same object must come back when nothing is to change. Below, the width of A goes along
  // with its field.
  expect(columnWidthMap([field('A', 200)], sizing)).toBe(sizing)
  expect(columnWidthMap([field('B', 200)], sizing)).toEqual({ B: 200 })
})

test('fast scrolling draws more records ahead, and a turn starts anew', () => {
  let sample = FIRST_SCROLL_SAMPLE
  const leads = [
    [400, 1000],
    [1200, 1016],
    [2000, 1032],
    [2800, 1048],
    [2180, 1064],
  ].map(([offset, at]) => {
    // Each sample builds on the one before, so the pairs must run in this order.
    sample = sampleScrollVelocity(sample, offset!, at!)
    return sample.leadingRows
  })
  // The steps are equally fast, 800 in 16 ms, yet the lead grows little by little. The way back
  // from 2800 to 2180 drops it to 20 at once.
  expect(leads).toEqual([20, 28, 36, 39, 20])
  expect(sampleScrollVelocity(sample, 2180, 2000)).toBe(sample)
})

test.each([
  [undefined, 2, 38],
  ['forward', 6, 42],
  ['backward', 0, 34],
] as const)('scrolled %s, the rows around 10 to 30 reach from %i to %i', (direction, first, last) => {
  // At rest 8 rows are added on both sides. Forward it is 4 behind and 12 ahead, and backward the
  // start stops at 0.
  const sample = { ...FIRST_SCROLL_SAMPLE, direction }
  const indices = directionalRowRange({ count: 100, endIndex: 30, startIndex: 10 }, sample)
  expect([indices[0], indices.at(-1), indices.length]).toEqual([first, last, last - first + 1])
})
