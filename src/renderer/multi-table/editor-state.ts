import type { Point } from '../controls/follow-pointer.ts'
import type { ColumnSizing } from './column-widths.ts'
import type { RowDropTarget } from './editor-types.ts'
import type { CellPosition, CellRange } from './grid-cells.ts'

export interface ColumnDropTarget {
  fieldId: string
  side: 'left' | 'right'
}

export interface ColumnDrag {
  fieldId: string
  target?: ColumnDropTarget
}

export interface RowDrag {
  /** The grabbed one. */
  rowId: string
  rowIds: readonly string[]
  target?: RowDropTarget
  /** Where the pointer is in the window. */
  point?: Point
}

export interface NewRow {
  id: string
  place: 'awaited' | 'hidden' | 'shown'
  /** It has no cells where it was asked for. */
  isCard: boolean
}

/** What an editor shows of its table. None of it is stored, so that a table opens with nothing selected. */
export interface EditorState {
  activeViewId: string
  activeCell?: CellPosition
  cellRange?: CellRange
  selectedColumnId?: string
  /** A selection of cells and checked records never stand together. */
  checkedRows: Readonly<Record<string, true>>
  /** The last record that somebody asked for. In the grid it takes the keyboard as soon as it is shown. */
  newRow?: NewRow
  /** Another number whenever the active cell is to take the keyboard. */
  focusRequest: number
  columnSizing: ColumnSizing
  resizingFieldId?: string
  /** The field whose menu is open. */
  menuFieldId?: string
  filterOpen: boolean
  filterFieldId?: string
  columnDrag?: ColumnDrag
  rowDrag?: RowDrag
}

export const NOTHING_CHECKED: EditorState['checkedRows'] = {}

export const NO_CELLS = {
  activeCell: undefined,
  cellRange: undefined,
  selectedColumnId: undefined,
} satisfies Partial<EditorState>
