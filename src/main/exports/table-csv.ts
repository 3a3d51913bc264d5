import {
  cellOf,
  isLinkFieldType,
  linkDisplayName,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  parseLinkItems,
} from '../../shared/multi-table/index.ts'
import { exportedValue, forEachRow } from './exported-cell.ts'

/** Spreadsheet programs take a text for a formula when it begins like one. */
const LIKE_A_FORMULA = /^\s*[=+\-@\t\r]/

/** With the mark by which those programs know the encoding. */
export async function buildTableCsv(document: MultiTableDocument): Promise<string> {
  const lines = [document.fields.map(({ name }) => csvText(name))]
  await forEachRow(document, row => {
    lines.push(
      document.fields.map(field =>
        csvText(linkText(field, cellOf(row, field.id)) ?? exportedValue(field, row)),
      ),
    )
  })
  return `\ufeff${lines.map(line => `${line.join(',')}\r\n`).join('')}`
}

/** A link alone in its cell is told with its address, which nothing else in the file knows. */
function linkText({ type }: MultiTableField, value: MultiTableCellValue | undefined): string | undefined {
  const [item, ...others] = isLinkFieldType(type) && typeof value === 'string' ? parseLinkItems(value) : []
  if (!item || others.length > 0 || !/^https?:\/\//i.test(item.url) || !URL.canParse(item.url))
    return undefined
  const { name, url } = item
  const isNamed = ![url, new URL(url).host, linkDisplayName(url)].includes(name)
  return isNamed ? `${name} ${url}` : url
}

function csvText(value: string | number | boolean): string {
  const text = typeof value === 'string' && LIKE_A_FORMULA.test(value) ? `'${value}` : String(value)
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
