/*
 * Takes texts as list files hold them through splitting and building, and checks the names, types
 * and values of the resulting columns. It also checks when a text is no list and when a table
 * counts as unused.
 */
import { expect, test } from 'vitest'
import { createDefaultMultiTableDocument } from '../../shared/multi-table/index.ts'
import { isNewTable, readSeparatedCells, tableFromList } from './pasted-list.ts'

const tableOf = (text: string) => {
  // Expects a text that can be split; one that cannot would fail here.
  const { fields, rows } = tableFromList(createDefaultMultiTableDocument(), readSeparatedCells(text)!)
  return {
    columns: fields.map(({ name, type }) => `${name}: ${type}`),
    records: rows.map(({ cells }) => fields.map(({ id }) => cells[id])),
  }
}

test('a list from a German spreadsheet becomes a table with its headings', () => {
  // Quoted values may hold the separator, quotes and line breaks. The fourth heading is empty, so
  // the column is named after its type, and the second "Name" gets a number.
  const list =
    '\ufeffName;Umsatz;Seit;;Name;Telefon;Aktiv\r\n' +
    '"Weber; ""Anna""";1.234,50;31.12.2026;x;Köln;\'+49 170;WAHR\r\n' +
    '"Zwei\nZeilen";2.500;01.02.2025;;Bonn;030 12;FALSCH\r\n'
  expect(tableOf(list)).toEqual({
    columns: [
      'Name: text',
      'Umsatz: number',
      'Seit: date',
      'Checkbox: boolean',
      'Name 2: text',
      'Telefon: text',
      'Aktiv: boolean',
    ],
    records: [
      ['Weber; "Anna"', 1234.5, '2026-12-31', true, 'Köln', '+49 170', true],
      ['Zwei\nZeilen', 2500, '2025-02-01', undefined, 'Bonn', '030 12', false],
    ],
  })
})

test('American values, and a list without headings', () => {
  // No value in the first line both has letters and breaks its column's kind, so it is a record.
  // "01234" begins with a zero and keeps its column text.
  expect(tableOf('Anna,a@x.org,"1,234.50",12/31/2026,01234\nBen,b@x.org,7,1/2/2026,99999')).toEqual({
    columns: ['Text: text', 'Text 2: text', 'Number: number', 'Date: date', 'Text 3: text'],
    records: [
      ['Anna', 'a@x.org', 1234.5, '2026-12-31', '01234'],
      ['Ben', 'b@x.org', 7, '2026-01-02', '99999'],
    ],
  })
  // "Mail" is known as a heading only because it lacks the @ that the value below it has.
  expect(tableOf('Name,Mail\nBen,b@x.org').columns).toEqual(['Name: text', 'Mail: text'])
})

test('a text is no list when its lines have different lengths, and a table no new one when it was used', () => {
  // Split at commas, the first line has three values and the second one.
  expect(readSeparatedCells('Dear Anna, dear Ben,\nhello')).toBeUndefined()
  const document = createDefaultMultiTableDocument()
  expect(isNewTable(document)).toBe(true)
  // The fields are still the default ones; a single filled cell is enough.
  expect(isNewTable({ ...document, rows: [{ cells: { 'field-text': 'a' }, id: '1' }] })).toBe(false)
})
