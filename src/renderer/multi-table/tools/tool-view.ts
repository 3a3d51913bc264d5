import {
  cellOf,
  holdsList,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
} from '../../../shared/multi-table/index.ts'
import { withoutFileData } from './file-data.ts'

/** How many records an agent is told at once, at most and without having asked for more. */
export const MAX_LISTED_ROWS = 500
export const USUAL_LISTED_ROWS = 100

/** A table as agents read it. */
export interface MultiTableToolView {
  columns: ReturnType<typeof toToolColumn>[]
  rows: ToolRecord[]
  /** Of the Task, the shape or the document that holds it. */
  shapeId: string
  title: string
  views: { id: string; name: string; type: string }[]
}

/** Values by the names of their columns. Of two columns of one name the later one is read. */
export type ToolRecord = { id: string } & Record<string, MultiTableCellValue>

export function toToolColumn({ id, name, options = [], role, source, type }: MultiTableField) {
  return { id, name, options, ...(role && { role }), source, type }
}

export function toToolRecord(fields: readonly MultiTableField[], row: MultiTableRow): ToolRecord {
  const cells = fields.map(field => {
    const value = cellOf(row, field.id) ?? (holdsList(field.type) ? [] : '')
    return [field.name, withoutFileData(field, value)] as const
  })
  return { ...Object.fromEntries(cells), id: row.id }
}

export function toMultiTableToolView(document: MultiTableDocument, tableId = ''): MultiTableToolView {
  const rows = document.rows.map(row => toToolRecord(document.fields, row))
  return { ...toTableStructure(document, tableId), rows }
}

/** All but the records, of which there may be very many. */
export function toTableStructure({ fields, title, views }: MultiTableDocument, tableId = '') {
  return {
    columns: fields.map(toToolColumn),
    shapeId: tableId,
    title,
    views: views.map(({ id, name, type }) => ({ id, name, type })),
  }
}

/** For a table that was just made: every id in it is new. */
export function toCreatedTableToolView(document: MultiTableDocument, tableId = '') {
  const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id)
  return {
    ...toMultiTableToolView(document, tableId),
    createdColumnIds: idsOf(document.fields),
    createdRowIds: idsOf(document.rows),
    createdViewIds: idsOf(document.views),
  }
}
