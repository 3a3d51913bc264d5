/*
 * Describes a selection in a table as a text for the agent and as a short label. Selected cells go
 * before whole records where both are given. Either way each record becomes one line through
 * `recordLines`, which stops at fifty and counts the rest. `recordsToldIn` and `tellsCell` read
 * these lines back, so the form of a line, the separators and the pattern have to change together.
 */
import type { ContextItem } from './context-item.ts'
import { truncateWithEllipsis } from './cut-text.ts'

export const MULTI_TABLE_CONTEXT_LIMITS = { cellLabel: 24, records: 50, text: 12_000 } as const

export interface SelectedCell {
  columnId: string
  columnName: string
  rowId: string
  /** From 0. */
  rowIndex: number
  value: unknown
}

export interface MultiTableSelection {
  cells: readonly SelectedCell[]
  /** Of the whole table. */
  columns?: readonly { id: string; name: string }[]
  /** Null when whole columns are selected. */
  range: object | null
  /** Records that are selected as a whole. */
  rows?: readonly SelectedRecord[]
  /** How many records are selected, when only the first ones are given. */
  recordCount?: number
}

export interface SelectedRecord {
  id: string
  [field: string]: unknown
}

/** What is selected in a table, for the agent; nothing for an empty selection. */
export function multiTableSelectionContextItem(
  selection: MultiTableSelection & { tableId: string; tableTitle: string },
): ContextItem | undefined {
  const { cells, columns = [], recordCount, rows = [], tableId, tableTitle } = selection
  const listed = cells.length > 0 ? selectedCellRecords(cells) : selectedRowRecords(rows)
  const { lines } = listed
  // When only the first records were handed over, their number says nothing of the rest. With a
  // `recordCount` of 200 and 60 rows given, 50 are listed and 150 reported as left out.
  const omitted = recordCount === undefined ? listed.omitted : recordCount - lines.length
  if (lines.length === 0) return undefined
  // Each cell names its column, so names repeat for every row; the set below removes that. The ID
  // is part of the string, which keeps two columns of the same name apart.
  const named =
    cells.length > 0 ? cells.map(({ columnId, columnName }) => ({ id: columnId, name: columnName })) : columns
  const columnNames = [...new Set(named.map(({ id, name }) => `${name} (ID ${id})`))]
  const text = [
    `Selected ${cells.length > 0 ? 'cells' : 'records'} in ${tableTitle.trim() || 'the table'}:`,
    ...lines,
    ...(omitted > 0 ? [`- …and ${omitted} more records`] : []),
    `Table ID: ${tableId}`,
    ...(columnNames.length > 0 ? [`Columns: ${columnNames.join(', ')}`] : []),
  ].join('\n')
  const label = multiTableSelectionLabel(selection)
  return {
    id: multiTableSelectionContextId(tableId),
    kind: 'multi-table-selection',
    label,
    displayLabel: label,
    tabKind: 'multi-table',
    text: truncateWithEllipsis(text, MULTI_TABLE_CONTEXT_LIMITS.text),
  }
}

export function multiTableSelectionContextId(tableId: string): string {
  return `multi-table-selection:${tableId}`
}

/**
 * A record counts only if another record, the line of omitted ones or the table's ID follows, so
 * one cut off by the length limit isn't matched. Values may span lines. "- Record 3 (ID r2): Name:
 * x" gives `r2` and `Name: x`; the row number may be missing.
 */
