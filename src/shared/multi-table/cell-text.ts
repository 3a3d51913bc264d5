import { linkItemsToReadableText } from './attachment-list.ts'
import { normalizeStringList, numberFromText } from './cell-value.ts'
import type { MultiTableCellValue, MultiTableField } from './document.ts'
import { isLinkFieldType } from './field-types.ts'

/** The text that the search and text conditions look at. */
export function cellSearchText(field: MultiTableField, value: MultiTableCellValue): string {
  if (isLinkFieldType(field.type)) return typeof value === 'string' ? linkItemsToReadableText(value) : ''
  return cellValueText(field.type === 'multi-select' ? normalizeStringList(value) : value)
}

export function cellValueText(value: MultiTableCellValue): string {
  return Array.isArray(value) ? value.join(' ') : String(value)
}

/** Unlike options, what the user searches for is lower-cased by the rules of their language. */
export function normalizeSearchText(text: string): string {
  return text.trim().toLocaleLowerCase()
}

export function isTruthyText(text: string): boolean {
  return text === 'true' || text === '1' || text.toLowerCase() === 'yes'
}

/** A number that was written out; blanks alone are none. */
export function parseNumberText(text: string): number | undefined {
  return text.trim() === '' ? undefined : numberFromText(text)
}
