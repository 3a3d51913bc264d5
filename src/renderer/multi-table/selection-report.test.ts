/*
 * Checks what a selection report holds for a cell range, a whole column, checked records and no
 * selection at all. The table has Anna, Ben and Cleo in this order, while the view shows them
 * reversed. An index or a limit that follows the wrong one of the two orders therefore fails here.
 */
import { expect, test } from 'vitest'
import { createDefaultMultiTableDocument } from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import { selectedRecordCount, selectionReport, type TableSelection } from './selection-report.ts'

const names = ['Anna', 'Ben', 'Cleo']
const created = createDefaultMultiTableDocument()
const document = writeCells(
  created,
  created.rows.map(({ id }, index) => ({ fieldId: 'field-text', rowId: id, value: names[index] })),
)
const [anna, ben, cleo] = document.rows
/** As a view shows them that is sorted downwards. */
const shown = { fields: document.fields, rows: [cleo!, ben!, anna!] }
const nothing: TableSelection = {
  cellRange: undefined,
  checkedRows: {},
  document,
  selectedColumnId: undefined,
  shown,
}
const cell = (rowId: string) => ({ fieldId: 'field-text', rowId })

test('selected cells are reported in the order of the table, and their range as it is shown', () => {
  const selection = { ...nothing, cellRange: { anchor: cell(ben!.id), focus: cell(anna!.id) } }
  const report = selectionReport(selection, 'tab')
  expect(report.cells.map(({ rowIndex, value }) => [rowIndex, value])).toEqual([
    [0, 'Anna'],
    [1, 'Ben'],
  ])
  expect(report.rows).toEqual([
    { Date: '', id: anna!.id, Text: 'Anna' },
    { Date: '', id: ben!.id, Text: 'Ben' },
  ])
  // Ben and Anna are shown at 1 and 2, though the cells above give their places in the table as 1
  // and 0.
  expect(report.range).toEqual({ endColumnIndex: 0, endRowIndex: 2, startColumnIndex: 0, startRowIndex: 1 })
})

test('a column counts for every shown record, and only as many are read as are asked for', () => {
  const selection = { ...nothing, selectedColumnId: 'field-text' }
  // The limit cuts after the sorting: cut first, the view's order would have left Cleo and Ben.
  expect(selectionReport(selection, 'tab', 2).cells.map(({ value }) => value)).toEqual(['Anna', 'Ben'])
  expect(selectedRecordCount(selection)).toBe(3)
})

test('checked records are reported whole, and nothing selected as nothing but columns', () => {
  const checked = selectionReport({ ...nothing, checkedRows: { [cleo!.id]: true } }, 'tab')
  // Checks alone fill the records but no cells, as those come from a range or a column.
  expect([checked.cells, checked.rows.map(({ id }) => id)]).toEqual([[], [cleo!.id]])
  const empty = selectionReport(nothing, 'tab')
  expect([empty.cells, empty.rows, empty.range, empty.columns.length]).toEqual([[], [], null, 2])
})
