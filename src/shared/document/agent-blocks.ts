import { AGENT_LIST_BLOCK_TYPES, AGENT_TEXT_BLOCK_TYPES } from '../agent-tools/document-tools.ts'
import type { MessageArtifact } from '../conversation.ts'
import { isRecord, trimmedText } from '../unknown-values.ts'
import { ASSET_URL_PREFIX } from './media-address.ts'

/** What agents may make of a document's blocks, as plain data: for documents in a Task and on a canvas alike. */

export interface AgentBlock {
  id?: string
  type?: string
  props?: Record<string, unknown>
  /** Text alone, or a list of pieces with their looks. */
  content?: unknown
  children?: AgentBlock[]
}

type Members = Record<string, unknown>

const isWholeBetween = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most

const isOneOf = (types: readonly string[], type: unknown) => types.includes(type as string)

export const isAgentTextBlockType = (type: unknown) => isOneOf(AGENT_TEXT_BLOCK_TYPES, type)

export function newAgentBlockId(): string {
  return `mcp-block-${Date.now()}-${Math.random().toString(36).slice(2)}`
}

/** The text of a block's content, without its looks. */
export function inlineContentText(content: unknown): string {
  if (typeof content === 'string') return content
  if (Array.isArray(content)) return content.map(inlineContentText).join('')
  if (!isRecord(content)) return ''
  return typeof content.text === 'string' ? content.text : inlineContentText(content.content)
}

export function deepCopyForAgent<Value>(blocks: Value): Value {
  try {
    return JSON.parse(JSON.stringify(blocks))
  } catch (cause) {
    throw new Error('BlockNote document data cannot be serialized for the Agent.', { cause })
  }
}

/** The arguments of a tool call, with a generated file that they named. */
export function withAssetAttachment(
  props: unknown,
  { assetRef, fileName: name }: Pick<MessageArtifact, 'assetRef' | 'fileName'>,
): Members {
  const url = ASSET_URL_PREFIX + assetRef
  const attachment = { id: `asset-${assetRef}`, name, type: 'file', url }
  return { ...(isRecord(props) && props), attachment, name, url }
}

/** Top-level blocks that weren't there before. */
export function listNewBlockIds(known: Iterable<unknown>, blocks: readonly AgentBlock[]): string[] {
  const before = new Set(known)
  return blocks.flatMap(({ id }) => (id?.trim() && !before.has(id) ? [id] : []))
}

export function findBlockById<Block extends AgentBlock>(
  blocks: readonly Block[],
  id: string,
): Block | undefined {
  for (const block of blocks) {
    const found = block.id === id ? block : findBlockById((block.children ?? []) as Block[], id)
    if (found) return found
  }
  return undefined
}

/** A block is named by its id at any depth, or by its place among the top-level ones. */
export function findBlockByIdOrIndex<Block extends AgentBlock>(
  blocks: readonly Block[],
  input: { blockId?: unknown; index?: unknown },
): Block | undefined {
  const id = trimmedText(input.blockId)
  if (id) return findBlockById(blocks, id)
  return Number.isInteger(input.index) ? blocks[input.index as number] : undefined
}

/** Blocks without the changed one in them stay the same objects. */
export function replaceBlockInTree<Block extends AgentBlock>(
  blocks: readonly Block[],
  old: Block,
  ...changed: Block[]
): Block[] {
  return blocks.flatMap(block => {
    if (block === old) return changed
    if (!block.children?.length) return block
    const children = replaceBlockInTree(block.children, old, ...changed)
    return children.every((child, index) => child === block.children![index]) ? block : { ...block, children }
  })
}

/** Nothing for an alignment that there isn't. List items stand on the left alone. */
export function normalizeTextAlignment(input: Members, type?: unknown): Members | undefined {
  const isList = isOneOf(AGENT_LIST_BLOCK_TYPES, type)
  if (!Object.hasOwn(input, 'textAlignment')) return isList ? { textAlignment: 'left' } : {}
  const textAlignment = trimmedText(input.textAlignment)
  const allowed = isList ? ['left'] : ['left', 'center', 'right', 'justify']
  return allowed.includes(textAlignment) ? { textAlignment } : undefined
}

/** What an agent may say of a text block beside its text, each with the values that it takes. */
const ALLOWED_BLOCK_PROPS: Readonly<Record<string, (value: unknown) => boolean>> = {
  checked: value => typeof value === 'boolean',
  language: value => typeof value === 'string',
  level: value => isWholeBetween(value, 1, 6),
  start: value => isWholeBetween(value, 1, 3999),
  textAlignment: () => true,
}

/** The props of a text block, or nothing when one of them is none or has no such value. */
export function normalizeBlockProps(input: unknown, type?: unknown): Members | undefined {
  if (input !== undefined && !isRecord(input)) return undefined
  const props = input ?? {}
  const isAllowed = ([name, value]: [string, unknown]) =>
    Object.hasOwn(ALLOWED_BLOCK_PROPS, name) && ALLOWED_BLOCK_PROPS[name]!(value)
  const alignment = normalizeTextAlignment(props, type)
  if (!alignment || !Object.entries(props).every(isAllowed)) return undefined
  const language = typeof props.language === 'string' && { language: props.language.trim() }
  return { ...props, ...language, ...alignment }
}

/** A block with an agent's changes, or nothing when it can't have them. */
export function applyBlockUpdate<Block extends AgentBlock>(
  block: Block,
  update: Members,
  isTitle: boolean,
): Block | undefined {
  const type = isTitle ? 'heading' : trimmedText(update.type) || block.type
  const changesType = type !== block.type
  const isText = isAgentTextBlockType(type)
  const content = Object.hasOwn(update, 'content') ? update.content : undefined
  if (!type || (changesType && !isText)) return undefined
  // A picture or a table has no text that could be replaced.
  if (content !== undefined && isText !== (typeof content === 'string')) return undefined

  let props = isRecord(block.props) ? block.props : {}
  if (update.props !== undefined) {
    const given = isText ? normalizeBlockProps(update.props, type) : update.props
    if (!isRecord(given)) return undefined
    props = changesType ? given : { ...props, ...given }
  }
  return {
    ...block,
    type,
    content: content ?? (changesType ? '' : block.content),
    props: isTitle ? { ...props, level: 1 } : props,
  }
}
