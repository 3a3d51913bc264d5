import { Fragment, type Node } from 'prosemirror-model'
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state'
import { blockPosition } from '../block-index.ts'

/** The selected words that are to be rewritten, and how to find them again: the text may change meanwhile. */
export interface RewriteTarget {
  original: string
  from: number
  to: number
  /** The block around them, with its text and their place in it. */
  block?: { id: string; offset: number; text: string }
}

/** As many characters as there are positions, so that both can be counted in one way. */
function textBetween(document: Node, from: number, to: number): string {
  return document.textBetween(from, to, '\n', leaf => (leaf.type.name === 'hardBreak' ? '\n' : '\ufffc'))
}

const wholeText = (node: Node) => textBetween(node, 0, node.content.size)

/** Nothing where the selection reaches over several texts. */
export function captureRewriteTarget({ doc, selection }: EditorState): RewriteTarget | undefined {
  const { $from, $to, empty, from, to } = selection
  if (empty || !$from.sameParent($to) || !$from.parent.isTextblock) return undefined
  const original = textBetween(doc, from, to)
  if (!original.trim()) return undefined
  for (let depth = $from.depth; depth > 0; depth--) {
    const node = $from.node(depth)
    if (node.type.name !== 'blockContainer' || typeof node.attrs.id !== 'string') continue
    const offset = from - $from.before(depth)
    return { block: { id: node.attrs.id, offset, text: wholeText(node) }, from, original, to }
  }
  return { from, original, to }
}

/** Where the words stand by now, if they are the same and there is no doubt which ones are meant. */
export function resolveRewriteTarget(
  document: Node,
  target: RewriteTarget,
): { from: number; to: number } | undefined {
  const range = locateRewriteTarget(document, target)
  if (!range || range.to > document.content.size) return undefined
  return textBetween(document, range.from, range.to) === target.original ? range : undefined
}

function locateRewriteTarget(document: Node, { block, from, original, to }: RewriteTarget) {
  if (!block) return { from, to }
  const position = blockPosition(document, block.id)
  const node = position === undefined ? null : document.nodeAt(position)
  if (!node || position === undefined) return undefined
  if (wholeText(node) === block.text) {
    const start = position + block.offset
    return { from: start, to: start + original.length }
  }
  return findUniqueText(node, position, original)
}

function findUniqueText(block: Node, position: number, sought: string) {
  const found: number[] = []
  block.descendants((node, offset) => {
    if (!node.isTextblock) return true
    const text = wholeText(node)
    for (let place = text.indexOf(sought); place !== -1; place = text.indexOf(sought, place + 1)) {
      // Inside the block, and inside the text.
      found.push(position + offset + 2 + place)
    }
    return false
  })
  const [from] = found
  return found.length === 1 && from !== undefined ? { from, to: from + sought.length } : undefined
}

/** Puts words in place of others, with their looks, and selects them. */
export function replaceText(
  transaction: Transaction,
  { from, to }: { from: number; to: number },
  text: string,
): Transaction {
  const { schema } = transaction.doc.type
  const marks = transaction.doc.resolve(from).marksAcross(transaction.doc.resolve(to)) ?? []
  const lines = text.split(/\r?\n/)
  const nodes = lines.flatMap((line, index) => [
    ...(index > 0 ? [schema.nodes.hardBreak!.create(null, null, marks)] : []),
    ...(line ? [schema.text(line, marks)] : []),
  ])
  const content = Fragment.from(nodes)
  transaction.replaceWith(from, to, content)
  return transaction.setSelection(TextSelection.create(transaction.doc, from, from + content.size))
}
