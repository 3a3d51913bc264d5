import {
  createDefaultMultiTableDocument,
  createPrefixedId,
  deleteMultiTableField,
  type MultiTableDocument,
  type MultiTableField,
} from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import { type CellTexts, placePastedCells, readCells } from './clipboard-cells.ts'
import { createField } from './field-changes.ts'
import { pasteReader } from './pasted-values.ts'

/** A list that is brought from elsewhere into a table that nobody has used yet. */

const NEW_FIELDS = JSON.stringify(createDefaultMultiTableDocument().fields)

export function isNewTable({ fields, rows }: MultiTableDocument): boolean {
  return rows.every(({ cells }) => Object.keys(cells).length === 0) && JSON.stringify(fields) === NEW_FIELDS
}

/** Before what looks like a formula, programs that write such files put a mark, as this one does. */
const KEPT_FROM_FORMULAS = /^'(?=\s*[=+\-@])/

/** The cells of a text whose lines have their values between commas or semicolons, as files of lists do. */
export function readSeparatedCells(text: string): CellTexts | undefined {
  for (const separator of [';', ',']) {
    const lines = readCells(text, separator)
    const width = lines[0]?.length ?? 0
    if (width > 1 && lines.length > 1 && lines.every(({ length }) => length === width))
      return lines.map(line => line.map(cell => cell.replace(KEPT_FROM_FORMULAS, '')))
  }
  return undefined
}

/** The list instead of what the table holds. Its columns are called by its headings, and hold what stands below these. */
export function tableFromList(document: MultiTableDocument, cells: CellTexts): MultiTableDocument {
  const width = cells.reduce((most, { length }) => Math.max(most, length), 0)
  const [first = [], ...others] = cells
  const columnsOf = (lines: CellTexts) =>
    Array.from({ length: width }, (_, index) => fieldFor(lines.map(line => line[index] ?? '')))
  const isHeading = ({ fits }: ListColumn, index: number) =>
    /\p{L}/u.test(first[index] ?? '') && !fits(first[index]!)
  const hasHeadings = columnsOf(others).some(isHeading)
  const lines = hasHeadings ? others : cells
  const names = new Set<string>()
  const fields = columnsOf(lines).map(({ field }, index) => {
    const heading = hasHeadings ? (first[index] ?? '').replace(/\s+/g, ' ').trim() : ''
    const name = unusedName(heading || field.name, names)
    names.add(name)
    return { ...field, name }
  })
  const rows = lines.map(() => ({ cells: {}, id: createPrefixedId('row') }))
  const emptied = document.fields.reduce((table, { id }) => deleteMultiTableField(table, id), document)
  const start = { fieldId: fields[0]?.id ?? '', rowId: rows[0]?.id ?? '' }
  return writeCells({ ...emptied, fields, rows }, placePastedCells(lines, start, { fields, rows }).changes)
}

function unusedName(name: string, used: ReadonlySet<string>): string {
  let number = 2
  let unused = name
  while (used.has(unused)) unused = `${name} ${number++}`
  return unused
}

interface ListColumn {
  field: MultiTableField
  /** Tells a value from a heading. Anything may stand in a column of text. */
  fits: (text: string) => boolean
}

/** What every value must look like, beside being read: a telephone number is no amount, and "3-4" no day. */
const KINDS: readonly [pattern: RegExp, ...field: Parameters<typeof newField>][] = [
  [/^(?!\+|-?0\d|.*\d{16})/, 'number'],
  [/\b(?:19|20)\d\d\b/, 'date'],
  [/\b(?:19|20)\d\d\b/, 'date', { dateFormat: 'day-first' }],
  [/^/, 'boolean'],
  [/^https?:\/\/\S+$/i, 'link'],
]

const newField = (type: MultiTableField['type'], more: Partial<MultiTableField> = {}): MultiTableField => ({
  ...createField(type),
  ...more,
})

function fieldFor(texts: readonly string[]): ListColumn {
  const values = texts.filter(text => text.trim() !== '')
  for (const [pattern, ...kind] of KINDS) {
    const field = newField(...kind)
    // Days in another order make another column, which shows and reads them like that from then on.
    const read = pasteReader(field, field.type === 'date' ? [] : values)
    const fits = (text: string) => pattern.test(text.trim()) && !read(text).isLost
    if (values.length > 0 && values.every(fits)) return { field, fits }
  }
  const areAddresses = values.length > 0 && values.every(text => text.includes('@'))
  return { field: newField('text'), fits: text => !areAddresses || text.includes('@') }
}
