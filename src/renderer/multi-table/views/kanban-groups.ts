import {
  cellOf,
  FIELD_TYPES,
  fieldOptionsOf,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
} from '../../../shared/multi-table/index.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import { extendFieldOptions } from '../cell-changes.ts'
import type { CellsByField } from '../editor-types.ts'

const DEFAULT_PRIORITY_OPTIONS = ['High', 'Medium', 'Low']
const DEFAULT_STATUS_OPTIONS = ['Open', 'In progress', 'Resolved']

export interface KanbanGroup {
  rows: MultiTableRow[]
  /** None for the records without a value. */
  value: string | undefined
}

export function kanbanGroupField(
  fields: readonly MultiTableField[],
  { groupByFieldId }: MultiTableView,
): MultiTableField | undefined {
  const groupable = fields.filter(({ type }) => FIELD_TYPES[type].isGroupable)
  return groupable.find(({ id }) => id === groupByFieldId) ?? groupable[0]
}

/** The columns that a board always has. */
export function kanbanGroupValues(field: MultiTableField): string[] {
  const options = fieldOptionsOf(field)
  if (options.length > 0) return options
  return field.role === 'priority' ? DEFAULT_PRIORITY_OPTIONS : DEFAULT_STATUS_OPTIONS
}

/**
 * A change that puts a card into a column of the board. A field without options shows columns all the same, which become
 * its options then: the others would be gone with the first card.
 */
export function fillBoardColumn(
  document: MultiTableDocument,
  cells: CellsByField,
  change: (document: MultiTableDocument) => MultiTableDocument,
): MultiTableDocument {
  const fields = document.fields.map(field =>
    cells[field.id] && fieldOptionsOf(field).length === 0
      ? extendFieldOptions(field, kanbanGroupValues(field))
      : field,
  )
  const withColumns = { ...document, fields }
  const changed = change(withColumns)
  return changed === withColumns ? document : changed
}

/** Further values follow in the order in which they occur, the records without one come last. */
export function groupRowsByValue(rows: readonly MultiTableRow[], field: MultiTableField): KanbanGroup[] {
  const groups = new Map<string, MultiTableRow[]>(kanbanGroupValues(field).map(value => [value, []]))
  const unassigned: MultiTableRow[] = []
  for (const row of rows) {
    const cell = cellOf(row, field.id)
    const value = trimmedText(cell)
    if (value === '') unassigned.push(row)
    else if (groups.has(value)) groups.get(value)!.push(row)
    else groups.set(value, [row])
  }
  const named = [...groups].map(([value, members]): KanbanGroup => ({ rows: members, value }))
  return unassigned.length > 0 ? [...named, { rows: unassigned, value: undefined }] : named
}
