import ExcelJS, { type Cell, type Worksheet } from 'exceljs'
import { cellColor, paletteOf } from './cell-color.ts'
import { cellText, isNumberCell } from './cell-text.ts'
import {
  type CellRange,
  COLUMN_WIDTH,
  type SheetOutline,
  type ShownCell,
  type WorkbookReply,
  type WorkbookRequest,
} from './workbook.ts'

let sheets: Worksheet[] = []
let palette: ReturnType<typeof paletteOf> = []

const MOST_COLUMNS = 16_384

/** The widths of files count letters of their usual font. */
const widthInPixels = (letters: number | undefined) =>
  letters === undefined ? COLUMN_WIDTH : Math.round(letters * 7 + 5)

function mergesOf(sheet: Worksheet): CellRange[] {
  const { merges = [] } = sheet.model as unknown as { merges?: string[] }
  return merges.flatMap(range => {
    const [, left, top, right, bottom] = /^([A-Z]+)(\d+):([A-Z]+)(\d+)$/.exec(range) ?? []
    if (!left || !right) return []
    return {
      bottom: Number(bottom) - 1,
      left: columnIndex(left),
      right: columnIndex(right),
      top: Number(top) - 1,
    }
  })
}

const columnIndex = (name: string) =>
  [...name].reduce((index, letter) => index * 26 + letter.charCodeAt(0) - 64, 0) - 1

function outline(sheet: Worksheet): SheetOutline {
  const count = Math.min(sheet.columnCount, MOST_COLUMNS)
  const rowHeights: Record<number, number> = {}
  sheet.eachRow((row, number) => {
    if (row.hidden) rowHeights[number - 1] = 0
    else if (row.height) rowHeights[number - 1] = Math.round((row.height * 4) / 3)
  })
  return {
    columnWidths: Array.from({ length: count }, (_, index) => {
      const { hidden, width } = sheet.getColumn(index + 1)
      return hidden ? 0 : widthInPixels(width)
    }),
    merges: mergesOf(sheet),
    name: sheet.name,
    rowCount: sheet.rowCount,
    rowHeights,
  }
}

/** Letters of the usual size are drawn as small as those of the page's lists. */
const pixelsOf = (points: number) => Math.round((points * 12) / 11)
const USUAL_SIZE = 12

const ALIGNMENTS: Record<string, 'center' | 'end' | 'start'> = {
  center: 'center',
  centerContinuous: 'center',
  left: 'start',
  right: 'end',
}

function styleOf({ alignment, fill, font, type, value }: Cell): ShownCell['style'] {
  const isCentred = type === ExcelJS.ValueType.Boolean || type === ExcelJS.ValueType.Error
  const usual = isCentred ? 'center' : isNumberCell(value) ? 'end' : undefined
  const align = ALIGNMENTS[alignment?.horizontal ?? ''] ?? usual
  const background =
    fill?.type === 'pattern' && fill.pattern === 'solid' ? cellColor(fill.fgColor, palette) : undefined
  const color = cellColor(font?.color, palette)
  const size = font?.size ? pixelsOf(font.size) : USUAL_SIZE
  const style = {
    ...(align && { align }),
    ...(background && { background }),
    ...(color && { color }),
    ...(font?.bold && { bold: true as const }),
    ...(font?.italic && { italic: true as const }),
    ...(size !== USUAL_SIZE && { size }),
    ...(font?.underline && { underline: true as const }),
    ...(alignment?.wrapText && { wrap: true as const }),
  }
  return Object.keys(style).length > 0 ? style : undefined
}

function cellsOf(sheet: Worksheet, rowNumber: number): ShownCell[] {
  const cells: ShownCell[] = []
  sheet.findRow(rowNumber)?.eachCell({ includeEmpty: false }, (cell, column) => {
    // The others of a merged range repeat its first one.
    if (cell.isMerged && cell.master !== cell) return
    const text = cellText(cell.value, cell.numFmt)
    const style = styleOf(cell)
    if (!text && !style?.background) return
    const link = cell.hyperlink
    cells.push({
      column: column - 1,
      text,
      ...(style && { style }),
      ...(link && /^(?:https?|mailto):/i.test(link) && { link }),
    })
  })
  return cells
}

async function answer(request: WorkbookRequest): Promise<WorkbookReply> {
  if (request.type === 'open') {
    const workbook = new ExcelJS.Workbook()
    await workbook.xlsx.load(request.content)
    const { themes } = workbook.model as unknown as { themes?: Record<string, string> }
    palette = paletteOf(themes?.theme1)
    sheets = workbook.worksheets.filter(sheet => sheet.state === 'visible')
    return { sheets: sheets.map(outline), type: 'opened' }
  }
  const { first, last, sheet } = request
  const rows = Array.from({ length: last - first + 1 }, (_, index) =>
    cellsOf(sheets[sheet] as Worksheet, first + index + 1),
  )
  return { first, rows, sheet, type: 'rows' }
}

addEventListener('message', async ({ data }: MessageEvent<WorkbookRequest>) => {
  postMessage(
    await answer(data).catch(
      (error): WorkbookReply => ({ message: String(error), problem: 'damaged', type: 'failed' }),
    ),
  )
})
