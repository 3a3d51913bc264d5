/*
 * Describes the selection of a table as plain data: cells, columns, the shown range and whole
 * records. The range is first resolved against what the view shows, then its records are put in
 * table order and cut to the limit, and the fields are chosen last because they depend on whether
 * any records were found. Checked records take a path of their own and fill only the whole
 * records. File data passes through withoutFileData before a value is reported.
 */
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
} from '../../shared/multi-table/index.ts'
import type { EditorState } from './editor-state.ts'
import {
  fieldIndexOf,
  rowIndexOf,
  type SelectionBounds,
  type ShownCells,
  selectionBounds,
} from './grid-cells.ts'
import { withoutFileData } from './tools/file-data.ts'

export interface ReportedCell {
  columnId: string
  /** Among all fields of the table, as `rowIndex` is among all records. */
  columnIndex: number
  columnName: string
  rowId: string
  rowIndex: number
  value: MultiTableCellValue
}

export interface ReportedColumn extends Pick<MultiTableField, 'id' | 'name' | 'role' | 'source' | 'type'> {
  options: string[]
}

/** The cells by the names of their fields. */
export type NamedRecord = { id: string } & Record<string, MultiTableCellValue>

export interface MultiTableSelectionReport {
  cells: ReportedCell[]
  columns: ReportedColumn[]
  /** In what is shown. Null when no cells are selected, or a whole column. */
  range: {
    /**
     * Both ends are included, and they count in the view. The indexes of a reported cell count in
     * the table, so the two differ as soon as the view sorts or hides something.
     */
    startRowIndex: number
    endRowIndex: number
    startColumnIndex: number
    endColumnIndex: number
  } | null
  rows: NamedRecord[]
  shapeId: string
}

/** What is selected, from which a report is made only when somebody asks: one of a large table takes a second. */
export interface TableSelection {
  checkedRows: EditorState['checkedRows']
  document: MultiTableDocument
  cellRange: EditorState['cellRange']
  selectedColumnId: string | undefined
  shown: ShownCells
}

/** `limit`: of how many records, at most. */
export function selectionReport(
  selection: TableSelection,
  shapeId: string,
  limit = Number.POSITIVE_INFINITY,
): MultiTableSelectionReport {
  const { checkedRows, document, shown } = selection
  const bounds = selectionBounds(selection.cellRange, shown)
  const reported = reportedRows(selection, bounds, limit)
  const columns = reportedFields(selection, bounds, reported.length > 0).map(field => ({
    columnIndex: fieldIndexOf(document.fields, field.id),
    field,
  }))
  const hasChecked = Object.keys(checkedRows).length > 0
  // Checked records are looked up in the table and not in the view, so one that a filter hides is
  // still reported. They are already in table order and need no sorting before the cut.
  const records = hasChecked ? document.rows.filter(({ id }) => checkedRows[id]).slice(0, limit) : reported
  return {
    cells: reported.flatMap(row =>
      columns.map(({ columnIndex, field }) => ({
        columnId: field.id,
        columnIndex,
        columnName: field.name,
        rowId: row.id,
        rowIndex: rowIndexOf(document.rows, row.id),
        value: withoutFileData(field, cellOf(row, field.id) ?? ''),
      })),
    ),
    columns: columns.map(({ field }) => reportedColumn(field)),
    range: bounds
      ? {
          endColumnIndex: bounds.endFieldIndex,
          endRowIndex: bounds.endRowIndex,
          startColumnIndex: bounds.startFieldIndex,
          startRowIndex: bounds.startRowIndex,
        }
      : null,
    rows: records.map(row => namedRecord(row, document.fields)),
    shapeId,
  }
}

/** How many records the whole report would have. */
export function selectedRecordCount(selection: TableSelection): number {
  // Needs neither sorting nor cell values, so it is cheap to call where the report isn't. A range
  // goes first, then a selected column, which counts each shown record, then the checks.
  const { checkedRows, selectedColumnId, shown } = selection
  const bounds = selectionBounds(selection.cellRange, shown)
  // The end is included: shown rows 1 to 2 are two records.
  if (bounds) return bounds.endRowIndex - bounds.startRowIndex + 1
  return selectedColumnId === undefined ? Object.keys(checkedRows).length : shown.rows.length
}

/** In the order of the table, however the view sorts them. */
function reportedRows(
  { document, selectedColumnId, shown }: TableSelection,
  bounds: SelectionBounds | undefined,
  limit: number,
): MultiTableRow[] {
  const selected = bounds
    ? shown.rows.slice(bounds.startRowIndex, bounds.endRowIndex + 1)
    : selectedColumnId === undefined
      ? []
      : shown.rows
  const indexOf = ({ id }: MultiTableRow) => rowIndexOf(document.rows, id)
  // The copy keeps the sort from reordering the rows of the view in place. Cutting comes last, so
  // that a limit keeps the first records of the table and not the first ones shown.
  return [...selected].sort((one, other) => indexOf(one) - indexOf(other)).slice(0, limit)
}

function reportedFields(
  { document, selectedColumnId, shown }: TableSelection,
  bounds: SelectionBounds | undefined,
  hasRows: boolean,
): readonly MultiTableField[] {
  if (bounds) return shown.fields.slice(bounds.startFieldIndex, bounds.endFieldIndex + 1)
  // A selected column narrows the fields only if it brought records along. Otherwise all fields of
  // the table are listed, so that a report without a selection still tells which columns there
  // are.
  const column = hasRows && document.fields.find(({ id }) => id === selectedColumnId)
  return column ? [column] : document.fields
}

function reportedColumn({ id, name, options = [], role, source, type }: MultiTableField): ReportedColumn {
  return { id, name, options, ...(role && { role }), source, type }
}

function namedRecord(row: MultiTableRow, fields: readonly MultiTableField[]): NamedRecord {
  const cells = fields.map(
    field => [field.name, withoutFileData(field, cellOf(row, field.id) ?? '')] as const,
  )
  // The id is spread last, so a field that is itself named "id" can't replace it. Of two fields
  // with the same name, the later one's value stays.
  return { ...Object.fromEntries(cells), id: row.id }
}
