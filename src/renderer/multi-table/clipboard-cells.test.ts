/*
 * Follows texts from the clipboard into cells and back. Most cases go through paste, which places
 * one text per row in a single column, applies the changes to a document and reports the values,
 * the column and the number of lost texts. The others check how plain text is cut into cells, and
 * that a copied HTML table gives back what went into it.
 */
import { expect, test } from 'vitest'
import { type MultiTableField, parseLinkItems, serializeLinkItems } from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import { formatCopiedTable, parsePastedCells, parsePastedTable, placePastedCells } from './clipboard-cells.ts'

/**
 * The type serves as id and name, too, so a column is told by its type alone.
 */
const field = (type: MultiTableField['type'], more: Partial<MultiTableField> = {}): MultiTableField => ({
  id: type,
  name: type,
  source: { kind: 'manual' },
  type,
  ...more,
})

const options = { optionColors: { open: 'rose' as const }, options: ['Open'] }

/** What the cells of a column hold after a paste, and how many texts were lost. */
function paste(column: MultiTableField, ...texts: string[]) {
  // The rows start without cells, so an undefined value afterwards means that nothing was written
  // there.
  const rows = texts.map((_, index) => ({ cells: {}, id: `${index}` }))
  const shown = { fields: [column], rows }
  const start = { fieldId: column.id, rowId: '0' }
  const cells = texts.map(text => [text])
  const { changes, lostCount } = placePastedCells(cells, start, shown)
  // The changes are applied to a whole document, because a paste can also add options to the
  // column, which the returned field shows.
  const document = writeCells({ ...shown, fields: [column], title: '', version: 3, views: [] }, changes)
  return { field: document.fields[0]!, lostCount, values: document.rows.map(row => row.cells[column.id]) }
}

// A lone dot before three digits can be read both ways: 1.234 alone is a decimal, but 1.234 € is a
// thousand and more. Parentheses mean a negative amount, and a unit that is no currency, as in
// 12px, makes the text no number.
test.each([
  ['$1,200.00', 1200],
  ['1200 €', 1200],
  ['1.200,50 €', 1200.5],
  ['1.234 €', 1234],
  ['1.234', 1.234],
  ['EUR 12', 12],
  ['−$5', -5],
  ['(1,234.50)', -1234.5],
  ['1 234 567', 1_234_567],
  ['0,5', 0.5],
  ['45%', 45],
  ['1e3', 1000],
  ['12px', undefined],
  ['1,23,4', undefined],
])('%s pasted as a number is %s', (text, number) => {
  expect(paste(field('number'), text)).toMatchObject({
    lostCount: number === undefined ? 1 : 0,
    values: [number],
  })
})

// A line break at the end closes the last row and opens none, so a and two breaks are two rows.
// Quotes count only when they enclose a whole cell: an unclosed one, or the inch mark in 5" pipe,
// is a plain character.
test.each([
  [
    '\ufeffA\tB\r\nC\t\r\n',
    [
      ['A', 'B'],
      ['C', ''],
    ],
  ],
  ['"two\nlines"\t"a ""b"""\n"word"', [['two\nlines', 'a "b"'], ['"word"']]],
  ['"open\nend', [['"open'], ['end']]],
  ['5" pipe\t6"\n', [['5" pipe', '6"']]],
  ['a\n\n', [['a'], ['']]],
  ['', []],
])('the plain text %j has the cells %j', (text, cells) => {
  expect(parsePastedCells(text)).toEqual(cells)
})

// 03/04/2026 alone is ambiguous, but 16/09/2026 beside it can only have the day first, and that
// settles both. Such evidence outweighs the column's format, which decides when there is none.
test.each([
  ['days first', {}, ['03/04/2026', '16/09/2026'], ['2026-04-03', '2026-09-16']],
  ['months first', { dateFormat: 'day-first' }, ['3/4/2026', '9/16/2026'], ['2026-03-04', '2026-09-16']],
  ['as the column shows them', { dateFormat: 'day-first' }, ['3/4/2026'], ['2026-04-03']],
] as const)('dates are read %s when the others of their column are', (_, column, texts, days) => {
  expect(paste(field('date', column), ...texts).values).toEqual(days)
})

test('a box is ticked by what a ticked one is copied as, and other words are lost', () => {
  const { lostCount, values } = paste(field('boolean'), 'true', 'false', 'x', 'ja')
  expect([values, lostCount]).toEqual([[true, false, undefined, undefined], 2])
})

test('a pasted address is a link, and a word is counted as lost', () => {
  const texts = ['www.acme.com', 'https://acme.com/a', 'soon', '', 'Our plan https://acme.com/b']
  const { lostCount, values } = paste(field('link'), ...texts)
  // A lost or empty text leaves no value, and String would make the word undefined of it.
  const links = values.map(value => parseLinkItems(String(value ?? ''))[0])
  const addresses = [
    'https://www.acme.com/',
    'https://acme.com/a',
    undefined,
    undefined,
    'https://acme.com/b',
  ]
  expect(links.map(link => link?.url)).toEqual(addresses)
  expect(links[4]?.name).toBe('Our plan')
  // Only the word soon is lost; the empty text had nothing to lose.
  expect(lostCount).toBe(1)
})

test('another letter case is the same option, and a new one keeps its first spelling', () => {
  const pasted = paste(field('select', options), 'open', 'Later', 'LATER')
  expect(pasted.values).toEqual(['Open', 'Later', 'Later'])
  expect(pasted.field.options).toEqual(['Open', 'Later'])
  expect(paste(field('multi-select', options), 'OPEN, x').values).toEqual([['Open', 'x']])
  // This option has a comma of its own, so it has to be recognised before the text is split at
  // commas.
  const places = { optionColors: { 'bonn, west': 'rose' as const }, options: ['Bonn, west'] }
  expect(paste(field('multi-select', places), 'a, bonn, west,Bonn').values).toEqual([
    ['a', 'Bonn, west', 'Bonn'],
  ])
})

test('copied links are read by their names elsewhere, and come back whole', () => {
  const list = serializeLinkItems([
    { id: '1', name: 'A & B', type: 'link', url: 'https://a.org/?x="1"' },
    { id: '2', name: 'b.png', type: 'file', url: 'data:image/png;base64,AAAA' },
  ])
  const html = formatCopiedTable([[list, 'a\nb']], [field('link'), field('text')])
  const page = new DOMParser().parseFromString(html, 'text/html')
  expect(page.querySelector('td')!.textContent).toBe('A & B, b.png')
  // The page's address parser writes quotes in a query as %22, so this also shows that they didn't
  // end the attribute early.
  expect(page.querySelector('a')!.href).toBe('https://a.org/?x=%221%22')
  expect(parsePastedTable(html)).toEqual([[list, 'a\nb']])
  // A text column takes only the names, without addresses or file data.
  expect(paste(field('text'), list).values).toEqual(['A & B, b.png'])
})
