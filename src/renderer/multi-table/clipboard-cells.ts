import {
  cellOf,
  FIELD_TYPES,
  type MultiTableField,
  type MultiTableFieldType,
  type MultiTableRow,
  parseLinkItems,
  serializeLinkItems,
} from '../../shared/multi-table/index.ts'
import type { CellChange } from './cell-changes.ts'
import { DEFAULT_DATE_FORMAT } from './cells/date-formats.ts'
import { dateModeOf, readDateText } from './cells/date-values.ts'
import {
  type CellPosition,
  fieldIndexOf,
  rowIndexOf,
  type SelectionBounds,
  type ShownCells,
} from './grid-cells.ts'

/** Cells as they travel over the clipboard: one text for each, in lines. */
export type CellTexts = string[][]

export function copiedCells(
  rows: readonly MultiTableRow[],
  fields: readonly Pick<MultiTableField, 'id'>[],
): CellTexts {
  return rows.map(row => fields.map(({ id }) => String(cellOf(row, id) ?? '')))
}

/** Plain text knows no line break inside a cell. */
export function formatCopiedCells(cells: CellTexts): string {
  return cells.map(line => line.join('\t')).join('\n')
}

export function formatCopiedTable(cells: CellTexts): string {
  const cellHtml = (text: string) => {
    const escaped = text.replace(/[&<>]/g, character => `&#${character.charCodeAt(0)};`)
    return `<td style="white-space:pre-wrap">${escaped.replaceAll('\n', '<br>')}</td>`
  }
  const lines = cells.map(line => `<tr>${line.map(cellHtml).join('')}</tr>`)
  return `<table><tbody>${lines.join('')}</tbody></table>`
}

export function readPastedCells(clipboard: Pick<DataTransfer, 'getData'>): CellTexts {
  return parsePastedTable(clipboard.getData('text/html')) ?? parsePastedCells(clipboard.getData('text/plain'))
}

export function parsePastedCells(text: string): CellTexts {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  if (lines.at(-1) === '') lines.pop()
  return lines.map(line => line.split('\t'))
}

/** Only for what is a table and nothing else: of a whole page its text is meant. */
export function parsePastedTable(html: string): CellTexts | undefined {
  if (!/<table/i.test(html)) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const table = body.querySelector('table')
  if (!table || body.querySelectorAll('table').length > 1) return undefined
  for (const hidden of body.querySelectorAll('style, script')) hidden.remove()
  const cells = readTable(table)
  table.remove()
  return body.textContent.trim() === '' && cells.length > 0 ? cells : undefined
}

/** A merged cell has its text in the first of its places. */
function readTable(table: HTMLTableElement): CellTexts {
  const lines: CellTexts = [...table.rows].map(() => [])
  for (const [index, row] of [...table.rows].entries()) {
    let column = 0
    for (const cell of row.cells) {
      while (lines[index]![column] !== undefined) column++
      for (const line of lines.slice(index, index + Math.max(1, cell.rowSpan))) {
        for (let place = 0; place < cell.colSpan; place++) line[column + place] = ''
      }
      lines[index]![column] = textOf(cell)
    }
  }
  return lines.map(line => Array.from(line, text => text ?? ''))
}

/** Each stands on lines of its own. */
const BLOCKS = /^(?:ADDRESS|BLOCKQUOTE|DIV|DL|DT|DD|H[1-6]|LI|OL|P|PRE|UL)$/
/** Where one begins or ends: any number of them together are one line break. */
const EDGE = '\u0000'

function textOf(cell: HTMLTableCellElement): string {
  const isExact = cell.style.whiteSpace.startsWith('pre')
  const textOfNode = (node: Node): string => {
    if (node.nodeName === 'BR') return '\n'
    if (node.nodeType !== Node.TEXT_NODE) {
      const text = [...node.childNodes].map(textOfNode).join('')
      return BLOCKS.test(node.nodeName) ? `${EDGE}${text}${EDGE}` : text
    }
    return isExact ? node.nodeValue! : node.nodeValue!.replace(/[ \t\r\n]+/g, ' ')
  }
  const [first = '', ...others] = textOfNode(cell).split(EDGE)
  const blocks = [first, ...others].filter(block => block.trim() !== '')
  const text = others.length === 0 ? first : blocks.map(block => block.replace(/\n$/, '')).join('\n')
  return isExact
    ? text
    : text
        .replaceAll('\u00a0', ' ')
        .replace(/ *\n */g, '\n')
        .trim()
}

/** One copied cell for every selected one. */
export function filledCells(text: string, bounds: SelectionBounds): CellTexts {
  const line = Array<string>(bounds.endFieldIndex - bounds.startFieldIndex + 1).fill(text)
  return Array<string[]>(bounds.endRowIndex - bounds.startRowIndex + 1).fill(line)
}

export interface PastedCells {
  changes: CellChange[]
  /** How many of the lines found a record. */
  rowCount: number
}

/** Cells go to what is shown, from the start on to the right and down. What has no place there is dropped. */
export function placePastedCells(
  cells: CellTexts,
  start: CellPosition,
  { fields, rows }: ShownCells,
): PastedCells {
  const firstRow = rowIndexOf(rows, start.rowId)
  const firstField = fieldIndexOf(fields, start.fieldId)
  if (firstRow === -1 || firstField === -1) return { changes: [], rowCount: 0 }
  const lines = cells.slice(0, rows.length - firstRow)
  const changes = lines.flatMap((line, lineIndex) => {
    const { id: rowId } = rows[firstRow + lineIndex]!
    return line.slice(0, fields.length - firstField).map((text, index) => {
      const field = fields[firstField + index]!
      return { fieldId: field.id, rowId, value: PASTE_READERS[field.type](text, field) }
    })
  })
  return { changes, rowCount: lines.length }
}

type PasteReader = (text: string, field: MultiTableField) => unknown

const asText: PasteReader = text => text

function asAttachments(text: string, { type }: MultiTableField): string {
  const shown = FIELD_TYPES[type].attachments
  return serializeLinkItems(parseLinkItems(text).filter(item => item.type === shown))
}

/** What a cell gets of a pasted text. What it could not show empties it. */
const PASTE_READERS: Readonly<Record<MultiTableFieldType, PasteReader>> = {
  boolean: text => text.trim().toLowerCase(),
  date: (text, field) => readDateText(text, dateModeOf(field), field.dateFormat ?? DEFAULT_DATE_FORMAT),
  files: asAttachments,
  link: asAttachments,
  'multi-select': text => text.split(','),
  number: text => (text.trim() === '' ? undefined : ungrouped(text.trim())),
  person: asText,
  select: asText,
  superlink: asAttachments,
  text: asText,
}

/** Spreadsheets copy numbers as they show them. */
function ungrouped(text: string): string {
  return /^[-+]?\d{1,3}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text
}
