/*
 * Turns rows of inline content into a table block, with one cell builder supplying the default
 * props for given cells and padding alike.
 */
import type {
  BlockMaker,
  BlockRecord,
  InlineItem,
  TableCellRecord,
  TableContentRecord,
} from '../blocks/block-record.ts'

export interface CellText {
  alignment?: string | null
  content: InlineItem[]
}

/**
 * A missing, null or empty alignment becomes left; storedTable also takes its default props and
 * its fillers for grid holes from here.
 */
export function tableCell({ alignment, content }: CellText): TableCellRecord {
  return {
    type: 'tableCell',
    content,
    props: {
      colspan: 1,
      rowspan: 1,
      backgroundColor: 'default',
      textColor: 'default',
      textAlignment: alignment || 'left',
    },
  }
}

/** A table of plain cells; every row gets as many as the longest has. */
export function tableBlock(rows: CellText[][], hasHeader: boolean, make: BlockMaker): BlockRecord {
  // Counting from 1 leaves one column even without rows; rows of 2 and 3 cells give 3, so the
  // first gains an empty cell.
  const columnCount = rows.reduce((most, { length }) => Math.max(most, length), 1)
  const content: TableContentRecord = {
    type: 'tableContent',
    columnWidths: new Array<undefined>(columnCount).fill(undefined),
    headerRows: hasHeader ? 1 : undefined,
    headerCols: undefined,
    rows: rows.map(row => ({
      cells: Array.from({ length: columnCount }, (_, column) => tableCell(row[column] ?? { content: [] })),
    })),
  }
  return make('table', {}, content)
}
