import {
  cellOf,
  isLinkFieldType,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  parseLinkItems,
} from '../../shared/multi-table/index.ts'

/** A cell as people read it outside the application: of files and links their names. */
export function exportedValue(
  field: MultiTableField,
  row: MultiTableRow,
): Exclude<MultiTableCellValue, string[]> {
  const value = cellOf(row, field.id) ?? ''
  if (Array.isArray(value)) return value.join(', ')
  if (!isLinkFieldType(field.type) || typeof value !== 'string') return value
  return parseLinkItems(value)
    .map(({ name }) => name)
    .join(', ')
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
