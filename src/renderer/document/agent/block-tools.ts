import {
  type AgentBlock,
  applyBlockUpdate,
  findBlockById,
  findBlockByIdOrIndex,
  newAgentBlockId,
  replaceBlockInTree,
} from '../../../shared/document/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { ensureDocumentTitleHeading } from '../blocks/document-title.ts'
import { normalizeAgentBlock, normalizeBlocks } from './agent-block.ts'
import { setEmbeddedTableFile } from './embedded-table.ts'

type Members = Record<string, unknown>

/** What became of a document's blocks. After a refusal they are as they were. */
export interface BlockToolOutcome {
  blocks: AgentBlock[]
  success: boolean
  message: string
  createdBlockIds?: string[]
  movedBlockIds?: string[]
  updatedBlockId?: string
}

/** The changed blocks, or why nothing can be changed. */
type Change = string | Omit<BlockToolOutcome, 'success'>
type Tool = (blocks: AgentBlock[], args: Members) => Change

/**
 * Applies one of the tools that change single blocks to a document's blocks, wherever that is kept. Blocks that it leaves
 * alone stay the same objects. A generated file that the arguments name has to be in them, as `withAssetAttachment` puts
 * it there.
 */
export function applyBlockInsertTool(
  stored: readonly AgentBlock[],
  toolName: string,
  args: Members,
): BlockToolOutcome {
  const blocks: AgentBlock[] = ensureDocumentTitleHeading(normalizeBlocks(stored))
  const tool = Object.hasOwn(TOOLS, toolName) ? TOOLS[toolName] : undefined
  const change = tool?.(blocks, args) ?? `Current tool is not handled by the block adapter: ${toolName}`
  return typeof change === 'string'
    ? { blocks, message: change, success: false }
    : { ...change, success: true }
}

const TOOLS: Readonly<Record<string, Tool>> = {
  blocknote_insert_asset: (blocks, { index, name, url }) =>
    insertBlock(blocks, { name, type: 'image', url }, index, 'Generated image inserted.'),
  blocknote_insert_block: (blocks, { block, index }) =>
    insertBlock(blocks, block, index, 'Document blocks inserted.'),
  blocknote_set_table_file(blocks, args) {
    const changed = setEmbeddedTableFile(blocks, args)
    return typeof changed === 'string'
      ? changed
      : { blocks: changed, message: 'Embedded table file updated.' }
  },
  blocknote_update_block: updateBlock,
  blocknote_move_blocks: moveBlocks,
  blocknote_delete_blocks: deleteBlocks,
}

function insertBlock(blocks: AgentBlock[], input: unknown, index: unknown, message: string): Change {
  let block = normalizeAgentBlock(input)
  if (!block) return 'block must contain a valid type.'
  // Two blocks with one id could no longer be told apart.
  if (findBlockById(blocks, block.id!)) block = { ...block, id: newAgentBlockId() }
  const place = Number.isInteger(index) ? Math.max(1, Math.min(Number(index), blocks.length)) : blocks.length
  return { blocks: blocks.toSpliced(place, 0, block), createdBlockIds: [block.id!], message }
}

function updateBlock(blocks: AgentBlock[], { block, blockId, content, index }: Members): Change {
  if (isRecord(block) && typeof content === 'string') return 'Give block or content, not both.'
  const update = isRecord(block) ? block : typeof content === 'string' ? { content } : undefined
  const target = findBlockByIdOrIndex(blocks, { blockId, index })
  if (!target || !update) return 'The document block to update was not found.'
  if (target.type === 'multiTable') {
    return 'Embedded multi-dimensional tables must be changed with multitable_* tools and their blockId.'
  }
  const changed = applyBlockUpdate(target, update, target === blocks[0])
  if (!changed) return 'block content is invalid.'
  return {
    blocks: replaceBlockInTree(blocks, target, normalizeBlocks(changed)),
    message: 'Document block updated.',
    updatedBlockId: target.id,
  }
}

function moveBlocks(blocks: AgentBlock[], { afterBlockId, beforeBlockId, blockIds }: Members): Change {
  const ids = textsOf(blockIds)
  const titleId = blocks[0]!.id!
  const destinations = [beforeBlockId, afterBlockId].filter(id => typeof id === 'string' && id !== '')
  const [destination] = destinations as string[]
  const isBefore = destination === beforeBlockId
  if (ids.length === 0) return 'blockIds must name at least one block.'
  if (destinations.length > 1) return 'Give beforeBlockId or afterBlockId, not both.'
  if (destination === undefined) return 'Give a destination: beforeBlockId or afterBlockId.'
  if (ids.includes(titleId)) return 'Title blocks are protected and cannot be moved.'
  if (isBefore && destination === titleId)
    return 'The title block is always first; nothing can move before it.'
  if (ids.includes(destination)) return 'The destination cannot be one of the blocks being moved.'
  const byId = new Map(blocks.map(block => [block.id, block]))
  const unknown = ids.filter(id => !byId.has(id))
  if (unknown.length > 0) return `No such block: ${unknown.join(', ')}.`
  if (!byId.has(destination)) return `No such block: ${destination}.`
  const moved = new Set(ids.map(id => byId.get(id)!))
  const others = blocks.filter(block => !moved.has(block))
  const place = others.findIndex(({ id }) => id === destination) + (isBefore ? 0 : 1)
  return {
    blocks: others.toSpliced(place, 0, ...moved),
    message: `Moved ${moved.size} block(s).`,
    movedBlockIds: ids,
  }
}

function deleteBlocks(blocks: AgentBlock[], { blockIds, indices }: Members): Change {
  const [title, ...body] = blocks
  const ids = new Set(textsOf(blockIds))
  const places = new Set(Array.isArray(indices) ? indices.filter(Number.isInteger) : [])
  if (places.has(0) || ids.has(title!.id!)) return 'Title blocks are protected and cannot be deleted.'
  const remaining = body.filter(({ id }, index) => !ids.has(id!) && !places.has(index + 1))
  const known = new Set(blocks.map(({ id }) => id))
  const missing = [
    ...[...ids].filter(id => !known.has(id)),
    ...[...places].filter(place => !blocks[place]).map(place => `index ${place}`),
  ].join(', ')
  const isDone = remaining.length < body.length || !missing
  const sentences = [isDone && 'Document block deleted.', missing && `No such block: ${missing}.`]
  return { blocks: [title!, ...remaining], message: sentences.filter(Boolean).join(' ') }
}

/** The texts of a list, each once. */
function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? [...new Set(list.filter(entry => typeof entry === 'string'))] : []
}
