import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { findParts } from './markdown/merge-changes.ts'
import { documentBlockToNode } from './table/table-nodes.ts'

type Block = DocumentEditor['document'][number]

/**
 * Makes the document consist of these blocks, in one step that can be taken back. Those that it has already, given as the
 * editor's own objects, stay untouched, and of a changed one only what differs: the cursor and whatever is drawn there
 * stay, and a long document needs no longer than a short one.
 */
export function replaceBlocks(editor: DocumentEditor, wanted: readonly PartialDocumentBlock[]): void {
  const shown = editor.document
  const known = new Set<unknown>(shown)
  const places = findParts(
    shown.map(({ id }) => ({ key: id })),
    wanted.map((block, index) => ({ key: known.has(block) ? block.id! : `new ${index}` })),
  )
  editor.transact(transaction => {
    const group = transaction.doc.firstChild!
    const starts: number[] = []
    group.forEach((_, offset) => {
      starts.push(offset)
    })
    starts.push(group.content.size)
    const changes: { end: number; nodes: Node[]; start: number }[] = []
    let [start, next] = [0, 0]
    for (const [index, place] of [...places, wanted.length].entries()) {
      if (place === undefined) continue
      if (index > start || place > next) {
        const nodes = wanted.slice(next, place).map(block => documentBlockToNode(block, editor.pmSchema))
        for (const node of nodes) node.check()
        changes.push({ end: index, nodes, start })
      }
      start = index + 1
      next = place + 1
    }
    // From the end, so that the places above stay as they were.
    for (const { end, nodes, start } of changes.reverse()) {
      const [from, to] = [starts[start]!, starts[end]!]
      replaceDifference(transaction, group.copy(group.content.cut(from, to)), nodes, from + 1)
    }
  })
}

function replaceDifference(transaction: Transaction, old: Node, nodes: Node[], position: number): void {
  const wanted = old.copy(Fragment.from(nodes))
  const from = old.content.findDiffStart(wanted.content)
  const end = old.content.findDiffEnd(wanted.content)
  if (from === null || !end) return
  // What stands there twice can be counted to both sides.
  const overlap = Math.max(0, from - Math.min(end.a, end.b))
  const slice = wanted.slice(from, end.b + overlap)
  transaction.step(new ReplaceStep(position + from, position + end.a + overlap, slice))
}

/**
 * Says for each block of a new text which one of the document it is: the very object where nothing differs, else the new
 * one, with the id of the block whose place it takes.
 */
export function matchBlocks(shown: readonly Block[], wanted: readonly Block[]): Block[] {
  const keyed = (blocks: readonly Block[]) => blocks.map(block => ({ block, key: textWithoutIds(block) }))
  const places = findParts(keyed(shown), keyed(wanted))
  const matched = [...wanted]
  let [start, next] = [0, 0]
  for (const [index, place] of [...places, wanted.length].entries()) {
    if (place === undefined) continue
    for (let left = start, right = next; left < index && right < place; left++, right++) {
      if (shown[left]!.type === wanted[right]!.type) {
        matched[right] = { ...wanted[right]!, id: shown[left]!.id } as Block
      }
    }
    if (index < shown.length) matched[place] = shown[index]!
    start = index + 1
    next = place + 1
  }
  return matched
}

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
