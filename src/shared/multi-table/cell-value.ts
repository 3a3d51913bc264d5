import type { MultiTableCellValue } from './document.ts'
import { FIELD_TYPES, holdsList, type MultiTableFieldType } from './field-types.ts'

/** What the editor of a cell starts from: a list where cells hold one, else text. */
export function cellValueForEditor(
  field: { type: MultiTableFieldType },
  value: MultiTableCellValue | undefined,
): string | string[] {
  if (value === undefined) return holdsList(field.type) ? [] : ''
  if (Array.isArray(value)) return value
  if (field.type === 'boolean') return value === true ? 'true' : ''
  return String(value)
}

/** The one rule by which a value from outside is stored in a cell. Undefined: the cell becomes empty. */
export function coerceCellValue(
  field: { type: MultiTableFieldType },
  value: unknown,
): MultiTableCellValue | undefined {
  return FIELD_TYPES[field.type].read(value)
}
