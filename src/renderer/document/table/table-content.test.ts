/*
 * Checks the pure changes of table content on small grids of plain strings, without an editor:
 * copying, colouring, emptying, and the refusal to touch merged cells.
 */
import { expect, test } from 'vitest'
import {
  clearTableRowOrColumn,
  commonTableRowOrColumnColor,
  duplicateTableRowOrColumn,
  setTableCellColor,
  setTableRowOrColumnColor,
  type TableGrid,
  tableCellColors,
} from './table-content.ts'

/**
 * Widths are 100, 200, 300 and so on, so that a copied or misplaced column shows in them.
 */
const grid = (...rows: string[][]): TableGrid => ({
  type: 'tableContent',
  columnWidths: rows[0]!.map((_, index) => (index + 1) * 100),
  headerCols: undefined,
  headerRows: 1,
  rows: rows.map(cells => ({ cells })),
})

test('a row or a column is copied behind itself, with its width', () => {
  const table = grid(['a', 'b', 'c'], ['d', 'e', 'f'])
  expect(duplicateTableRowOrColumn(table, 1, 'column')).toMatchObject({
    columnWidths: [100, 200, 200, 300],
    rows: [{ cells: ['a', 'b', 'b', 'c'] }, { cells: ['d', 'e', 'e', 'f'] }],
  })
  expect(duplicateTableRowOrColumn(table, 0, 'row').rows.map(row => row.cells[0])).toEqual(['a', 'a', 'd'])
})

test('colours belong to each cell, and stay when it is emptied', () => {
  const red = setTableRowOrColumnColor(grid(['a', 'b'], ['c', 'd']), 1, 'column', 'red', 'textColor')
  expect(commonTableRowOrColumnColor(red, 1, 'column', 'textColor')).toBe('red')
  // Row 0 holds a plain 'a', which counts as default, beside a red 'b': no common colour. Nobody
  // has set a background, so that is default for both.
  expect(commonTableRowOrColumnColor(red, 0, 'row', 'textColor')).toBeUndefined()
  expect(commonTableRowOrColumnColor(red, 0, 'row', 'backgroundColor')).toBe('default')
  const blue = setTableCellColor(red, { column: 0, row: 1 }, 'blue', 'backgroundColor')
  expect(tableCellColors(blue, { column: 0, row: 1 })).toEqual({ background: 'blue', text: 'default' })
  expect(tableCellColors(blue, { column: 1, row: 1 })).toEqual({ background: 'default', text: 'red' })
  const cleared = clearTableRowOrColumn(red, 1, 'column')
  // The 'a' is still a bare string, since only cells of the changed column are made anew.
  expect(cleared.rows[0]!.cells).toMatchObject(['a', { content: [], props: { textColor: 'red' } }])
  // The grid that was passed in still has its text.
  expect(red.rows[0]!.cells[1]).toMatchObject({ content: [{ text: 'b' }] })
})

test('a table with a merged cell is left alone', () => {
  const table = setTableRowOrColumnColor(grid(['a', 'b']), 0, 'row', 'red', 'textColor')
  // Colouring has turned the strings into records, which have props to put a colspan into.
  const [cell] = table.rows[0]!.cells as { props: { colspan: number } }[]
  cell!.props.colspan = 2
  // The very same object has to come back, as changeTable takes that for no change.
  expect(duplicateTableRowOrColumn(table, 0, 'row')).toBe(table)
  expect(clearTableRowOrColumn(table, 0, 'row')).toBe(table)
})
