/*
 * Builds Word tables for three uses: a coloured box around given blocks, a table from a document's
 * text, and an embedded table with records. Both data tables read loosely typed input, settle
 * their column widths first and then make rows of cells; they give undefined when there is no
 * column to draw. Text becomes runs with one shared text size, and paragraphOf wraps those runs
 * for the cell. The box takes finished paragraphs or tables, so it can hold what the other two
 * return.
 */
import { AlignmentType, type Paragraph, Table, TableCell, TableLayoutType, TableRow, WidthType } from 'docx'
import {
  FIELD_TYPES,
  optionColorOf,
  PRINTED_OPTION_COLORS,
  parseMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { isRecord, membersOf } from '../../../shared/unknown-values.ts'
import { exportedValue } from '../exported-cell.ts'
import {
  CELL_MARGINS,
  colorOf,
  fill,
  fontOf,
  HEADER_FILL,
  NO_BORDERS,
  PAGE_WIDTH,
  TABLE_BORDERS,
  TABLE_TEXT_SIZE,
  TEXT_COLOR,
} from './looks.ts'
import type { LoadedImages } from './pictures.ts'
import { inlineRuns, listOf, type Members, textRuns } from './runs.ts'
import { paragraphOf, runLook } from './written-text.ts'

const FULL_WIDTH = { size: 100, type: WidthType.PERCENTAGE }

/**
 * Whatever isn't one of the three named values, a missing one included, falls to left.
 */
export function alignmentOf(value: unknown) {
  if (value === 'center') return AlignmentType.CENTER
  if (value === 'right') return AlignmentType.RIGHT
  return value === 'justify' ? AlignmentType.JUSTIFIED : AlignmentType.LEFT
}

/** Something in a box of its own. */
export function boxOf(children: (Paragraph | Table)[], color: string, top = 160, bottom = top): Table {
  // With bottom left out, top counts for both: a call with 100 as its third argument gets 100
  // above and below.
  const margins = { bottom, left: 180, right: 180, top }
  const cell = new TableCell({ ...fill(color), children, margins })
  return new Table({
    borders: NO_BORDERS,
    columnWidths: [PAGE_WIDTH],
    layout: TableLayoutType.FIXED,
    rows: [new TableRow({ children: [cell] })],
    width: FULL_WIDTH,
  })
}

/** A table of the text. Nothing for one without cells. */
export function documentTable(
  { content }: Members,
  _: Members,
  { images }: { images: LoadedImages },
): Table | undefined {
  const { columnWidths: widths, headerRows, rows: given } = membersOf(content)
  const rows = listOf(given).map(row => listOf(membersOf(row).cells).map(readCell))
  // The widest row decides: spans of 1, 2 and 1 make four columns. The leading 0 keeps Math.max
  // from giving -Infinity when there are no rows.
  const columnCount = Math.max(0, ...rows.map(cells => cells.reduce((sum, { span }) => sum + span, 0)))
  if (columnCount === 0) return undefined
  // Stored widths are matched to columns by index; surplus ones are dropped and missing ones get
  // the fallback of twipsOf. Without a list, PAGE_WIDTH is shared out evenly and rounded down.
  const columnWidths = Array.isArray(widths)
    ? Array.from({ length: columnCount }, (_, index) => twipsOf(widths[index]))
    : new Array<number>(columnCount).fill(Math.floor(PAGE_WIDTH / columnCount))
  const headerCount = typeof headerRows === 'number' ? Math.max(0, headerRows) : 0
  return new Table({
    borders: TABLE_BORDERS,
    columnWidths,
    rows: rows.map((cells, index) => {
      const isHeader = index < headerCount
      // A row stays whole on one page, and Word repeats header rows at the top of each page the
      // table runs on to.
      return new TableRow({
        cantSplit: true,
        children: cells.map(({ inline, props, rows: rowSpan, span }) => {
          const look = {
            bold: isHeader,
            color: colorOf(props.textColor, 'text'),
            size: TABLE_TEXT_SIZE,
          }
          // A background of the cell's own wins over the header fill, which only header rows fall
          // back to.
          const ground = colorOf(props.backgroundColor, 'background')
          const alignment = alignmentOf(props.textAlignment)
          return new TableCell({
            ...fill(ground ?? (isHeader ? HEADER_FILL : undefined)),
            children: [paragraphOf(inlineRuns(inline, look, images), { alignment, spacing: { after: 0 } })],
            ...(span > 1 && { columnSpan: span }),
            margins: CELL_MARGINS,
            ...(rowSpan > 1 && { rowSpan }),
          })
        }),
        tableHeader: isHeader,
      })
    }),
    width: FULL_WIDTH,
  })
}

/**
 * There are 1440 twips and 96 pixels to an inch, hence 15: a width of 120 becomes 1800. Anything
 * but a finite number above zero becomes 2400, the same as 160 pixels.
 */
const twipsOf = (pixels: unknown) =>
  typeof pixels === 'number' && Number.isFinite(pixels) && pixels > 0 ? Math.round(pixels * 15) : 2400

/** Cells of older documents are their text alone. */
function readCell(cell: unknown) {
  // A cell that is no record has no props, so both its spans become 1 and its alignment left.
  const props = isRecord(cell) ? membersOf(cell.props) : {}
  // Missing, zero, negative or textual spans count as 1, so the sum of a row's spans is at least
  // its number of cells.
  const countOf = (value: unknown) => (typeof value === 'number' && value > 1 ? value : 1)
  return {
    inline: isRecord(cell) ? cell.content : cell,
    props,
    rows: countOf(props.rowspan),
    span: countOf(props.colspan),
  }
}

/** A table with records, every field and record of it. Nothing where its text is none. */
export function embeddedTable({ props }: Members): Table | undefined {
  // A missing document is handed over as an empty string; String alone would make the word
  // "undefined" of it.
  const outcome = parseMultiTableDocument(String(membersOf(props).document ?? ''))
  if (outcome.kind === 'invalid' || outcome.document.fields.length === 0) return undefined
  const { fields, rows } = outcome.document
  // A field without a width counts as 180, and a narrower one than 80 is raised to 80.
  const widths = fields.map(({ width = 180 }) => Math.max(80, width))
  // Widths are only shares of the page: 80 and 240 add up to 320, so the columns get a quarter and
  // three quarters of PAGE_WIDTH.
  const all = widths.reduce((sum, width) => sum + width, 0)
  const cellOf = (text: string, look: { bold?: boolean; color?: string; fill?: string }) =>
    new TableCell({
      ...fill(look.fill),
      children: [paragraphOf(tableRuns(text, look), { spacing: { after: 0 } })],
      margins: CELL_MARGINS,
    })
  return new Table({
    borders: TABLE_BORDERS,
    columnWidths: widths.map(width => Math.round((width / all) * PAGE_WIDTH)),
    rows: [
      new TableRow({
        cantSplit: true,
        children: fields.map(({ name }) => cellOf(name, { bold: true, fill: HEADER_FILL })),
        tableHeader: true,
      }),
      ...rows.map(
        row =>
          new TableRow({
            cantSplit: true,
            children: fields.map(field => {
              const value = exportedValue(field, row)
              // Values of system fields are taken for points in time, the others are written as
              // they are exported.
              const text = field.source.kind === 'system' ? localTime(String(value)) : textOfValue(value)
              // Only a field that holds one option is coloured, and only when it has a value.
              // Other cells get undefined colours, for which tableRuns puts in TEXT_COLOR.
              const isOption = FIELD_TYPES[field.type].options === 'one' && text !== ''
              const option = isOption ? PRINTED_OPTION_COLORS[optionColorOf(field, text)] : undefined
              return cellOf(text, { color: option?.text, fill: option?.fill })
            }),
          }),
      ),
    ],
    width: FULL_WIDTH,
  })
}

/**
 * An unticked box becomes empty text, for which tableRuns makes no run at all.
 */
const textOfValue = (value: boolean | number | string) =>
  typeof value === 'boolean' ? (value ? '✓' : '') : String(value)

/** When a record was made is stored to the millisecond, in the zone of Greenwich. */
function localTime(text: string): string {
  // The Swedish locale writes year first, as "2024-02-29 14:05:00", and 16 characters of it end
  // with the minutes. The zone is that of the computer: 13:05 in Greenwich reads 14:05 one hour
  // east. Text that is no date is returned unchanged.
  const date = new Date(text)
  return Number.isNaN(date.getTime()) ? text : date.toLocaleString('sv-SE').slice(0, 16)
}

const tableRuns = (text: string, { bold, color }: { bold?: boolean; color?: string }) =>
  text
    ? textRuns(
        text,
        runLook({ bold, color: color ?? TEXT_COLOR, font: fontOf('Arial'), size: TABLE_TEXT_SIZE }),
      )
    : []
