import {
  assignOptionColors,
  cellOf,
  coerceCellValue,
  fieldOptionsOf,
  isSelectOrMultiSelect,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  mergeUniqueOptions,
  optionSpeller,
} from '../../shared/multi-table/index.ts'
import { type CellPosition, rowIndexOf, type ShownCells } from './grid-cells.ts'

export interface CellChange extends CellPosition {
  value: unknown
}

/**
 * Writes cells from outside, each by the rule of its field's type. Values that are no option yet become one. What can't
 * be written stays, and a table in which nothing changes is answered itself.
 */
export function writeCells(document: MultiTableDocument, changes: readonly CellChange[]): MultiTableDocument {
  const fields = new Map(document.fields.map(field => [field.id, field]))
  const byRow = new Map<string, CellChange[]>()
  for (const change of changes) {
    const { fieldId, rowId } = change
    if (!isWritable(fields.get(fieldId))) continue
    const ofRow = byRow.get(rowId)
    if (ofRow) ofRow.push(change)
    else byRow.set(rowId, [change])
  }
  const written = new Map<string, MultiTableCellValue[]>()
  const spellers = new Map(
    document.fields
      .filter(({ type }) => isSelectOrMultiSelect(type))
      .map(field => [field.id, optionSpeller(field)]),
  )
  let isChanged = false
  const rows = document.rows.map(row => {
    let next = row
    for (const { fieldId, value } of byRow.get(row.id) ?? []) {
      const read = coerceCellValue(fields.get(fieldId)!, value)
      const cell = spellers.get(fieldId)?.(read) ?? read
      const before = next
      next = withCellValue(next, fieldId, cell)
      if (next === before || cell === undefined) continue
      const ofField = written.get(fieldId)
      if (ofField) ofField.push(cell)
      else written.set(fieldId, [cell])
    }
    isChanged ||= next !== row
    return next
  })
  if (!isChanged) return document
  const extended = document.fields.map(field => extendFieldOptions(field, written.get(field.id) ?? []))
  // Everything that is drawn by the fields stays as long as they do.
  const hasNewOptions = extended.some((field, index) => field !== document.fields[index])
  return { ...document, fields: hasNewOptions ? extended : document.fields, rows }
}

function isWritable(field: MultiTableField | undefined): boolean {
  return field !== undefined && field.source.kind !== 'system'
}

/** The row itself when the cell holds the value already. */
export function withCellValue(
  row: MultiTableRow,
  fieldId: string,
  value: MultiTableCellValue | undefined,
): MultiTableRow {
  if (isSameValue(cellOf(row, fieldId), value)) return row
  if (value !== undefined) return { ...row, cells: { ...row.cells, [fieldId]: value } }
  const { [fieldId]: _emptied, ...cells } = row.cells
  return { ...row, cells }
}

export function isSameValue(
  one: MultiTableCellValue | undefined,
  other: MultiTableCellValue | undefined,
): boolean {
  if (!Array.isArray(one) || !Array.isArray(other)) return one === other
  return one.length === other.length && one.every((entry, index) => entry === other[index])
}

/** The field with every option that the values need. Other fields, and those that have them all, stay as they are. */
export function extendFieldOptions(
  field: MultiTableField,
  values: readonly MultiTableCellValue[],
): MultiTableField {
  if (!isSelectOrMultiSelect(field.type) || values.length === 0) return field
  const known = fieldOptionsOf(field)
  const options = mergeUniqueOptions(known, values.flat().map(String))
  if (options.length === known.length) return field
  return { ...field, optionColors: assignOptionColors(options, field.optionColors), options }
}

/** The first of the shown cells that is another one after a change, also with a record that has come back. */
export function firstChange(
  before: MultiTableDocument,
  after: MultiTableDocument,
  { fields, rows }: ShownCells,
): CellPosition | undefined {
  for (const row of after.rows) {
    const former = before.rows[rowIndexOf(before.rows, row.id)]
    if (former === row || (former && rowIndexOf(rows, row.id) === -1)) continue
    const changed = fields.find(({ id }) => !former || !isSameValue(cellOf(former, id), cellOf(row, id)))
    if (changed) return { fieldId: changed.id, rowId: row.id }
  }
  return undefined
}

export function countFilled({ rows }: MultiTableDocument, fieldId: string): number {
  return rows.filter(row => !['', 'false'].includes(String(cellOf(row, fieldId) ?? ''))).length
}
