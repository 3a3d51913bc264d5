import type { MultiTableField, MultiTableRow } from '../../shared/multi-table/index.ts'

export interface CellPosition {
  fieldId: string
  rowId: string
}

/** A rectangle of cells, from the one where the selection began to the one that it was extended to. */
export interface CellRange {
  anchor: CellPosition
  focus: CellPosition
  /** Nobody went to its end: the grid stays where it is scrolled to. */
  isInPlace?: true
}

/** What the grid shows, in its order. Keys and ranges go by it. */
export interface ShownCells {
  fields: readonly MultiTableField[]
  rows: readonly MultiTableRow[]
}

export interface SelectionBounds {
  startRowIndex: number
  endRowIndex: number
  startFieldIndex: number
  endFieldIndex: number
}

export function gridCellKey({ fieldId, rowId }: CellPosition): string {
  return `${rowId}:${fieldId}`
}

export function isSameCell(one: CellPosition | undefined, other: CellPosition | undefined): boolean {
  return one?.fieldId === other?.fieldId && one?.rowId === other?.rowId
}

const INDICES = new WeakMap<readonly MultiTableRow[], Map<string, number>>()

/** The place of a record in a list, or -1. The list is read once: holding an arrow key asks for every record. */
export function rowIndexOf(rows: readonly MultiTableRow[], rowId: string): number {
  let indices = INDICES.get(rows)
  if (!indices) {
    indices = new Map(rows.map(({ id }, index) => [id, index]))
    INDICES.set(rows, indices)
  }
  return indices.get(rowId) ?? -1
}

/**
 * The records of a view while a cell is open. Whatever others change meanwhile, those that were shown stay where they
 * are: who goes on typing must not find another one under the keys. What is new comes last until the edit ends.
 */
export function heldRows(
  before: readonly MultiTableRow[],
  now: MultiTableRow[],
  all: readonly MultiTableRow[],
): MultiTableRow[] {
  if (before === now) return now
  const added = now.filter(({ id }) => rowIndexOf(before, id) === -1)
  return [...before.map(row => all[rowIndexOf(all, row.id)] ?? row), ...added]
}

/** Its columns likewise. The one that is written in takes another name, and else stays what it was. */
export function heldFields(
  before: readonly MultiTableField[],
  now: MultiTableField[],
  openId: string | undefined,
): MultiTableField[] {
  if (openId === undefined || before === now) return now
  const current = (field: MultiTableField) => {
    const latest = now.find(({ id }) => id === field.id) ?? field
    return field.id === openId ? { ...field, name: latest.name } : latest
  }
  const added = now.filter(({ id }) => fieldIndexOf(before, id) === -1)
  return [...before.map(current), ...added]
}

export function fieldIndexOf(fields: readonly MultiTableField[], fieldId: string): number {
  return fields.findIndex(({ id }) => id === fieldId)
}

export function isShown(cell: CellPosition, { fields, rows }: ShownCells): boolean {
  return rowIndexOf(rows, cell.rowId) !== -1 && fieldIndexOf(fields, cell.fieldId) !== -1
}

/** Nothing when an end of the range isn't shown. */
export function selectionBounds(
  range: CellRange | undefined,
  { fields, rows }: ShownCells,
): SelectionBounds | undefined {
  if (!range) return undefined
  const rowEnds = [range.anchor, range.focus].map(({ rowId }) => rowIndexOf(rows, rowId))
  const fieldEnds = [range.anchor, range.focus].map(({ fieldId }) => fieldIndexOf(fields, fieldId))
  if ([...rowEnds, ...fieldEnds].includes(-1)) return undefined
  return {
    startRowIndex: Math.min(...rowEnds),
    endRowIndex: Math.max(...rowEnds),
    startFieldIndex: Math.min(...fieldEnds),
    endFieldIndex: Math.max(...fieldEnds),
  }
}

export function countCells(bounds: SelectionBounds): number {
  const { endFieldIndex, endRowIndex, startFieldIndex, startRowIndex } = bounds
  return (endRowIndex - startRowIndex + 1) * (endFieldIndex - startFieldIndex + 1)
}

export function firstCellOf(bounds: SelectionBounds, { fields, rows }: ShownCells): CellPosition {
  return { fieldId: fields[bounds.startFieldIndex]!.id, rowId: rows[bounds.startRowIndex]!.id }
}

const STEPS = {
  ArrowDown: { fields: 0, rows: 1 },
  ArrowLeft: { fields: -1, rows: 0 },
  ArrowRight: { fields: 1, rows: 0 },
  ArrowUp: { fields: 0, rows: -1 },
}
export type ArrowKey = keyof typeof STEPS

export function isArrowKey(key: string): key is ArrowKey {
  return Object.hasOwn(STEPS, key)
}

export const isEmptyingKey = (key: string): boolean => key === 'Delete' || key === 'Backspace'

/** The neighbouring cell, or the last one that way. At the edges, and where nothing is shown, it stays. */
export function moveGridFocus(
  cell: CellPosition,
  key: ArrowKey,
  shown: ShownCells,
  toEdge = false,
): CellPosition {
  const { fields, rows } = STEPS[key]
  const distance = toEdge ? Math.max(shown.fields.length, shown.rows.length) : 1
  return cellBeside(cell, { fields: fields * distance, rows: rows * distance }, shown)
}

export function cellBeside(
  cell: CellPosition,
  step: { fields?: number; rows?: number },
  { fields, rows }: ShownCells,
): CellPosition {
  const rowIndex = rowIndexOf(rows, cell.rowId)
  const fieldIndex = fieldIndexOf(fields, cell.fieldId)
  if (rowIndex === -1 || fieldIndex === -1) return cell
  const row = rows[clamp(rowIndex + (step.rows ?? 0), rows.length)]!
  const field = fields[clamp(fieldIndex + (step.fields ?? 0), fields.length)]!
  return { fieldId: field.id, rowId: row.id }
}

function clamp(index: number, count: number): number {
  return Math.max(0, Math.min(count - 1, index))
}
