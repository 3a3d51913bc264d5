/*
 * Makes a spreadsheet from a table with records, streaming it row by row and collecting the bytes
 * in memory. The records are read twice: first to measure the columns, as widths must be known
 * before the first row is written out, then to write them. A row starts with its exported values,
 * and the format for each field's type may then put a date, link or coloured options in their
 * place. Whatever a format can't use stays as that plain value. The sheet has to be committed
 * after its rows, and the workbook after the sheet.
 */
import { PassThrough } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { Cell, CellValue, Font, Row } from 'exceljs'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableFieldType,
  optionColorOf,
  PRINTED_OPTION_COLORS,
  parseLinkItems,
} from '../../shared/multi-table/index.ts'
import { exportedValue, forEachRow } from './exported-cell.ts'
import { dateCell } from './xlsx-dates.ts'

/** What spreadsheet programs take in one cell, as a link's address and as links of a sheet. A file with more is damaged. */
const MAX_TEXT_LENGTH = 32_767
const MAX_ADDRESS_LENGTH = 2079
const MAX_LINKS = 65_000
/** More of a text is seen only in its cell. */
const MOST_LINES = 4

/**
 * Colours come as six hexadecimal digits without a hash sign; the FF in front makes them opaque.
 */
const fontOf = (color: string, more?: Partial<Font>) => ({
  color: { argb: `FF${color}` },
  name: 'PingFang SC',
  size: 11,
  ...more,
})
const fillOf = (color: string) =>
  ({ fgColor: { argb: `FF${color}` }, pattern: 'solid', type: 'pattern' }) as const
const LINE = { color: { argb: 'FFD9D9D9' }, style: 'thin' } as const
const BORDER = { bottom: LINE, left: LINE, right: LINE, top: LINE }
const FONT = fontOf('202020')
const ALIGNMENT = { vertical: 'middle', wrapText: true } as const

/** The bytes of a spreadsheet with every field and record, however the views show them. */
export async function buildTableXlsx(document: MultiTableDocument): Promise<Buffer> {
  const { default: excel } = await import('exceljs')
  const { fields, rows } = document
  const stream = new PassThrough()
  // Reading begins before anything is written. Without a reader the stream would fill up, and the
  // commit of the workbook could wait forever.
  const bytes = buffer(stream)
  const workbook = new excel.stream.xlsx.WorkbookWriter({ stream, useStyles: true })
  const sheet = workbook.addWorksheet('Table', {
    pageSetup: {
      fitToHeight: 0,
      fitToPage: true,
      fitToWidth: 1,
      orientation: 'landscape',
      paperSize: 9,
      printTitlesRow: '1:1',
    },
    views: [{ state: 'frozen', ySplit: 1 }],
  })
  const widths = await columnWidths(document)
  sheet.columns = fields.map((_, index) => ({ width: widths[index] }))
  if (fields.length > 0) {
    // The filter spans the header and the records: 3 fields and 10 records give columns 1 to 3 and
    // rows 1 to 11.
    const end = { column: fields.length, row: Math.max(1, rows.length + 1) }
    sheet.autoFilter = { from: { column: 1, row: 1 }, to: end }
  }

  const header = sheet.addRow(fields.map(({ name }) => cut(name)))
  header.height = 28
  eachCell(header, fields, cell => {
    cell.fill = fillOf('F5F5F5')
    cell.font = { ...FONT, bold: true }
  })
  // A committed row is written out and let go, so its height and looks have to be set before.
  header.commit()

  // One counter for the whole sheet, passed to each format, because the limit on links is per
  // sheet and not per column.
  const links: SheetLinks = { count: 0 }
  await forEachRow(document, record => {
    const texts = fields.map(field => exportedValue(field, record))
    // Only texts are cut; numbers and booleans keep their type, so that spreadsheet programs can
    // calculate with them.
    const row = sheet.addRow(texts.map(value => (typeof value === 'string' ? cut(value) : value)))
    // The cell with the most lines sets the height, at 26 a line and for one to four lines: three
    // lines give 78, ten give 104.
    row.height = Math.min(
      MOST_LINES * 26,
      26 * Math.max(1, ...texts.map((text, index) => lineCount(text, widths[index]!))),
    )
    // Formats get the stored value, since in the exported one links and options have already
    // become text.
    eachCell(row, fields, (cell, field) => FORMATS[field.type](cell, field, cellOf(record, field.id), links))
    row.commit()
  })
  sheet.commit()
  await workbook.commit()
  return bytes
}

function eachCell(
  row: Row,
  fields: readonly MultiTableField[],
  format: (cell: Cell, field: MultiTableField) => void,
): void {
  for (const [index, field] of fields.entries()) {
    const cell = row.getCell(index + 1)
    // The common look comes first so that a format can override it. These objects are shared by
    // many cells, so formats assign new ones and must not change them in place.
    cell.border = BORDER
    cell.alignment = ALIGNMENT
    cell.font = FONT
    format(cell, field)
  }
}

interface SheetLinks {
  count: number
}

type CellFormat = (
  cell: Cell,
  field: MultiTableField,
  value: MultiTableCellValue | undefined,
  links: SheetLinks,
) => void

