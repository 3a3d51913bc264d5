import type { MultiTableDocument } from '../../shared/multi-table/index.ts'
import { exportedValue, forEachRow } from './exported-cell.ts'

/** Spreadsheet programs take a text for a formula when it begins like one. */
const LIKE_A_FORMULA = /^\s*[=+\-@\t\r]/

/** With the mark by which those programs know the encoding. */
export async function buildTableCsv(document: MultiTableDocument): Promise<string> {
  const lines = [document.fields.map(({ name }) => csvText(name))]
  await forEachRow(document, row => {
    lines.push(document.fields.map(field => csvText(exportedValue(field, row))))
  })
  return `\ufeff${lines.map(line => `${line.join(',')}\r\n`).join('')}`
}

function csvText(value: string | number | boolean): string {
  const text = typeof value === 'string' && LIKE_A_FORMULA.test(value) ? `'${value}` : String(value)
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
