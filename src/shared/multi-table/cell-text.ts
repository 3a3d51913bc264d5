import type { MultiTableCellValue, MultiTableField } from './document.ts'
import { FIELD_TYPES } from './field-types.ts'

/** The text that the search and text conditions look at. */
export function cellSearchText(field: Pick<MultiTableField, 'type'>, value: MultiTableCellValue): string {
  const { searchText, text } = FIELD_TYPES[field.type]
  return (searchText ?? text)(value)
}

export function cellValueText(value: MultiTableCellValue): string {
  return Array.isArray(value) ? value.join(' ') : String(value)
}

/** Unlike options, what the user searches for is lower-cased by the rules of their language. */
export function normalizeSearchText(text: string): string {
  return text.trim().toLocaleLowerCase()
}
