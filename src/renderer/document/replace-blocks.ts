import type { Node } from 'prosemirror-model'
import { changeNodes, childrenOf, keepingSelection } from './change-nodes.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { findAlike, findParts, stretches } from './markdown/merge-changes.ts'
import { documentBlockToNode } from './table/table-nodes.ts'

type Block = DocumentEditor['document'][number]

/**
 * Makes the document consist of these blocks, in one step that can be taken back. Those that it has already, given as the
 * editor's own objects, stay untouched, and of a changed one only what differs: the cursor and whatever is drawn there
 * stay, and a long document needs no longer than a short one. Answers where the block with the cursor was if
 * that is gone with its words.
 */
export function replaceBlocks(
  editor: DocumentEditor,
  wanted: readonly PartialDocumentBlock[],
): number | undefined {
  const shown = editor.document
  const known = new Set<unknown>(shown)
  const places = findParts(
    shown.map(({ id }) => ({ key: id })),
    wanted.map((block, index) => ({ key: known.has(block) ? block.id! : `new ${index}` })),
  )
  return editor.transact(transaction => {
    const group = transaction.doc.firstChild!
    const starts: number[] = []
    group.forEach((_, offset) => {
      starts.push(offset)
    })
    starts.push(group.content.size)
    const changes: { end: number; nodes: Node[]; start: number }[] = []
    for (const { from, index, next, place } of stretches(places, wanted.length)) {
      if (index === from && place === next) continue
      const nodes = wanted.slice(next, place).map(block => documentBlockToNode(block, editor.pmSchema))
      for (const node of nodes) node.check()
      changes.push({ end: index, nodes, start: from })
    }
    return keepingSelection(transaction, () => {
      // From the end, so that the places above stay as they were.
      for (const { end, nodes, start } of changes.reverse()) {
        const [from, to] = [starts[start]!, starts[end]!]
        changeNodes(transaction, childrenOf(group.copy(group.content.cut(from, to))), nodes, from + 1)
      }
    })
  })
}

/**
 * Says for each block of a new text which one of the document it is: the very object where nothing differs, else the new
 * one, with the id of the block that it was before. `keyOf` tells what else differs in nothing that matters.
 */
export function matchBlocks(
  shown: readonly Block[],
  wanted: readonly Block[],
  keyOf?: (block: Block) => string,
): Block[] {
  const keyed = (blocks: readonly Block[], key: (block: Block) => string) =>
    blocks.map(block => ({ block, key: key(block) }))
  const matched = [...wanted]
  const matchRest = (old: readonly Block[], start: number, end: number) => {
    const now = wanted.slice(start, end)
    for (const [index, place] of findAlike(old, now, wordsOfBlock, canBecome).entries()) {
      if (place === undefined) continue
      const [before, after] = [old[index]!, now[place]!]
      const children = matchBlocks(before.children, after.children ?? [], keyOf)
      matched[start + place] = { ...after, children, id: before.id } as Block
    }
  }
  const match = (old: readonly Block[], start: number, end: number, keys: ((block: Block) => string)[]) => {
    const [key, ...others] = keys
    if (old.length === 0 || start === end) return
    if (!key) return matchRest(old, start, end)
    const places = findParts(keyed(old, key), keyed(wanted.slice(start, end), key))
    for (const { from, index, next, place } of stretches(places, end - start)) {
      match(old.slice(from, index), start + next, start + place, others)
      if (index < old.length) matched[start + place] = old[index]!
    }
  }
  match(shown, 0, wanted.length, keyOf ? [textWithoutIds, keyOf] : [textWithoutIds])
  return matched
}

const isWritten = ({ content, type }: Block) => Array.isArray(content) && type !== 'codeBlock'
const canBecome = (old: Block, now: Block) => old.type === now.type || (isWritten(old) && isWritten(now))

const TEXTS = /"text":"((?:[^"\\]|\\.)*)"/g

const wordsOfBlock = (block: Block) =>
  [...textWithoutIds(block).matchAll(TEXTS)].flatMap(([, text]) => text!.match(/[\p{L}\p{N}]+/gu) ?? [])

/** Puts blocks that stay beside a new text where they stood, each below what has taken its place. */
export function withKeptBlocks(
  shown: readonly Block[],
  wanted: readonly Block[],
  kept: readonly Block[],
): Block[] {
  const blocks = [...wanted]
  const remaining = new Set([...wanted, ...kept])
  for (const block of kept) {
    const place = shown.indexOf(block)
    const above = shown.findLastIndex((other, index) => index < place && remaining.has(other))
    const below = shown.find((other, index) => index > place && remaining.has(other) && !kept.includes(other))
    const end = below ? blocks.indexOf(below) : blocks.length
    const start = above === -1 ? 0 : blocks.indexOf(shown[above]!) + 1
    blocks.splice(Math.min(end, start + place - above), 0, block)
  }
  return blocks
}

const texts = new WeakMap<Block, string>()

/** Of a whole document it takes a while, and can be done before it is needed: no block ever changes. */
export function textWithoutIds(block: Block): string {
  let text = texts.get(block)
  if (text === undefined) {
    text = JSON.stringify(block, (name, value) => (name === 'id' ? undefined : value))
    texts.set(block, text)
  }
  return text
}
