import { holdsList, type MultiTableCellValue, type MultiTableField } from '../../shared/multi-table/index.ts'
import { type GridWidths, SELECT_COLUMN_WIDTH } from './column-widths.ts'

/**
 * Which cells of a record are drawn when a table has very many columns: those near the visible part, and those that make
 * the record higher than a line. Without the latter, records would jump while the table is scrolled sideways.
 */

/** Fewer columns are drawn whole: that costs less than following the scroll bar. */
const WIDE_TABLE_COLUMNS = 30
/** The columns in view are looked for anew once it was scrolled so far. */
export const WINDOW_STEP_PX = 400
const WINDOW_MARGIN_PX = 600

export interface ColumnWindow {
  first: number
  last: number
}

/** Nothing when all columns are drawn. */
export function columnWindow(
  { available, fields }: GridWidths,
  scrollLeft: number,
): ColumnWindow | undefined {
  if (fields.length <= WIDE_TABLE_COLUMNS || available === undefined) return undefined
  const from = scrollLeft - WINDOW_MARGIN_PX
  const to = scrollLeft + WINDOW_STEP_PX + available + WINDOW_MARGIN_PX
  let first = fields.length
  let last = -1
  let left = SELECT_COLUMN_WIDTH
  for (const [index, width] of fields.entries()) {
    if (left + width >= from && left <= to) {
      first = Math.min(first, index)
      last = index
    }
    left += width
  }
  return { first, last }
}

const CELL_PADDING_PX = 16
/** Of an option, around its text, and to the next one. */
const CHIP_PADDING_PX = 24
/** Marks that a text cell draws in its own way: lists, pictures, links and bold words. */
const DRAWN_MARKS = /[\n*_[]/
const TEXT_FONT = '13px'

/** Whether a cell may need more than one line. */
export function mayGrow(
  { type }: MultiTableField,
  value: MultiTableCellValue | undefined,
  width: number,
): boolean {
  const room = width - CELL_PADDING_PX
  if (type === 'text')
    return typeof value === 'string' && (DRAWN_MARKS.test(value) || textWidth(value) > room)
  if (type === 'files') return value !== undefined
  if (!holdsList(type) || !Array.isArray(value)) return false
  return value.reduce((sum, option) => sum + textWidth(option) + CHIP_PADDING_PX, 0) > room
}

const MAX_LINE_LENGTH = 1000
const MAX_KNOWN_WIDTHS = 20_000
const knownWidths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

function textWidth(text: string): number {
  if (text.length > MAX_LINE_LENGTH) return Number.POSITIVE_INFINITY
  const known = knownWidths.get(text)
  if (known !== undefined) return known
  if (context === undefined) {
    context = document.createElement('canvas').getContext('2d')
    if (context) context.font = `${TEXT_FONT} ${getComputedStyle(document.body).fontFamily}`
  }
  const width = context?.measureText(text).width ?? Number.POSITIVE_INFINITY
  if (knownWidths.size >= MAX_KNOWN_WIDTHS) knownWidths.clear()
  knownWidths.set(text, width)
  return width
}
