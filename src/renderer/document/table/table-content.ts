/*
 * Works on plain content objects, without the editor: changeTable passes a grid in and writes back
 * what it gets, unless it is the same object. Copying and emptying give that same object for a
 * table with merged cells. Colours need props, so a cell that is only text is first turned into a
 * full record.
 */
import type { InlineItem, TableCellRecord, TableContentRecord } from '../blocks/block-record.ts'

/** Changes of a table's whole rows and columns. Each gives new content and leaves what it was given as it is. */

export type TableOrientation = 'column' | 'row'
export type TableColorProp = 'backgroundColor' | 'textColor'

/** The kit also takes a cell's text alone. */
type TableCell = InlineItem[] | string | TableCellRecord | undefined

/** As much of a table's content as the changes need. */
export interface TableGrid extends Omit<TableContentRecord, 'rows'> {
  rows: { cells: TableCell[] }[]
}

/**
 * An array is an object too, so a list of inline items has to be ruled out by itself.
 */
export const isRecordCell = (cell: TableCell): cell is TableCellRecord =>
  typeof cell === 'object' && !Array.isArray(cell)

/** A cell that reaches over others has no row or column of its own. */
export function isSpanningTable({ rows }: TableGrid): boolean {
  // A span that isn't given counts as 1.
  const isSpanning = (cell: TableCell) =>
    isRecordCell(cell) && ((cell.props.colspan ?? 1) > 1 || (cell.props.rowspan ?? 1) > 1)
  return rows.some(({ cells }) => cells.some(isSpanning))
}

/**
 * A record comes back as the same object, so callers spread it before they change it. A missing
 * cell becomes an empty one with default looks.
 */
function toRecord(cell: TableCell): TableCellRecord {
  if (isRecordCell(cell)) return cell
  const content: InlineItem[] =
    typeof cell === 'string' ? [{ type: 'text', text: cell, styles: {} }] : (cell ?? [])
  return {
    type: 'tableCell',
    content,
    props: {
      backgroundColor: 'default',
      colspan: 1,
      rowspan: 1,
      textAlignment: 'left',
      textColor: 'default',
    },
  }
}

/**
 * Cells outside the row or column stay the same objects, while rows and content are new even if no
 * cell has changed.
 */
function changeCells<Grid extends TableGrid>(
  content: Grid,
  index: number,
  orientation: TableOrientation,
  change: (cell: TableCell) => TableCell,
): Grid {
  const rows = content.rows.map((row, rowIndex) => ({
    ...row,
    cells: row.cells.map((cell, column) =>
      (orientation === 'row' ? rowIndex : column) === index ? change(cell) : cell,
    ),
  }))
  return { ...content, rows }
}

export function duplicateTableRowOrColumn<Grid extends TableGrid>(
  content: Grid,
  index: number,
  orientation: TableOrientation,
): Grid {
  if (isSpanningTable(content)) return content
  // The copy goes in before the original, which looks the same as behind it: widths 100, 200, 300
  // with index 1 become 100, 200, 200, 300. It is a deep clone, so the two share no objects. The
  // index has to exist, or an undefined item is put in.
  const doubled = <Item>(items: readonly Item[]) => items.toSpliced(index, 0, structuredClone(items[index]!))
  if (orientation === 'row') return { ...content, rows: doubled(content.rows) }
  return {
    ...content,
    columnWidths: doubled(content.columnWidths),
    rows: content.rows.map(row => ({ ...row, cells: doubled(row.cells) })),
  }
}

export function clearTableRowOrColumn<Grid extends TableGrid>(
  content: Grid,
  index: number,
  orientation: TableOrientation,
): Grid {
  if (isSpanningTable(content)) return content
  // A record keeps its props, so colours and alignment outlast the text; a bare cell has none and
  // becomes an empty list.
  return changeCells(content, index, orientation, cell =>
    isRecordCell(cell) ? { ...cell, content: [] } : [],
  )
}

export function setTableRowOrColumnColor<Grid extends TableGrid>(
  content: Grid,
  index: number,
  orientation: TableOrientation,
  value: string,
  prop: TableColorProp,
): Grid {
  return changeCells(content, index, orientation, cell => {
    const record = toRecord(cell)
    return { ...record, props: { ...record.props, [prop]: value } }
  })
}

export interface TableCellPlace {
  column: number
  row: number
}

export function setTableCellColor<Grid extends TableGrid>(
  content: Grid,
  { column, row }: TableCellPlace,
  value: string,
  prop: TableColorProp,
): Grid {
  const old = toRecord(content.rows[row]?.cells[column])
  // The place has to be inside the grid: with() throws for a column past the end.
  const cells = content.rows[row]!.cells.with(column, { ...old, props: { ...old.props, [prop]: value } })
  return { ...content, rows: content.rows.with(row, { ...content.rows[row], cells }) }
}

export function tableCellColors({ rows }: TableGrid, { column, row }: TableCellPlace) {
  const { backgroundColor, textColor } = toRecord(rows[row]?.cells[column]).props
  return { background: backgroundColor, text: textColor }
}

/** Undefined when the cells differ. */
export function commonTableRowOrColumnColor(
  { rows }: TableGrid,
  index: number,
  orientation: TableOrientation,
  prop: TableColorProp,
): string | undefined {
  // A row that isn't there gives no cells, and so 'default' in the end.
  const cells = orientation === 'row' ? (rows[index]?.cells ?? []) : rows.map(row => row.cells[index])
  // Cells that aren't records count as 'default': a red cell beside a bare string makes two
  // colours, and the answer is undefined.
  const colors = new Set(cells.map(cell => (isRecordCell(cell) ? cell.props[prop] : 'default')))
  return colors.size > 1 ? undefined : ([...colors][0] ?? 'default')
}
