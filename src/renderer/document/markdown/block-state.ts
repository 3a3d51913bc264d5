import { type ColumnWidth, isColumnWidth } from '../../../shared/document/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { fenceOf } from '../blocks/block-kinds.ts'
import type { BlockRecord, InlineItem, TableContentRecord, TextItem } from '../blocks/block-record.ts'
import { isWidth } from '../blocks/media-fences.ts'
import { InlineBuilder } from './inline-builder.ts'

/** Column widths, colours and alignments: what the trailers of a document hold, taken from blocks and put back. */

export function tableWidthsOf(blocks: readonly BlockRecord[]): ColumnWidth[][] {
  return tablesIn(blocks).map(({ columnWidths, rows }) => {
    const columnCount = Math.max(columnWidths.length, rows[0]?.cells.length ?? 0)
    return Array.from({ length: columnCount }, (_, column) => {
      const width = columnWidths[column]
      return isColumnWidth(width) ? width : null
    })
  })
}

export function applyTableWidths(blocks: readonly BlockRecord[], widths: ColumnWidth[][]): void {
  const tables = tablesIn(blocks)
  const fits =
    tables.length === widths.length &&
    tables.every((table, index) => table.columnWidths.length === widths[index]!.length)
  if (!fits) return
  for (const [index, table] of tables.entries()) {
    table.columnWidths = widths[index]!.map(width => width ?? undefined)
  }
}

function tablesIn(blocks: readonly BlockRecord[]): TableContentRecord[] {
  return blocks.flatMap(block => [
    ...(block.type === 'table' && isRecord(block.content)
      ? [block.content as unknown as TableContentRecord]
      : []),
    ...tablesIn(block.children),
  ])
}

export const COLOR_STYLES: ReadonlySet<string> = new Set(['backgroundColor', 'textColor'])

function isKeptKey(key: string): boolean {
  return COLOR_STYLES.has(key) || key === 'textAlignment' || key === 'previewWidth' || key === 'headerCols'
}

function isKeptValue(key: string, value: unknown): boolean {
  if (COLOR_STYLES.has(key)) return typeof value === 'string' && value !== 'default'
  if (key === 'textAlignment') return value === 'center' || value === 'right' || value === 'justify'
  if (key === 'headerCols') return value === 1
  return key === 'previewWidth' && isWidth(value)
}

/** The blocks with nothing left in them but the values to keep; null when there are none. */
export function colorsOf(value: unknown, isStoredWhole = false): unknown {
  if (Array.isArray(value)) {
    if (!isStoredWhole && isInlineContent(value)) return inlineColors(value)
    return sparseList(value.map(item => colorsOf(item, isStoredWhole)))
  }
  if (!isRecord(value)) return null
  // These come back exactly as they were, down to how their text is divided.
  const isWhole = isStoredWhole || fenceOf(value.type)?.holdsBlocks
  let kept: Record<string, unknown> | null = null
  for (const key in value) {
    const child = value[key]
    const colors = isKeptValue(key, child) ? child : colorsOf(child, isWhole)
    if (colors !== null) {
      kept ??= {}
      kept[key] = colors
    }
  }
  return kept
}

function sparseList(items: unknown[]): unknown[] | null {
  return items.some(item => item !== null) ? items : null
}

const INLINE_TYPES = new Set(['text', 'link', 'inlineImage', 'inlineMath'])

function isInlineContent(value: unknown[]): value is InlineItem[] {
  return value.length > 0 && value.every(item => isRecord(item) && INLINE_TYPES.has(item.type as string))
}

/**
 * Markdown gives "one red word" back as a single text. Where colours divide a text, every part's length is kept, so that
 * the reader can divide it again.
 */
function inlineColors(content: InlineItem[]): unknown[] | null {
  if (!content.some(hasColors)) return null
  const colors = content.map(item =>
    item.type === 'link' ? objectOrNull('content', inlineColors(item.content)) : colorsOf(item),
  )
  if (!sparseList(colors)) return null
  if (withoutColors(content).length === content.length) return colors
  return content.map((item, index) =>
    item.type === 'text' ? { length: item.text.length, ...(colors[index] as object | null) } : colors[index],
  )
}

function objectOrNull(key: string, value: unknown): Record<string, unknown> | null {
  return value === null ? null : { [key]: value }
}

function hasColors(item: InlineItem): boolean {
  if (item.type === 'link') return item.content.some(hasColors)
  return item.type === 'text' && ('textColor' in item.styles || 'backgroundColor' in item.styles)
}

/** Inline content as Markdown keeps it. */
export function withoutColors(content: readonly InlineItem[]): readonly InlineItem[] {
  if (!content.some(hasColors)) return content
  const builder = new InlineBuilder()
  builder.add(content, style => !COLOR_STYLES.has(style))
  return builder.pieces as InlineItem[]
}

/** Sets the kept values in blocks that were just read. What has no counterpart there is passed over. */
export function applyColors(target: unknown, colors: unknown): void {
  if (Array.isArray(target)) {
    if (!Array.isArray(colors)) return
    if (colors.some(entry => isRecord(entry) && typeof entry.length === 'number')) divideText(target, colors)
    for (const [index, entry] of colors.entries()) applyColors(target[index], entry)
    return
  }
  if (!isRecord(target) || !isRecord(colors)) return
  for (const [key, value] of Object.entries(colors)) {
    if (isKeptValue(key, value)) target[key] = value
    else if (Object.hasOwn(target, key)) applyColors(target[key], value)
  }
}

/**
 * Whether a text that was read says what it has to. The trailers can still add colours and alignments to it, but they can't
 * take any away. Widths are all their own.
 */
export function readsAs(read: unknown, wanted: unknown, key = ''): boolean {
  if (read === wanted || (isKeptKey(key) && !isKeptValue(key, read))) return true
  if (Array.isArray(read) && Array.isArray(wanted)) {
    const isText = isInlineContent(read) && isInlineContent(wanted)
    const [items, others] = isText ? [withoutColors(read), withoutColors(wanted)] : [read, wanted]
    return items.length === others.length && items.every((item, index) => readsAs(item, others[index]))
  }
  if (!isRecord(read) || !isRecord(wanted)) return false
  return Object.keys({ ...read, ...wanted }).every(
    name => name === 'id' || name === 'columnWidths' || readsAs(read[name], wanted[name], name),
  )
}

function divideText(content: InlineItem[], parts: readonly unknown[]): void {
  const rest = content.splice(0)
  for (const part of parts) {
    const item = rest[0]
    const length = isRecord(part) && typeof part.length === 'number' ? part.length : undefined
    if (item?.type === 'text' && length !== undefined && length > 0 && length < item.text.length) {
      content.push({ ...item, styles: { ...item.styles }, text: item.text.slice(0, length) })
      rest[0] = { ...item, styles: { ...item.styles }, text: item.text.slice(length) } satisfies TextItem
    } else if (item) {
      content.push(item)
      rest.shift()
    }
  }
  content.push(...rest)
}