const TOLD_RECORD = /^- Record [^(]*\(ID (.+?)\): (.*?)(?=\n- Record |\n- …and |\nTable ID: )/gms

/** What these tell of each record, by its ID: the last one counts, and nothing that was cut off. */
export function recordsToldIn(items: readonly ContextItem[], tableId: string): ReadonlyMap<string, string> {
  const id = multiTableSelectionContextId(tableId)
  const lines = items.flatMap(item => (item.id === id ? [...item.text.matchAll(TOLD_RECORD)] : []))
  return new Map(lines.map(([, rowId = '', cells = '']) => [rowId, cells]))
}

/**
 * The separators added at both ends let the first and last field match as well, and make the match
 * exact: `name: A` isn't found in `name: AB`.
 */
export const tellsCell = (cells: string, columnName: string, value: unknown): boolean =>
  ` | ${cells} | `.includes(` | ${fieldTexts([[columnName, value]])} | `)

export function multiTableSelectionLabel(selection: MultiTableSelection): string {
  const { cells, columns = [], range, recordCount, rows = [] } = selection
  const [first] = cells
  if (!first) {
    return rows.length > 0
      ? selectionSizeLabel(recordCount ?? rows.length, columns.length, { alwaysBoth: true })
      : 'Selection'
  }
  const columnCount = new Set(cells.map(({ columnId }) => columnId)).size
  if (range === null) {
    return columnCount === 1 ? `${first.columnName} column` : `Selected ${counted(columnCount, 'column')}`
  }
  // Shows the cell's own content on one line, and falls back to the column's name when nothing but
  // white space is left.
  if (cells.length === 1) {
    const value = cellDisplayText(first.value).replace(/\s+/g, ' ').trim()
    return truncateWithEllipsis(value, MULTI_TABLE_CONTEXT_LIMITS.cellLabel) || `Empty ${first.columnName}`
  }
  // Rows are counted by distinct ID: four cells in two rows and two columns give "2 rows × 2
  // columns", not four rows.
  return selectionSizeLabel(recordCount ?? new Set(cells.map(({ rowId }) => rowId)).size, columnCount)
}

export function selectionSizeLabel(
  rowCount: number,
  columnCount: number,
  { alwaysBoth = false } = {},
): string {
  const rows = counted(rowCount, 'row')
  const columns = counted(columnCount, 'column')
  // The order matters for a single cell's size: 1 by 1 becomes "1 column".
  if (!alwaysBoth && rowCount === 1) return `Selected ${columns}`
  if (!alwaysBoth && columnCount === 1) return `Selected ${rows}`
  return `Selected ${rows} × ${columns}`
}

function counted(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}

export function cellDisplayText(value: unknown): string {
  if (Array.isArray(value)) return value.join(', ')
  // Only null and undefined turn into an empty text, so 0 and false are still shown and don't end
  // up as a dash.
  return value === null || value === undefined ? '' : String(value)
}

interface RecordLines {
  lines: string[]
  /** How many records the lines leave out. */
  omitted: number
}

/** One line a record, in the order in which the records first appear. */
export function selectedCellRecords(cells: readonly SelectedCell[]): RecordLines {
  const byRow = new Map<string, SelectedCell[]>()
  // A map keeps the order of insertion, so cells that arrive column by column still form one group
  // per record.
  for (const cell of cells) byRow.set(cell.rowId, [...(byRow.get(cell.rowId) ?? []), cell])
  return recordLines([...byRow.values()], record => {
    // A group is created together with its first cell, so it is never empty. The index starts at
    // 0, hence the 1 added for the agent.
    const { rowId, rowIndex } = record[0]!
    const values = record.map(({ columnName, value }) => [columnName, value] as const)
    return `- Record ${rowIndex + 1} (ID ${rowId}): ${fieldTexts(values)}`
  })
}

export function selectedRowRecords(records: readonly SelectedRecord[]): RecordLines {
  // The ID is taken out of the fields, or it would be told twice in the line.
  return recordLines(
    records,
    ({ id, ...fields }) => `- Record (ID ${id}): ${fieldTexts(Object.entries(fields))}`,
  )
}

function recordLines<Item>(records: readonly Item[], describe: (record: Item) => string): RecordLines {
  const listed = records.slice(0, MULTI_TABLE_CONTEXT_LIMITS.records)
  return { lines: listed.map(describe), omitted: records.length - listed.length }
}

function fieldTexts(fields: readonly (readonly [name: string, value: unknown])[]): string {
  return fields.map(([name, value]) => `${name}: ${cellDisplayText(value) || '—'}`).join(' | ')
}
