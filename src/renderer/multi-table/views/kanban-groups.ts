import {
  cellOf,
  FIELD_TYPES,
  fieldOptionsOf,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
} from '../../../shared/multi-table/index.ts'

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

/** Further values follow in the order in which they occur, the records without one come last. */
export function groupRowsByValue(rows: readonly MultiTableRow[], field: MultiTableField): KanbanGroup[] {
  const groups = new Map<string, MultiTableRow[]>(kanbanGroupValues(field).map(value => [value, []]))
  const unassigned: MultiTableRow[] = []
  for (const row of rows) {
    const cell = cellOf(row, field.id)
    const value = typeof cell === 'string' ? cell.trim() : ''
    if (value === '') unassigned.push(row)
    else if (groups.has(value)) groups.get(value)!.push(row)
    else groups.set(value, [row])
  }
  const named = [...groups].map(([value, members]): KanbanGroup => ({ rows: members, value }))
  return unassigned.length > 0 ? [...named, { rows: unassigned, value: undefined }] : named
}