const asText: CellFormat = () => undefined

const asLink: CellFormat = (cell, _, value, links) => {
  const link = linkOf(value)
  // Several links, an unusable address or a full sheet leave the plain text in the cell, and such
  // cells don't use up the count.
  if (!link || links.count >= MAX_LINKS) return
  links.count++
  cell.value = link
  cell.font = fontOf('0B6E99', { underline: true })
}

/**
 * One option, a list and no value all become a list: 'Open' gives ['Open'], ['x', 'y'] stays as it
 * is, and undefined gives an empty one.
 */
const asOptions: CellFormat = (cell, field, value) =>
  formatOptions(cell, field, [value ?? []].flat().map(String))

const FORMATS: Readonly<Record<MultiTableFieldType, CellFormat>> = {
  boolean: cell => {
    cell.alignment = { ...ALIGNMENT, horizontal: 'center' }
  },
  date: (cell, field, value) => {
    // No date comes back for a text that can't be shown as one, and the cell then keeps that text.
    const date = typeof value === 'string' ? dateCell(field, value) : undefined
    if (date) Object.assign(cell, date)
  },
  files: asLink,
  link: asLink,
  'multi-select': asOptions,
  number: (cell, _, value) => {
    cell.numFmt = numberFormat(value)
    cell.alignment = { ...ALIGNMENT, horizontal: 'right' }
  },
  person: asText,
  select: asOptions,
  superlink: asLink,
  text: asText,
}

/** The format for fractions shows a whole number with a dot at its end; the general one writes long ones as "1E+11". */
function numberFormat(value: MultiTableCellValue | undefined): string {
  if (typeof value !== 'number') return 'General'
  if (!Number.isInteger(value)) return '0.############'
  return Math.abs(value) < 1e11 ? 'General' : '0'
}

function formatOptions(cell: Cell, field: MultiTableField, options: readonly string[]): void {
  const [first] = options
  if (!first) return
  const colorsOf = (option: string) => PRINTED_OPTION_COLORS[optionColorOf(field, option)]
  // A cell has a single fill, so the first option decides it; the others show their colour only in
  // their letters.
  cell.fill = fillOf(colorsOf(first).fill)
  cell.font = fontOf(colorsOf(first).text)
  // One option needs no rich text. A list too long for a cell keeps the text that was already cut,
  // as rich text would bring back its full length.
  if (options.length === 1 || options.join(', ').length > MAX_TEXT_LENGTH) return
  const richText = options.flatMap((option, index) => [
    ...(index > 0 ? [{ font: FONT, text: ', ' }] : []),
    { font: fontOf(colorsOf(option).text), text: option },
  ])
  cell.value = { richText }
}

/** Only a single one has a place in a cell. */
function linkOf(value: MultiTableCellValue | undefined): CellValue | undefined {
  const [item, ...others] = typeof value === 'string' ? parseLinkItems(value) : []
  const isLink = item && others.length === 0 && /^https?:\/\//i.test(item.url)
  // A longer address isn't shortened, which would lead elsewhere; the cell stays text.
  if (!isLink || item.url.length > MAX_ADDRESS_LENGTH) return undefined
  return { hyperlink: item.url, text: cut(item.name) }
}

async function columnWidths(document: MultiTableDocument): Promise<number[]> {
  const { fields } = document
  const longest = fields.map(({ name }) => textWidth(name))
  await forEachRow(document, row => {
    for (const [index, field] of fields.entries()) {
      // A field with a width of its own isn't measured, which spares reading its values. A width
      // of 0 counts as none.
      if (!field.width)
        longest[index] = Math.max(longest[index]!, textWidth(String(exportedValue(field, row))))
    }
  })
  // A set width is divided by 7 and kept between 10 and 120, so 1400 gives 120. A measured one
  // gets 2 more and stays between 14 and 50, so 20 characters give 22.
  return fields.map(({ width }, index) =>
    width && width > 0
      ? Math.min(120, Math.max(10, width / 7))
      : Math.min(50, Math.max(14, longest[index]! + 2)),
  )
}

/** Wide characters count twice. Longer texts than the widest column need not be read to their end. */
function textWidth(text: string, most = 50): number {
  let width = 0
  for (const character of text.slice(0, most)) width += character.codePointAt(0)! > 255 ? 2 : 1
  return width
}

/** As it is shown: what is longer than its column goes on below. */
function lineCount(value: string | number | boolean, width: number): number {
  if (typeof value !== 'string') return 1
  // An empty line still takes one row, and 120 narrow characters in a column of 50 take three.
  // Measuring stops at four times the width, since the row grows no higher than four lines.
  const rowsOf = (line: string) => Math.max(1, Math.ceil(textWidth(line, width * MOST_LINES) / width))
  return value.split('\n', MOST_LINES).reduce((count, line) => count + rowsOf(line), 0)
}

function cut(text: string): string {
  // The ellipsis takes the last place, so a cut text is exactly as long as the limit.
  return text.length > MAX_TEXT_LENGTH ? `${text.slice(0, MAX_TEXT_LENGTH - 1)}…` : text
}
