import { isRecord, trimmedText } from '../unknown-values.ts'
import type { MultiTableCellValue, MultiTableField, MultiTableRow } from './document.ts'
import { FIELD_TYPES, type FieldType } from './field-types.ts'
import { optionKey } from './options.ts'
import type { ProblemList } from './problem-list.ts'

/**
 * Rows are checked by hand and kept as they are. They are nearly all of a table, and a schema library
 * copies every cell, which takes longer than reading the text.
 */
export function checkRows(
  value: unknown,
  fields: readonly MultiTableField[],
  shapes: ProblemList,
  rules: ProblemList,
): MultiTableRow[] {
  if (!Array.isArray(value)) {
    shapes.add('Expected a list of rows.', 'rows')
    return []
  }
  const columns = new Map(fields.map(field => [field.id, new Column(field)]))
  const ids = new Set<string>()
  return value.map((entry: unknown, index) => {
    const row = readRow(entry)
    if (typeof row === 'string') {
      shapes.add(row, 'rows', index)
      return { cells: {}, id: '' }
    }
    if (ids.has(row.id)) rules.add(`Duplicate row ID: ${row.id}`, 'rows')
    ids.add(row.id)
    const { cells } = row
    for (const fieldId in cells) {
      const column = columns.get(fieldId)
      if (!column) rules.add(`Unknown field ID: ${fieldId}`, 'rows')
      else if (!column.accepts(cells[fieldId]!)) {
        for (const message of column.problems(cells[fieldId]!)) rules.add(message, 'rows')
      }
    }
    return row
  })
}

/** The row when its shape is right, else what is wrong with it. Only a row with blanks around an id text is copied. */
function readRow(value: unknown): MultiTableRow | string {
  if (!isRecord(value)) return 'Expected a row.'
  for (const member in value) {
    if (member !== 'cells' && member !== 'id') return `Unrecognized key: "${member}"`
  }
  const id = readIdText(value.id)
  if (id === undefined) return 'Expected a row ID.'
  if (!isRecord(value.cells)) return 'Expected the cells of a row.'
  const cells = readCells(value.cells)
  if (cells === undefined) return 'Invalid cell value.'
  return id === value.id && cells === value.cells ? (value as unknown as MultiTableRow) : { cells, id }
}

function readCells(stored: Record<string, unknown>): Record<string, MultiTableCellValue> | undefined {
  let cells = stored
  for (const fieldId in stored) {
    const value = stored[fieldId]
    if (typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)) continue
    const entries = Array.isArray(value) ? readIdTexts(value) : undefined
    if (entries === undefined) return undefined
    if (entries === value) continue
    if (cells === stored) cells = { ...stored }
    cells[fieldId] = entries
  }
  return cells as Record<string, MultiTableCellValue>
}

function readIdTexts(values: readonly unknown[]): readonly unknown[] | undefined {
  const texts = values.map(readIdText)
  if (texts.includes(undefined)) return undefined
  return texts.every((text, index) => text === values[index]) ? values : texts
}

function readIdText(value: unknown): string | undefined {
  const text = trimmedText(value)
  return text === '' ? undefined : text
}

/** What the cells of one field may hold. */
class Column {
  readonly #type: MultiTableField['type']
  readonly #accepts: FieldType['accepts']
  /** Only of a column whose cells hold options. */
  readonly #optionKeys: ReadonlySet<string> | undefined
  /** The key of every text met so far: normalising a text takes far longer than finding it again. */
  readonly #keys = new Map<string, string>()

  constructor(field: MultiTableField) {
    const { accepts, options } = FIELD_TYPES[field.type]
    this.#type = field.type
    this.#accepts = accepts
    this.#optionKeys = options && new Set((field.options ?? []).map(optionKey))
  }

  accepts(value: MultiTableCellValue): boolean {
    if (!this.#accepts(value)) return false
    if (!this.#optionKeys || value === '') return true
    return Array.isArray(value)
      ? this.#invalidEntries(value).length === 0
      : this.#optionKeys.has(this.#keyOf(String(value)))
  }

  problems(value: MultiTableCellValue): string[] {
    if (!this.#accepts(value)) return [`Invalid ${this.#type} cell value.`]
    if (!Array.isArray(value)) return [`Unknown option: ${value}`]
    return this.#invalidEntries(value).map(entry => `Invalid ${this.#type} option: ${entry}`)
  }

  #invalidEntries(entries: readonly string[]): string[] {
    const keys = entries.map(entry => this.#keyOf(entry))
    return entries.filter(
      (_, index) => !this.#optionKeys?.has(keys[index]!) || keys.indexOf(keys[index]!) !== index,
    )
  }

  #keyOf(text: string): string {
    const known = this.#keys.get(text)
    if (known !== undefined) return known
    const key = optionKey(text)
    this.#keys.set(text, key)
    return key
  }
}
