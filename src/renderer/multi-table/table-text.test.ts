import { expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  serializeMultiTableDocument,
  storableMultiTableDocument,
} from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import {
  EmbeddedTableWriter,
  readTableText,
  tableFilePieces,
  tableTaskPieces,
  WrittenRows,
} from './table-text.ts'

const created = createDefaultMultiTableDocument()
const tags = {
  id: 'tags',
  name: 'Tags',
  optionColors: {},
  options: [],
  source: { kind: 'manual' },
  type: 'multi-select',
} as const
const filled = writeCells({ ...created, fields: [...created.fields, { ...tags, options: [] }] }, [
  { fieldId: 'field-text', rowId: 'row-blank', value: 'A\n"b"' },
  { fieldId: 'tags', rowId: 'row-blank', value: ['x', 'y'] },
])

test('what is written is read again, and an invalid table is not written', () => {
  for (const document of [created, filled, { ...filled, rows: [] }]) {
    expect(readTableText(tableFilePieces(document).join(''))).toEqual(document)
    expect(readTableText(tableTaskPieces(document).join(''))).toEqual(document)
  }
  const broken = { ...filled, rows: [{ cells: { gone: 'x' }, id: 'row' }] }
  expect(() => tableFilePieces(broken)).toThrow('Unknown field ID: gone')
})

test('a long table is written as a whole, whatever was written of it before', () => {
  const rows = Array.from({ length: 600 }, (_, index) => ({
    cells: { 'field-text': `"rows": [] ${index}`, tags: ['x'] },
    id: `row-${index}`,
  }))
  const long = { ...filled, rows }
  const edited = writeCells(long, [{ fieldId: 'field-text', rowId: 'row-300', value: 'new' }])
  const written = new WrittenRows()
  for (const _step of written.prepare(long));
  const embedded = new EmbeddedTableWriter()
  for (const document of [long, edited, { ...edited, rows: edited.rows.slice(1) }, { ...long, rows: [] }]) {
    const envelope = { type: 'table', version: 1, document: storableMultiTableDocument(document) }
    expect(tableFilePieces(document, written).join('')).toBe(`${JSON.stringify(envelope, null, 2)}\n`)
    expect(embedded.write(document)).toBe(serializeMultiTableDocument(document))
  }
})

test.each([
  ['nothing', undefined],
  ['the data of a new Task', '{}'],
  ['a new file', '{ "type": "table", "version": 1 }'],
])('%s is a new table', (_, text) => {
  expect(readTableText(text)).toEqual(created)
})

test('a table without its envelope is read, and anything else is refused', () => {
  expect(readTableText(serializeMultiTableDocument(filled))).toEqual(filled)
  for (const text of [
    '',
    '[]',
    'null',
    '"table"',
    '{ "a": 1 }',
    '{ "document": {} }',
    '{ "type": "canvas" }',
  ])
    expect(() => readTableText(text), text).toThrow('It holds no table')
})
