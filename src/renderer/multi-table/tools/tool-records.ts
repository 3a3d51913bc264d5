import {
  coerceCellValue,
  createPrefixedId,
  holdsList,
  isSelectOrMultiSelect,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  optionSpeller,
} from '../../../shared/multi-table/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { extendFieldOptions, withCellValue } from '../cell-changes.ts'
import { createdTimeCells } from '../row-changes.ts'
import { withFileData } from './file-data.ts'
import type { Members } from './tool-arguments.ts'

/** Cells by the names of their columns, or by their ids. */
export interface NamedCells {
  cells: { field: MultiTableField; value: unknown }[]
  unknown: string[]
  /** Names that more than one column has. */
  ambiguous: string[]
}

export function readNamedCells(fields: readonly MultiTableField[], row: Members): NamedCells {
  const named: NamedCells = { ambiguous: [], cells: [], unknown: [] }
  for (const [name, value] of Object.entries(row)) {
    const byName = fields.filter(field => field.name === name)
    const field = byName.length === 1 ? byName[0] : fields.find(({ id }) => id === name)
    if (field) named.cells.push({ field, value })
    else (byName.length > 1 ? named.ambiguous : named.unknown).push(name)
  }
  return named
}

export function cellError({ field, value }: NamedCells['cells'][number]): string | undefined {
  if (field.source.kind === 'system') return `${field.name} is a read-only system field.`
  if (Array.isArray(value) && !holdsList(field.type)) {
    return `${field.name} does not accept an array value.`
  }
  return undefined
}

export interface WrittenCells {
  fields: MultiTableField[]
  /** Columns that take no such value: the record has none there now. */
  refusedBy: string[]
  row: MultiTableRow
}

/** Writes one record's cells, and makes options of values that are none yet. */
export function writeNamedCells(
  document: MultiTableDocument,
  row: MultiTableRow,
  cells: NamedCells['cells'],
): WrittenCells {
  let { fields } = document
  const refusedBy: string[] = []
  let written = row
  for (const { field, value } of cells) {
    const column = fields.find(({ id }) => id === field.id) ?? field
    // One text for a list is a list of one.
    const given = holdsList(field.type) && typeof value === 'string' ? [value] : value
    const read = coerceCellValue(field, withFileData(document, field, given))
    const cell = isSelectOrMultiSelect(field.type) ? optionSpeller(column)(read) : read
    written = withCellValue(written, field.id, cell)
    if (cell === undefined) {
      if (value !== null && String(value).trim() !== '') refusedBy.push(field.name)
      continue
    }
    fields = fields.map(other => (other.id === field.id ? extendFieldOptions(other, [cell]) : other))
  }
  return { fields, refusedBy, row: written }
}

export type AppendedRows =
  { document: MultiTableDocument; refusedBy: string[]; rowIds: string[] } | { error: string; index: number }

/** Adds all records or none. Names that no column has become text columns. */
export function appendNamedRows(document: MultiTableDocument, given: readonly unknown[]): AppendedRows {
  let extended = document
  const rows: MultiTableRow[] = []
  const refusedBy = new Set<string>()
  for (const [index, row] of given.entries()) {
    if (!isRecord(row)) return { error: 'row must be an object.', index }
    const { id: _id, ...values } = row
    extended = addMissingTextColumns(extended, readNamedCells(extended.fields, values).unknown)
    const { ambiguous, cells } = readNamedCells(extended.fields, values)
    if (ambiguous[0] !== undefined) {
      const error = `More than one column is named: ${ambiguous[0]}. Rename one of them so the value has one place to go.`
      return { error, index }
    }
    const error = cells.map(cellError).find(text => text !== undefined)
    if (error !== undefined) return { error, index }
    const created = { cells: createdTimeCells(extended.fields), id: createPrefixedId('row') }
    const written = writeNamedCells(extended, created, cells)
    extended = { ...extended, fields: written.fields }
    rows.push(written.row)
    for (const name of written.refusedBy) refusedBy.add(name)
  }
  return {
    document: { ...extended, rows: [...document.rows, ...rows] },
    refusedBy: [...refusedBy],
    rowIds: rows.map(({ id }) => id),
  }
}

function addMissingTextColumns(document: MultiTableDocument, names: readonly string[]): MultiTableDocument {
  if (names.length === 0) return document
  const added = names.map(
    (name): MultiTableField => ({
      id: createPrefixedId('field'),
      name,
      source: { kind: 'manual' },
      type: 'text',
    }),
  )
  return { ...document, fields: [...document.fields, ...added] }
}
