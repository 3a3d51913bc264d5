import type { CellValue } from 'exceljs'
import { expect, it } from 'vitest'
import { cellText } from './cell-text.ts'

it.each<[CellValue, string | undefined, string]>([
  [1234.5, '#,##0.00 €', '1,234.50 €'],
  [0.256, '0.0%', '25.6%'],
  [new Date(Date.UTC(2026, 4, 17)), 'yyyy-mm-dd', '2026-05-17'],
  [{ formula: 'A1*2', result: 0.1 }, undefined, '0.1'],
  [{ error: '#DIV/0!' }, '0.00', '#DIV/0!'],
  [{ richText: [{ text: 'one ' }, { text: 'two' }] }, undefined, 'one two'],
  [{ hyperlink: 'https://example.com', text: 'site' }, undefined, 'site'],
  [true, undefined, 'TRUE'],
  [5, '[wrong', '5'],
  [null, '0', ''],
])('writes %j with the format %s as %s', (value, pattern, text) => {
  expect(cellText(value, pattern)).toBe(text)
})
