/*
 * Builds tables of any length for benchmarks, with the same content on each run because cells are
 * worked out from the row number and not drawn at random. The field list is made once and shared
 * by the tables; only the rows are made anew for each call.
 */
import {
  assignOptionColors,
  createDefaultMultiTableDocument,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
} from '../src/shared/multi-table/index.ts'

const TYPES = ['text', 'number', 'select', 'date', 'multi-select', 'boolean', 'link'] as const
const OPTIONS = ['Open', 'In progress', 'Blocked', 'Resolved']

const fields = Array.from({ length: 20 }, (_, index): MultiTableField => {
  const type = TYPES[index % TYPES.length]!
  const hasOptions = type === 'select' || type === 'multi-select'
  return {
    id: `field-${index}`,
    name: `Field ${index}`,
    source: { kind: 'manual' },
    type,
    ...(hasOptions && { optionColors: assignOptionColors(OPTIONS), options: OPTIONS }),
  }
})

function cell(type: MultiTableField['type'], row: number): MultiTableCellValue {
  // Scatters the rows so that they do not come presorted: 7919 shares no factor with 10,000, so
  // the first 10,000 rows get different values. Row 1 gives 7919, hence 989.875, Resolved,
  // 2026-12-24 and false; row 2 gives 5838.
  const mixed = (row * 7919) % 10_000
  switch (type) {
    case 'number':
      return mixed / 8
    case 'select':
      return OPTIONS[mixed % 4]!
    case 'date':
      // Days stop at 28, so the date exists in any month.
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

/** A table with 20 fields of every sort. */
export function tableOf(rowCount: number): MultiTableDocument {
  const rows = Array.from({ length: rowCount }, (_, row) => ({
    cells: Object.fromEntries(fields.map(({ id, type }) => [id, cell(type, row)])),
    id: `row-${row}`,
  }))
  return { ...createDefaultMultiTableDocument(), fields, rows }
}
