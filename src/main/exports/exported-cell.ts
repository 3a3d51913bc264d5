import {
  cellOf,
  FIELD_TYPES,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
} from '../../shared/multi-table/index.ts'

/** A cell as people read it outside the application. Spreadsheets know what numbers and checks are. */
export function exportedValue(
  field: MultiTableField,
  row: MultiTableRow,
): Exclude<MultiTableCellValue, string[]> {
  const value = cellOf(row, field.id) ?? ''
  const isPlain = field.type === 'number' || field.type === 'boolean'
  return isPlain && !Array.isArray(value) ? value : FIELD_TYPES[field.type].text(value)
}

/** Lets others have their turn now and then: a large table takes seconds, and calls of the page wait meanwhile. */
export async function forEachRow(
  { rows }: MultiTableDocument,
  write: (row: MultiTableRow, index: number) => void,
): Promise<void> {
  for (const [index, row] of rows.entries()) {
    write(row, index)
    if (index % 25 === 24) await new Promise(setImmediate)
  }
}
