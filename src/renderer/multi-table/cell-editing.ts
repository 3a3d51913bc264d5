import type { MultiTableField, MultiTableRow } from '../../shared/multi-table/index.ts'
import type { EditableCellValue } from './editor-types.ts'
import { type CellPosition, isSameCell } from './grid-cells.ts'

export interface CellEdit {
  cell: CellPosition
  draftValue: EditableCellValue
  originalValue: EditableCellValue
  /** Of a field that has options: with those that are made or deleted in the cell. */
  draftOptions?: readonly string[]
  originalOptions?: readonly string[]
  /** Why something else is stored than what was typed. */
  problem?: string
  /** The column as it was when the cell was opened, and all records. */
  field: MultiTableField
  rows: readonly MultiTableRow[]
  /** The key that opened the cell. */
  typeAhead?: string
  /** What an input method has composed so far. The cell's own editor comes after that. */
  composed?: string
  /** Another one for each edit. */
  id: number
}

let lastId = 0

/** The same edit when the cell is open already. */
export function beginEdit(
  current: CellEdit | undefined,
  edit: Omit<CellEdit, 'draftOptions' | 'id' | 'originalOptions'>,
): CellEdit {
  if (current && isSameCell(current.cell, edit.cell)) return current
  const { options } = edit.field
  return { ...edit, draftOptions: options, id: ++lastId, originalOptions: options }
}

export function sameOptionLists(one?: readonly string[], other?: readonly string[]): boolean {
  if (one === other) return true
  return one?.length === other?.length && one!.every((option, index) => option === other![index])
}
