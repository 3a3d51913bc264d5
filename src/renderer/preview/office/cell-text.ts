import type { CellValue } from 'exceljs'
import { format } from 'numfmt'

/** Days since the end of 1899, as spreadsheets count. The reader gives dates as if they were in the zone of Greenwich. */
const serialOf = (date: Date): number => date.getTime() / 86_400_000 + 25_569

/** What a cell holds besides the ways to write it. */
function plainValue(value: CellValue): boolean | number | string | undefined {
  if (value === null || value === undefined) return undefined
  if (value instanceof Date) return serialOf(value)
  if (typeof value !== 'object') return value
  if ('richText' in value) return value.richText.map(({ text }) => text).join('')
  if ('text' in value) return plainValue(value.text as CellValue)
  if ('error' in value) return String(value.error)
  return 'result' in value ? plainValue(value.result as CellValue) : undefined
}

/** A value as its format has it: 1234.5 with `#,##0.00 €` reads "1,234.50 €". */
export function cellText(value: CellValue, pattern: string | undefined): string {
  const plain = plainValue(value)
  if (plain === undefined) return ''
  if (typeof plain === 'boolean') return plain ? 'TRUE' : 'FALSE'
  try {
    return format(pattern || 'General', plain)
  } catch {
    // A format that somebody wrote wrong.
    return String(plain)
  }
}

export const isNumberCell = (value: CellValue): boolean => typeof plainValue(value) === 'number'
