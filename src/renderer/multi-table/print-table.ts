/*
 * Turns a table document into plain HTML for printing. The title and the built table go into a
 * print root, which is handed over once its media are ready, together with the function that
 * removes it. Cells become text nodes or coloured chips, so nothing in them is read as markup.
 */
import {
  cellOf,
  FIELD_TYPES,
  isSelectOrMultiSelect,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  optionColorOf,
  PRINTED_OPTION_COLORS,
} from '../../shared/multi-table/index.ts'
import { createPrintRoot, waitForPrintMedia } from '../surface/print-root.ts'
import { formatDateCell } from './cells/date-values.ts'
import { DEFAULT_COLUMN_WIDTH } from './column-widths.ts'

/** Puts the table into the page as a PDF is to show it. The answered function takes it out again. */
export async function printMultiTable(table: MultiTableDocument): Promise<() => void> {
  const root = createPrintRoot('multi-table')
  try {
    const title = document.createElement('h1')
    title.className = 'workspace-print-table-title'
    title.textContent = table.title
    root.element.append(title, buildPrintTable(table))
    await waitForPrintMedia(root)
    return root.remove
  } catch (error) {
    // The caller gets no function to clean up with when this fails, so the root is taken out here
    // before the error goes on.
    root.remove()
    throw error
  }
}

export function buildPrintTable({ fields, rows }: MultiTableDocument): HTMLTableElement {
  const table = document.createElement('table')
  table.className = 'workspace-print-table'
  const widths = fields.map(({ width }) => width ?? DEFAULT_COLUMN_WIDTH)
  // Widths become shares of their sum, so the columns fit any paper: 100 and 300 give 25% and 75%.
  // Without fields the sum is 0, but then nothing is divided by it.
  const all = widths.reduce((sum, width) => sum + width, 0)
  const columns = document.createElement('colgroup')
  for (const width of widths) {
    const column = document.createElement('col')
    column.style.width = `${(width / all) * 100}%`
    columns.append(column)
  }
  const header = table.createTHead().insertRow()
  for (const { name } of fields) {
    // insertCell would make a td, so header cells are created by hand.
    const cell = document.createElement('th')
    cell.textContent = name
    header.append(cell)
  }
  const body = table.createTBody()
  for (const row of rows) {
    const line = body.insertRow()
    for (const field of fields) line.insertCell().append(...printedCell(field, row))
  }
  // The column widths have to stand before the head and the body in the table.
  table.prepend(columns)
  return table
}

function printedCell(field: MultiTableField, row: MultiTableRow): (Node | string)[] {
  const value = cellOf(row, field.id)
  // Only a missing value and '' leave the cell blank here; a 0 is let through.
  if (value === undefined || value === '') return []
  if (field.type === 'boolean') return value === true ? ['✓'] : []
  // A select holds one option and a multi-select a list; flat makes a list of both.
  if (isSelectOrMultiSelect(field.type))
    return [value].flat().map(option => printedOption(field, String(option)))
  const text = FIELD_TYPES[field.type].text(value)
  // A date that cannot be formatted falls back to its stored text instead of vanishing.
  return [(field.type === 'date' && formatDateCell(field, text)) || text]
}

/** In the colours of paper, whatever the page's own are. */
function printedOption(field: MultiTableField, option: string): HTMLElement {
  const { fill, text } = PRINTED_OPTION_COLORS[optionColorOf(field, option)]
  const chip = document.createElement('span')
  chip.className = 'workspace-print-option'
  chip.style.backgroundColor = `#${fill}`
  chip.style.color = `#${text}`
  chip.textContent = option
  return chip
}
