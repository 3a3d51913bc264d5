import { test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  filterMultiTableRows,
  type MultiTableCellValue,
  type MultiTableField,
  parseMultiTableDocument,
  serializeMultiTableDocument,
  sortMultiTableRows,
} from '../src/shared/multi-table/index.ts'
import { compare, medianTime, within } from './figures.ts'

const TYPES = ['text', 'number', 'select', 'date', 'multi-select', 'boolean', 'link'] as const
const OPTIONS = ['Open', 'In progress', 'Blocked', 'Resolved']

const fields = Array.from({ length: 20 }, (_, index): MultiTableField => {
  const type = TYPES[index % TYPES.length]!
  const options = type === 'select' || type === 'multi-select' ? { options: OPTIONS } : {}
  return { id: `field-${index}`, name: `Field ${index}`, source: { kind: 'manual' }, type, ...options }
})

function cell(type: MultiTableField['type'], row: number): MultiTableCellValue {
  const mixed = (row * 7919) % 10_000
  switch (type) {
    case 'number':
      return mixed / 8
    case 'select':
      return OPTIONS[mixed % 4]!
    case 'date':
      return `2026-${String((mixed % 12) + 1).padStart(2, '0')}-${String((mixed % 28) + 1).padStart(2, '0')}`
    case 'multi-select':
      return [OPTIONS[mixed % 4]!, OPTIONS[(mixed + 1) % 4]!]
    case 'boolean':
      return mixed % 2 === 0
    case 'link':
      return `{"items":[{"id":"link-${mixed}","name":"Page ${mixed}","type":"link","url":"https://example.com/${mixed}"}]}`
    default:
      return `Record ${mixed} of the list`
  }
}

const rows = Array.from({ length: 10_000 }, (_, row) => ({
  cells: Object.fromEntries(fields.map(({ id, type }) => [id, cell(type, row)])),
  id: `row-${row}`,
}))
const text = serializeMultiTableDocument({ ...createDefaultMultiTableDocument(), fields, rows, views: [] })

test('reads a table of 10,000 rows and 20 fields', async () => {
  const ours = await medianTime(15, () => parseMultiTableDocument(text))
  const baseline = await medianTime(15, () => JSON.parse(text))
  compare('Parse and validate a table', { ours, baseline, limit: 2 })
})

test('filters, searches and sorts it', async () => {
  const conditions = [
    { fieldId: 'field-2', id: 'a', operator: 'not-equals', value: 'blocked' },
    { fieldId: 'field-3', id: 'b', operator: 'after', value: '2026-02-01' },
  ]
  const sorts = [
    { desc: false, fieldId: 'field-2' },
    { desc: true, fieldId: 'field-0' },
  ]
  const ms = await medianTime(9, () => {
    filterMultiTableRows(rows, fields, '', conditions)
    filterMultiTableRows(rows, fields, 'found nowhere', [])
    sortMultiTableRows(rows, fields, sorts)
  })
  within('Filter, search and sort a table', ms, 300)
})
