import type { MultiTableCellValue } from './document.ts'
import type { MultiTableFieldType } from './field-types.ts'
import { mergeUniqueOptions } from './options.ts'

/** What the editor of a cell starts from: a list for multi-select fields, else text. */
export function cellValueForEditor(
  field: { type: MultiTableFieldType },
  value: MultiTableCellValue | undefined,
): string | string[] {
  if (value === undefined) return field.type === 'multi-select' ? [] : ''
  if (Array.isArray(value)) return value
  if (field.type === 'boolean') return value === true ? 'true' : ''
  return String(value)
}

/** The one rule by which a value from outside is stored in a cell. Undefined: the cell becomes empty. */
export function coerceCellValue(
  field: { type: MultiTableFieldType },
  value: unknown,
): MultiTableCellValue | undefined {
  if (field.type === 'multi-select') {
    const entries = mergeUniqueOptions(textsOf(value))
    return entries.length === 0 ? undefined : entries
  }
  if (value === undefined || value === null || value === '') return undefined
  if (field.type === 'number') return finiteNumber(value)
  if (field.type === 'boolean') {
    if (typeof value === 'boolean') return value
    return value === 'true' ? true : value === 'false' ? false : undefined
  }
  const text = String(value)
  // Blanks alone are no option, so a select cell that held them would make the whole table invalid.
  return text === '' || (field.type === 'select' && text.trim() === '') ? undefined : text
}

/** Reads a number as programs write it: "1e3", "0x1F". Blanks alone are 0. */
export function numberFromText(text: string): number | undefined {
  const number = Number(text)
  return Number.isFinite(number) ? number : undefined
}

/** The texts of a list, trimmed, without empty ones and without repeats in another letter case. */
export function normalizeStringList(value: unknown): string[] {
  return uniqueStringsOf(textsOf(value))
}

export function uniqueStringsOf(list: readonly unknown[]): string[] {
  const texts = new Map<string, string>()
  for (const text of textsOf(list)) {
    const trimmed = text.trim()
    const key = trimmed.toLowerCase()
    if (trimmed !== '' && !texts.has(key)) texts.set(key, trimmed)
  }
  return [...texts.values()]
}

function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : []
}

function finiteNumber(value: unknown): number | undefined {
  if (typeof value === 'string') return numberFromText(value)
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}
