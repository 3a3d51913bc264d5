import { TextSelection } from 'prosemirror-state'
import {
  type AgentBlock,
  findBlockById,
  newAgentBlockId,
  replaceBlockInTree,
} from '../../../shared/document/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { blockPosition } from '../block-index.ts'
import { inlineText, toInlineItems } from '../blocks/block-record.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { withKeptBlocks } from '../replace-blocks.ts'
import type { TypedBlocks } from './typed-blocks.ts'

type Block = DocumentEditor['document'][number]

interface Change {
  after: readonly AgentBlock[]
  before: readonly AgentBlock[]
  /** The block that the agent has changed, if it is one. */
  updatedId: string | undefined
}

interface KeptWords {
  blocks: readonly AgentBlock[]
  /** To be called once the blocks are shown. */
  follow?: () => void
}

/** Without their looks, except in a table. */
const wordsOf = ({ content }: AgentBlock): string =>
  isRecord(content) ? JSON.stringify(content) : inlineText(toInlineItems(content))

/**
 * What the user has written in a block since the agent read it, which it can't know of, stays: below what the agent makes
 * of that block, with the cursor in it, or where it wanted the block to go.
 */
export function keepWords(
  editor: DocumentEditor,
  typed: TypedBlocks,
  since: number,
  { after, before, updatedId }: Change,
): KeptWords | undefined {
  if (updatedId === undefined) {
    const kept = typed.since(since).filter(({ id }) => !findBlockById(after, id))
    return kept.length > 0
      ? { blocks: withKeptBlocks(before as Block[], after as Block[], kept) as unknown as AgentBlock[] }
      : undefined
  }
  const old = findBlockById(before, updatedId)
  const updated = findBlockById(after, updatedId)
  if (!old || !updated || old === before[0] || !typed.isNew(old, since)) return undefined
  const words = wordsOf(old)
  // It may only have ticked the task.
  if (!words || words === wordsOf(updated)) return undefined
  const own = { ...old, children: [], id: newAgentBlockId() }
  const moveCursor = cursorMove(editor, updatedId, own.id)
  return {
    blocks: replaceBlockInTree(after, updated, updated, own),
    follow() {
      typed.move(updatedId, own.id)
      moveCursor?.()
    },
  }
}

/**
 * An agent that changes or deletes a text also means what the Enter key has cut off it since it read that. The words there
 * go, and the new line stays.
 */
export function withoutRests(
  typed: TypedBlocks,
  since: number,
  { after, before, updatedId }: Change,
): readonly AgentBlock[] {
  const ids = new Set(after.map(({ id }) => id))
  const isReworded = (id: string) => {
    const [old, now] = [before, after].map(blocks => findBlockById(blocks, id))
    return old !== undefined && now !== undefined && wordsOf(old) !== wordsOf(now)
  }
  const changed =
    updatedId === undefined
      ? before.flatMap(({ id }) => (id === undefined || ids.has(id) ? [] : id))
      : [updatedId].filter(isReworded)
  let blocks = after
  for (const id of changed.filter(id => !typed.isNew({ id }, since))) {
    for (const rest of typed.restsOf(id, since)) {
      const block = findBlockById(blocks, rest)
      if (block) blocks = replaceBlockInTree(blocks, block, { ...block, content: [] })
    }
  }
  return blocks
}

/** Brings a selection that is within one block to the same place in another one, which has the same text. */
function cursorMove(editor: DocumentEditor, fromId: string, toId: string): (() => void) | undefined {
  return editor.transact(({ doc, selection }) => {
    const start = blockPosition(doc, fromId)
    const { anchor, head } = selection
    const end = start === undefined ? 0 : start + 1 + doc.nodeAt(start + 1)!.nodeSize
    if (start === undefined || Math.min(anchor, head) < start || Math.max(anchor, head) > end)
      return undefined
    return () =>
      editor.transact(transaction => {
        const distance = blockPosition(transaction.doc, toId)! - start
        const [$anchor, $head] = [anchor, head].map(place => transaction.doc.resolve(place + distance))
        transaction.setSelection(TextSelection.between($anchor!, $head!))
      })
  })
}
