/*
 * Checks how cells are filtered and sorted, through the exports of the index. Most cases use a
 * single column with the id "f", and small helpers build that column and its rows. Single cells
 * are tried against conditions first, then date conditions in several time zones, then whole rows
 * with search and conditions, and last the sort orders.
 */
import { afterEach, describe, expect, test } from 'vitest'
import {
  cellMatchesFilter,
  compareCellValues,
  filterMultiTableRows,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableRow,
  sortMultiTableRows,
} from './index.ts'

const field = (type: MultiTableField['type'], members: Partial<MultiTableField> = {}): MultiTableField => ({
  id: 'f',
  name: 'F',
  source: { kind: 'manual' },
  type,
  ...members,
})
/**
 * An undefined cell gives a row without the key, as an emptied cell would. Ids are the positions:
 * "0", "1" and so on.
 */
const rowsOf = (...cells: (MultiTableCellValue | undefined)[]): MultiTableRow[] =>
  cells.map(
    (cell, index) => ({ cells: cell === undefined ? {} : { f: cell }, id: `${index}` }) as MultiTableRow,
  )

const originalZone = process.env.TZ
afterEach(() => {
  process.env.TZ = originalZone
})

// Each entry is type, cell, operator, wanted value and result. "abc" can't be read as a number, so
// even "not-equals" fails for 5. Multi-select compares whole entries, so "ab" doesn't contain "a",
// and "equals" needs the entry to be the only one.
test.each<[MultiTableField['type'], MultiTableCellValue | undefined, string, string, boolean]>([
  ['boolean', undefined, 'blank', '', true],
  ['boolean', false, 'empty', '', false],
  ['boolean', undefined, 'unchecked', '', true],
  ['text', 'YES', 'checked', '', true],
  ['text', 'TRUE', 'checked', '', false],
  ['text', 'Foo bar', 'starts-with', ' foo', true],
  ['text', 'Foo bar', 'not-contains', 'BAR', false],
  ['number', 5, 'not-equals', '6', true],
  ['number', undefined, 'not-equals', '5', false],
  ['number', 5, 'not-equals', 'abc', false],
  ['number', 10, 'greater-than-or-equal', '1e1', true],
  ['select', 'Open ', 'equals', 'open', true],
  ['multi-select', ['a', 'b'], 'equals', 'a', false],
  ['multi-select', ['A'], 'equals', 'a', true],
  ['multi-select', ['ab'], 'contains', 'a', false],
  ['link', 'https://example.com/some/page', 'contains', 'example.com/some', true],
  ['date', '2026-03-01', 'on-or-before', '2026-03-01', true],
  ['date', 'soon', 'not-equals', '2026-03-01', false],
])('%s cell %j %s %j: %s', (type, cell, operator, value, expected) => {
  expect(cellMatchesFilter(cell, field(type), { operator, value })).toBe(expected)
})

test.each(['America/New_York', 'UTC', 'Asia/Tokyo'])('a day means the local day in %s', zone => {
  process.env.TZ = zone
  // The first lies half an hour before the wanted day and the last on the day after, so the middle
  // three stay. JavaScript itself reads a bare date as UTC, which in New York would be the evening
  // of February 28.
  const days = ['2026-02-28T23:30', '2026-03-01', '2026-03-01T00:00', '2026-03-01T23:30', '2026-03-02']
  const condition = { fieldId: 'f', id: 'c', operator: 'equals', value: '2026-03-01' }
  const kept = filterMultiTableRows(rowsOf(...days), [field('date')], '', [condition])
  expect(kept.map(row => row.cells.f)).toEqual(days.slice(1, 4))
  // Sorting goes by the time as well: these two count as the same day in a filter, yet one minute
  // sets them apart here.
  expect(compareCellValues('2026-03-01', '2026-03-01T00:01', field('date'))).toBeLessThan(0)
})

describe('rows', () => {
  const hidden = field('text', { hidden: true })
  const rows = rowsOf('foo', 'bar', undefined)
  // "not-equals" would hold for an empty cell, so a failure here can only come from the missing
  // field.
  const gone = { fieldId: 'gone', id: 'a', operator: 'not-equals', value: 'x' }
  const isFoo = { fieldId: 'f', id: 'b', operator: 'equals', value: 'foo' }

  test('the search is trimmed and looks at hidden fields', () => {
    expect(filterMultiTableRows(rows, [hidden], ' FOO ', [])).toEqual([rows[0]])
  })

  test('a condition on a deleted field fails; one without its value is inactive', () => {
    expect(filterMultiTableRows(rows, [hidden], '', [gone, isFoo], 'or')).toEqual([rows[0]])
    expect(filterMultiTableRows(rows, [hidden], '', [gone, isFoo])).toEqual([])
    // `toBe` asks for the same array: a condition with a blank value is dropped, and with no
    // search left nothing is filtered.
    expect(filterMultiTableRows(rows, [hidden], '', [{ ...isFoo, value: '  ' }])).toBe(rows)
  })
})

/**
 * Open stands before Done, against the alphabet, so the sorted results show that the options'
 * order counts.
 */
const states = { options: ['Open', 'Done'], optionColors: { open: 'blue', done: 'gray' } } as const
// Each entry is column, given cells and sorted cells. Numbers go by value, 2 before 10, and "item
// 2" likewise precedes "item 10". A text that is no option follows the options, and blanks come
// last.
test.each<[MultiTableField, (MultiTableCellValue | undefined)[], (MultiTableCellValue | undefined)[]]>([
  [field('number'), [10, undefined, 2], [2, 10, undefined]],
  [field('text'), ['item 10', 'b', 'item 2', 'B'], ['b', 'B', 'item 2', 'item 10']],
  [field('boolean'), [true, false, undefined], [false, true, undefined]],
  [field('select', states as never), ['x', 'done', undefined, 'Open'], ['Open', 'done', 'x', undefined]],
  [
    field('multi-select', states as never),
    [['Done', 'Open'], ['Open', 'Done'], ['Open']],
    [['Open', 'Done'], ['Open'], ['Done', 'Open']],
  ],
])('sorting $type', (column, cells, sorted) => {
  const rows = rowsOf(...cells)
  const cellsOf = (list: MultiTableRow[]) => list.map(row => row.cells.f)
  expect(cellsOf(sortMultiTableRows(rows, [column], [{ desc: false, fieldId: 'f' }]))).toEqual(sorted)
  // The same comparator one pair at a time, as a grid calls it.
  const compare = (left: MultiTableRow, right: MultiTableRow) =>
    compareCellValues(left.cells.f ?? '', right.cells.f ?? '', column)
  // `toSorted` leaves `rows` as given, and empty cells are passed as empty texts.
  expect(cellsOf(rows.toSorted(compare))).toEqual(sorted)
})

test('a descending sort puts blank cells first; the next rule decides between equal ones', () => {
  const second = { ...field('number'), id: 'n' }
  const rows: MultiTableRow[] = [
    { cells: { f: 'a', n: 1 }, id: '1' },
    { cells: { f: 'A', n: 2 }, id: '2' },
    { cells: { n: 3 }, id: '3' },
  ]
  const sorts = [
    { desc: true, fieldId: 'f' },
    { desc: true, fieldId: 'n' },
  ]
  // Row 3 has no text and leads. "a" and "A" tie, so the second rule puts 2 before 1.
  expect(sortMultiTableRows(rows, [field('text'), second], sorts).map(row => row.id)).toEqual(['3', '2', '1'])
})
