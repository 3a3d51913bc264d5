/*
 * Adds, inserts, brings back, deletes and moves the records of a table, each time answering a
 * document with a new list of rows. Where there is nothing to do, all but addRow answer the
 * document they were given, so a caller can compare the two to see whether something changed.
 * Values for cells go through writeCells, which finds its record by id; the record therefore has
 * to be in the rows first.
 */
import {
  createPrefixedId,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
} from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import type { CellsByField } from './editor-types.ts'
import { rowIndexOf } from './grid-cells.ts'
import { moveBeside, moveRowBlock, type VerticalSide } from './reorder.ts'

/** What every new record holds from the start: the time at which it is made. */
export function createdTimeCells(fields: readonly MultiTableField[]): CellsByField {
  // Read once, so that several created-time fields of one record agree to the millisecond.
  const now = new Date().toISOString()
  return Object.fromEntries(
    fields
      .filter(({ role, source }) => source.kind === 'system' && role === 'created-time')
      .map(({ id }) => [id, now]),
  )
}

export function addRow(
  document: MultiTableDocument,
  cells: CellsByField = {},
  id = createPrefixedId('row'),
): MultiTableDocument {
  // A new record starts with its creation time alone. The given cells follow as changes, once the
  // record is in the list.
  const rows = [...document.rows, { cells: createdTimeCells(document.fields), id }]
  const changes = Object.entries(cells).map(([fieldId, value]) => ({ fieldId, rowId: id, value }))
  return writeCells({ ...document, rows }, changes)
}

export function insertRow(
  document: MultiTableDocument,
  besideId: string,
  place: 'above' | 'below',
): MultiTableDocument {
  const index = document.rows.findIndex(({ id }) => id === besideId)
  if (index === -1) return document
  const row = { cells: createdTimeCells(document.fields), id: createPrefixedId('row') }
  // Beside the record at index 2, 'above' inserts at 2 and 'below' at 3.
  return { ...document, rows: document.rows.toSpliced(place === 'above' ? index : index + 1, 0, row) }
}

/** The table with a record of its former ones, behind the one that it stood behind. */
export function withRecord(
  document: MultiTableDocument,
  id: string,
  former: readonly MultiTableRow[],
): MultiTableDocument {
  const formerPlace = rowIndexOf(former, id)
  // Nothing to bring back, or the record is still in the table: a second one with the same id
  // would make lookups by id ambiguous.
  if (formerPlace === -1 || rowIndexOf(document.rows, id) !== -1) return document
  const isStillThere = (row: MultiTableRow) => rowIndexOf(document.rows, row.id) !== -1
  // The nearest former neighbour that still exists. If A, B, C, D stood there and C is gone as
  // well, D comes back behind B; with no neighbour left before it, it goes to the top.
  const previous = former.slice(0, formerPlace).findLast(isStillThere)
  const place = previous ? rowIndexOf(document.rows, previous.id) + 1 : 0
  const row = { cells: createdTimeCells(document.fields), id }
  const cells = Object.entries(former[formerPlace]!.cells)
  return writeCells(
    { ...document, rows: document.rows.toSpliced(place, 0, row) },
    cells.map(([fieldId, value]) => ({ fieldId, rowId: id, value })),
  )
}

export function deleteRows(document: MultiTableDocument, ids: readonly string[]): MultiTableDocument {
  const deleted = new Set(ids)
  const rows = document.rows.filter(({ id }) => !deleted.has(id))
  // Equal lengths mean that none of the ids was found.
  return rows.length === document.rows.length ? document : { ...document, rows }
}

export function moveRows(
  document: MultiTableDocument,
  ids: readonly string[],
  targetId: string,
  side: VerticalSide,
): MultiTableDocument {
  const rows = moveRowBlock(document.rows, ids, targetId, side)
  return rows === document.rows ? document : { ...document, rows }
}

/** Puts a card beside another one and into its group, as one change. */
export function moveCard(
  document: MultiTableDocument,
  draggedId: string,
  targetId: string,
  side: VerticalSide,
  fieldId: string,
  value: MultiTableCellValue | undefined,
): MultiTableDocument {
  const indexOf = (rowId: string) => document.rows.findIndex(({ id }) => id === rowId)
  const from = indexOf(draggedId)
  const to = indexOf(targetId)
  // A card dropped on itself changes nothing, not even its group.
  if (from === to || from === -1 || to === -1) return document
  const written = writeCells(document, [{ fieldId, rowId: draggedId, value }])
  // Both places were found before the write, so this relies on writeCells leaving the order of the
  // rows as it is. A card that already stands in the right place still gets its new value.
  return { ...written, rows: moveBeside(written.rows, from, to, side) }
}
