import type { MultiTableRow } from '../../shared/multi-table/index.ts'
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
  /** All records as they were when it was opened. */
  rows: readonly MultiTableRow[]
  /** The key that opened the cell. */
  typeAhead?: string
  /** Another one for each edit. */
  id: number
}

let lastId = 0

/** The same edit when the cell is open already. */
export function beginEdit(
  current: CellEdit | undefined,
  {
    options,
    ...edit
  }: Omit<CellEdit, 'draftOptions' | 'id' | 'originalOptions'> & {
    options: readonly string[] | undefined
  },
): CellEdit {
  if (current && isSameCell(current.cell, edit.cell)) return current
  return { ...edit, draftOptions: options, id: ++lastId, originalOptions: options }
}

export function sameOptionLists(one?: readonly string[], other?: readonly string[]): boolean {
  if (one === other) return true
  return one?.length === other?.length && one!.every((option, index) => option === other![index])
}
