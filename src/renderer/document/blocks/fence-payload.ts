/*
 * Stores a block with its children as one line of encoded JSON and reads it back against the
 * schema of the running editor. Reading checks the version and the expected type, then rebuilds
 * the block from the top down through the given maker. On that way unknown block types turn into
 * paragraphs, unknown styles are dropped and links with a refused address shrink to their label.
 */
import type { BlockType } from '../../../shared/document/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import {
  type BlockMaker,
  type BlockRecord,
  type BlockSchemaSource,
  type InlineItem,
  type TableContentRecord,
  type TextItem,
  textItem,
  toInlineItems,
} from './block-record.ts'
import { isAllowedLinkAddress } from './link-address.ts'

/** A whole block, with what is in it, in one line of a code block. */

const PAYLOAD_VERSION = 1

export function writeFencePayload(block: BlockRecord): string {
  // Percent-encoding leaves no line breaks or backticks in the result, so text within the block
  // can't end the fence around it.
  return encodeURIComponent(JSON.stringify({ block, version: PAYLOAD_VERSION }))
}

export function readFencePayload(
  text: string,
  type: BlockType,
  source: BlockSchemaSource,
  make: BlockMaker,
): BlockRecord | undefined {
  // The restoring is inside the try as well: a table row without a list of cells throws there and
  // also gives undefined.
  try {
    const payload: unknown = JSON.parse(decodeURIComponent(text.trim()))
    if (!isRecord(payload) || payload.version !== PAYLOAD_VERSION) return undefined
    const { block } = payload
    return isRecord(block) && block.type === type ? restoreBlock(block, source, make) : undefined
  } catch {
    // What is damaged stays the code block that it is stored as.
    return undefined
  }
}

/**
 * The editor refuses a whole document for one block, or one style, that it doesn't know. Such a block stays as text,
 * such a style goes.
 */
function restoreBlock(
  stored: Record<string, unknown>,
  source: BlockSchemaSource,
  make: BlockMaker,
): BlockRecord {
  const type = typeof stored.type === 'string' ? stored.type : ''
  const id = typeof stored.id === 'string' && stored.id ? stored.id : crypto.randomUUID()
  // Asks for own keys only, so a stored type such as "constructor" isn't found through the
  // prototype.
  if (!Object.hasOwn(source.schema.blockSchema, type)) {
    return { ...make('paragraph', {}, toInlineItems(storedText(stored))), id }
  }
  // Each child is restored by itself, so an unknown one becomes a paragraph while its parent and
  // siblings keep their types.
  const children = Array.isArray(stored.children) ? stored.children.filter(isRecord) : []
  const block = make(
    type,
    isRecord(stored.props) ? stored.props : {},
    restoreContent(stored.content, source),
    children.map(child => restoreBlock(child, source, make)),
  )
  return { ...block, id }
}

function restoreContent(content: unknown, source: BlockSchemaSource): BlockRecord['content'] {
  if (content === undefined) return undefined
  // Only a record with a list of rows is taken for a table; all else is read as inline content.
  if (!isRecord(content) || !Array.isArray(content.rows)) return restoreInline(content, source)
  const table = content as unknown as TableContentRecord
  return {
    ...table,
    // JSON has no undefined: a column without a width comes back with null.
    columnWidths: (table.columnWidths ?? []).map(width => width ?? undefined),
    rows: table.rows.map(row => ({
      ...row,
      cells: row.cells.map(cell => ({ ...cell, content: restoreInline(cell.content, source) })),
    })),
  }
}

function restoreInline(content: unknown, { schema }: BlockSchemaSource): InlineItem[] {
  const isKnown = ([style]: [string, unknown]) => Object.hasOwn(schema.styleSchema, style)
  const restoreText = ({ text, styles }: TextItem) =>
    textItem(text, Object.fromEntries(Object.entries(styles).filter(isKnown)))
  // One link may become several items: with a refused address, its label's text items take its
  // place.
  return toInlineItems(content).flatMap((item): InlineItem[] => {
    if (item.type === 'text') return [restoreText(item)]
    if (item.type !== 'link') return [item]
    const label = item.content.map(restoreText)
    return isAllowedLinkAddress(item.href) ? [{ ...item, content: label }] : label
  })
}

/**
 * The block's own text comes first, then one line for each child that has text: "a" with the
 * children "b" and "" gives "a" and "b" on two lines.
 */
function storedText(block: Record<string, unknown>): string {
  const children = Array.isArray(block.children) ? block.children.filter(isRecord) : []
  return [contentText(block.content), ...children.map(storedText)].filter(text => text !== '').join('\n')
}

function contentText(content: unknown): string {
  if (typeof content === 'string') return content
  if (Array.isArray(content)) return content.map(contentText).join('')
  if (!isRecord(content)) return ''
  return typeof content.text === 'string' ? content.text : contentText(content.content)
}
