import {
  type BlockMaker,
  type BlockRecord,
  type BlockSchemaSource,
  isRecord,
  type TableContentRecord,
} from '../block-record.ts'

/** Callouts and toggles keep their whole block, children included, in one line of a code block. */

const PAYLOAD_VERSION = 1

export function writeFencePayload(block: BlockRecord): string {
  return encodeURIComponent(JSON.stringify({ block, version: PAYLOAD_VERSION }))
}

export function readFencePayload(
  text: string,
  type: 'callout' | 'toggleListItem',
  source: BlockSchemaSource,
  make: BlockMaker,
): BlockRecord | undefined {
  let payload: unknown
  try {
    payload = JSON.parse(decodeURIComponent(text.trim()))
  } catch {
    return undefined
  }
  if (!isRecord(payload) || payload.version !== PAYLOAD_VERSION) return undefined
  const { block } = payload
  if (!isRecord(block) || block.type !== type) return undefined
  return restoreBlock(block, source, make)
}

/** The editor refuses a whole document for one block of a type that it doesn't know: such a block stays as text. */
function restoreBlock(
  stored: Record<string, unknown>,
  source: BlockSchemaSource,
  make: BlockMaker,
): BlockRecord {
  const type = typeof stored.type === 'string' ? stored.type : ''
  const id = typeof stored.id === 'string' && stored.id ? stored.id : crypto.randomUUID()
  if (!Object.hasOwn(source.schema.blockSchema, type)) {
    const text = storedText(stored)
    return { ...make('paragraph', {}, text ? [{ type: 'text', text, styles: {} }] : []), id }
  }
  const children = Array.isArray(stored.children) ? stored.children.filter(isRecord) : []
  const block = make(
    type,
    isRecord(stored.props) ? stored.props : {},
    restoreContent(stored.content),
    children.map(child => restoreBlock(child, source, make)),
  )
  return { ...block, id }
}

/** JSON has no undefined: a column without a width comes back with null. */
function restoreContent(content: unknown): BlockRecord['content'] {
  if (!isRecord(content) || !Array.isArray(content.columnWidths)) return content as BlockRecord['content']
  const columnWidths = content.columnWidths.map((width: number | null) => width ?? undefined)
  return { ...content, columnWidths } as TableContentRecord
}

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
