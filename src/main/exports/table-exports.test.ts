/*
 * Checks the exports of tables from outside: the exact text of a CSV, a spreadsheet read back with
 * exceljs, and the names of files. tableOf builds small documents column by column, so each test
 * shows only the fields and values it is about. Rows in the sheet are counted from 1 with the
 * header first, so the first record is row 2.
 */
import excel from 'exceljs'
import { expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  serializeLinkItems,
} from '../../shared/multi-table/index.ts'
import { exportFileName } from './export-file-name.ts'
import { buildTableCsv } from './table-csv.ts'
import { buildTableXlsx } from './table-xlsx.ts'

/**
 * The name equals the last part of the address, which the CSV treats as a name nobody gave.
 */
const link = (name: string) => ({ id: name, name, type: 'link' as const, url: `https://example.com/${name}` })

/**
 * Each column lists the members of its field, then its values from the top down: [{ type: 'number'
 * }, 5, 6] puts 5 in r0 and 6 in r1. Members left out give a manual text field called F0, F1 and
 * so on.
 */
function tableOf(columns: [Partial<MultiTableField>, ...MultiTableCellValue[]][]): MultiTableDocument {
  const fields = columns.map(
    ([members], index): MultiTableField => ({
      id: `f${index}`,
      name: `F${index}`,
      source: { kind: 'manual' },
      type: 'text',
      ...members,
    }),
  )
  // The first column sets the number of rows. A longer one loses its surplus values, a shorter one
  // leaves undefined.
  const rows = columns[0]!.slice(1).map((_, row) => ({
    cells: Object.fromEntries(
      columns.map((column, index) => [`f${index}`, column[row + 1] as MultiTableCellValue]),
    ),
    id: `r${row}`,
  }))
  return { ...createDefaultMultiTableDocument(), fields, rows, views: [] }
}

test('a CSV keeps texts from being taken for formulas, and reads rightly elsewhere', async () => {
  const table = tableOf([
    [{ name: 'Text' }, '-5', ' =1+1', 'a "b"\nü'],
    [{ type: 'number' }, -5, 0.5, 1],
    [{ type: 'multi-select' }, ['x', 'y'], ['x'], []],
    [{ type: 'link' }, serializeLinkItems([link('one'), link('two')]), '', ''],
  ])
  // The text -5 gets an apostrophe while the number -5 stays bare, and a space before the equals
  // sign doesn't hide a formula. The last empty string makes join end the file with a line break.
  expect(await buildTableCsv(table)).toBe(
    ['\ufeffText,F1,F2,F3', '\'-5,-5,"x, y","one, two"', "' =1+1,0.5,x,", '"a ""b""\nü",1,,', ''].join(
      '\r\n',
    ),
  )
})

test('a link in a CSV has its address, and its name when somebody gave it one', async () => {
  const named = { ...link('one'), name: 'Our plan' }
  const table = tableOf([[{ type: 'link' }, ...[link('one'), named].map(item => serializeLinkItems([item]))]])
  const lines = ['\ufeffF0', 'https://example.com/one', 'Our plan https://example.com/one', '']
  expect(await buildTableCsv(table)).toBe(lines.join('\r\n'))
})

test('a spreadsheet has real dates, colours and links, and no text that would damage it', async () => {
  const options = { optionColors: { open: 'blue' as const }, options: ['Open'] }
  const table = tableOf([
    [{ type: 'date', width: 700 }, '2024-02-29T13:05', '2026-02-30', '1850-05-01'],
    [{ dateMode: 'time', type: 'date' }, '06:00', 'noon', ''],
    [{ ...options, type: 'select' }, 'Open', '', ''],
    [{ type: 'link' }, serializeLinkItems([link('one')]), '', ''],
    [{}, 'one\ntwo\nthree', 'x'.repeat(40_000), 'some words '.repeat(8)],
  ])
  const book = new excel.Workbook()
  await book.xlsx.load((await buildTableXlsx(table)) as never)
  const sheet = book.getWorksheet('Table')!
  const [first, second] = [sheet.getRow(2), sheet.getRow(3)]
  // The stored time has no zone and is compared as if it were in Greenwich, so the result doesn't
  // depend on the computer's zone.
  expect(first.getCell(1).value).toEqual(new Date('2024-02-29T13:05Z'))
  // The thirtieth of February doesn't exist and "noon" is no time, so both stay text. A bare time
  // falls on the day from which spreadsheets count.
  expect([second.getCell(1).value, first.getCell(2).value, second.getCell(2).value]).toEqual([
    '2026-02-30',
    new Date('1899-12-30T06:00Z'),
    'noon',
  ])
  expect(first.getCell(3).fill).toMatchObject({ fgColor: { argb: 'FFDBEAFE' } })
  expect(first.getCell(4).value).toMatchObject({ hyperlink: 'https://example.com/one', text: 'one' })
  expect(String(second.getCell(5).value)).toHaveLength(32_767)
  // Three lines of 26 make 78, and a field width of 700 divided by 7 makes 100.
  expect([first.height, sheet.getColumn(1).width]).toEqual([78, 100])
  // Programs show an error for days before their calendar, and cut off what is longer than its column.
  const third = sheet.getRow(4)
  // The 88 characters of the last text need two lines in a column 50 wide, hence 52.
  expect([third.getCell(1).value, third.height]).toEqual(['1850-05-01', 52])
  expect(sheet.views[0]).toMatchObject({ state: 'frozen', ySplit: 1 })
  expect(sheet.pageSetup).toMatchObject({ orientation: 'landscape', printTitlesRow: '1:1' })
})

test('a whole number in a spreadsheet has no dot at its end, a long one all its digits', async () => {
  const book = new excel.Workbook()
  const numbers = [2501, -99_999_999_999, 100_000_000_000, 0.5]
  await book.xlsx.load((await buildTableXlsx(tableOf([[{ type: 'number' }, ...numbers]]))) as never)
  const formats = numbers.map((_, index) => book.getWorksheet('Table')!.getCell(index + 2, 1).numFmt)
  // The general format is read back as undefined. It holds up to eleven digits, and the twelfth
  // switches to "0".
  expect(formats).toEqual([undefined, undefined, '0', '0.############'])
})

// Only the part after the last slash counts; in the third title that is a space, which trimming
// empties, so the fallback is used.
test.each([
  ['Q1: plan/draft.table', 'draft'],
  ['a*b', 'a_b'],
  [' / ', 'Export'],
])('%j is saved as %j', (title, name) => {
  expect(exportFileName(title)).toBe(name)
})
