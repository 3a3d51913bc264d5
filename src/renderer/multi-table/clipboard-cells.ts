import {
  type AttachmentItem,
  cellOf,
  createPrefixedId,
  isLinkFieldType,
  type MultiTableField,
  type MultiTableRow,
  parseLinkItems,
  serializeLinkItems,
} from '../../shared/multi-table/index.ts'
import { placeCells } from '../base/merged-cells.ts'
import type { CellChange } from './cell-changes.ts'
import { type CellPosition, fieldIndexOf, rowIndexOf, type ShownCells } from './grid-cells.ts'
import { pasteReader } from './pasted-values.ts'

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

/** Files and links are told by their names and addresses. Their list goes along unseen, for another table. */
export function formatCopiedTable(
  cells: CellTexts,
  fields: readonly Pick<MultiTableField, 'type'>[],
): string {
  const cellHtml = (text: string, index: number) => {
    const items = isLinkFieldType(fields[index]!.type) ? parseLinkItems(text) : []
    if (items.length > 0) return `<td ${LIST}="${escaped(text)}">${items.map(itemHtml).join(', ')}</td>`
    return `<td style="white-space:pre-wrap">${escaped(text).replaceAll('\n', '<br>')}</td>`
  }
  const lines = cells.map(line => `<tr>${line.map(cellHtml).join('')}</tr>`)
  return `<table><tbody>${lines.join('')}</tbody></table>`
}

const LIST = 'data-multi-table-items'

function itemHtml({ name, url }: AttachmentItem): string {
  return /^https?:/i.test(url) ? `<a href="${escaped(url)}">${escaped(name)}</a>` : escaped(name)
}

function escaped(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)
}

export function readPastedCells(clipboard: Pick<DataTransfer, 'getData'>): CellTexts {
  return parsePastedTable(clipboard.getData('text/html')) ?? parsePastedCells(clipboard.getData('text/plain'))
}

/**
 * With a line break, a tab or a quote in it, other programs put a cell between quotes. Another quoted word is somebody's
 * own.
 */
export function parsePastedCells(text: string): CellTexts {
  const plain = text.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n')
  const cell = /(?:"([^"]*(?:""[^"]*)*)"(?=[\t\n]|$)|([^\t\n]*))([\t\n]|$)/y
  const lines: CellTexts = []
  let line: string[] = []
  while (cell.lastIndex < plain.length || line.length > 0) {
    const [, quoted, bare = '', last] = cell.exec(plain)!
    const isWrapped = quoted !== undefined && /[\t\n"]/.test(quoted)
    line.push(isWrapped ? quoted.replaceAll('""', '"') : quoted === undefined ? bare : `"${quoted}"`)
    if (last === '\t') continue
    lines.push(line)
    line = []
  }
  return lines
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
  return placeCells([...table.rows]).map(({ cells, length }) => {
    const line = Array<string>(length).fill('')
    for (const { cell, column } of cells)
      line[column] = cell.getAttribute(LIST) ?? linkOf(cell) ?? textOf(cell as HTMLElement)
    return line
  })
}

/** The list of a cell that is one link and nothing else. */
function linkOf(cell: Element): string | undefined {
  const link = cell.querySelector('a')
  const name = cell.textContent.trim()
  if (!link || name === '' || link.textContent.trim() !== name || !/^https?:/i.test(link.href))
    return undefined
  return serializeLinkItems([{ id: createPrefixedId('link'), name, type: 'link', url: link.href }])
}

/** Each stands on lines of its own. */
const BLOCKS = /^(?:ADDRESS|BLOCKQUOTE|DIV|DL|DT|DD|H[1-6]|LI|OL|P|PRE|UL)$/
/** Where one begins or ends: any number of them together are one line break. */
const EDGE = '\u0000'

function textOf(cell: HTMLElement): string {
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
        .replace(/(?:(?<! ) +)?\n */g, '\n')
        .trim()
}

export interface PastedCells {
  changes: CellChange[]
  /** How many texts no cell could hold. */
  lostCount: number
  /** How many lines found no record, and how many columns no field. */
  left: { fields: number; rows: number }
  /** How many numbers have more digits than a number keeps. */
  roundedCount: number
}

const NOTHING_PASTED: PastedCells = {
  changes: [],
  left: { fields: 0, rows: 0 },
  lostCount: 0,
  roundedCount: 0,
}

/** Cells go to what is shown, from the start on to the right and down. What has no place there is left over. */
export function placePastedCells(
  cells: CellTexts,
  start: CellPosition,
  { fields, rows }: ShownCells,
): PastedCells {
  const firstRow = rowIndexOf(rows, start.rowId)
  const firstField = fieldIndexOf(fields, start.fieldId)
  if (firstRow === -1 || firstField === -1) return NOTHING_PASTED
  const lines = cells.slice(0, rows.length - firstRow)
  const columnCount = cells.reduce((most, { length }) => Math.max(most, length), 0)
  const columns = fields.slice(firstField, firstField + columnCount).map((field, index) => ({
    field,
    read: pasteReader(
      field,
      cells.map(line => line[index] ?? ''),
    ),
  }))
  let lostCount = 0
  let roundedCount = 0
  const changes = lines.flatMap((line, lineIndex) => {
    const { id: rowId } = rows[firstRow + lineIndex]!
    return line.slice(0, columns.length).map((text, index) => {
      const { field, read } = columns[index]!
      const { isLost, isRounded, value } = read(text)
      if (isLost && field.source.kind !== 'system') lostCount++
      if (isRounded) roundedCount++
      return { fieldId: field.id, rowId, value }
    })
  })
  const left = {
    fields: Math.max(0, columnCount - (fields.length - firstField)),
    rows: cells.length - lines.length,
  }
  return { changes, left, lostCount, roundedCount }
}
