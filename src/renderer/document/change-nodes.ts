import { isNodeBlock } from '@blocknote/core'
import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model'
import { TextSelection, type Transaction } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import { findAlike, findParts, stretches } from './markdown/merge-changes.ts'

/**
 * Makes nodes that stand side by side into others, and changes nothing but what differs: a row, a cell, a word. Whatever is
 * drawn stays, and so does a cursor beside it.
 */
export function changeNodes(
  transaction: Transaction,
  old: readonly Node[],
  wanted: readonly Node[],
  position: number,
): void {
  const keyed = (nodes: readonly Node[]) =>
    nodes.map(node => ({ key: (node.attrs.id as string | undefined) ?? JSON.stringify(node), node }))
  const starts = startsOf(old, position)
  const changes: (() => void)[] = []
  const replace = (from: number, to: number, nodes: readonly Node[]) => {
    if (from < to || nodes.length > 0)
      changes.push(() => transaction.replaceWith(starts[from]!, starts[to]!, nodes))
  }
  const change = (index: number, node: Node) =>
    changes.push(() => changeNode(transaction, old[index]!, node, starts[index]!))
  for (const { from, index, next, place } of stretches(findParts(keyed(old), keyed(wanted)), wanted.length)) {
    const now = wanted.slice(next, place)
    const alike = findAlike(old.slice(from, index), now, wordsOf, canBecome)
    for (const part of stretches(alike, now.length)) {
      replace(from + part.from, from + part.index, now.slice(part.next, part.place))
      if (from + part.index < index) change(from + part.index, now[part.place]!)
    }
    if (index < old.length) change(index, wanted[place]!)
  }
  // From the end, so that the places above stay as they were.
  for (const make of changes.reverse()) make()
}

export function childrenOf(node: Node): Node[] {
  return Array.from({ length: node.childCount }, (_, index) => node.child(index))
}

function startsOf(parts: readonly { nodeSize: number }[], position: number): number[] {
  const starts = [position]
  for (const { nodeSize } of parts) starts.push(starts.at(-1)! + nodeSize)
  return starts
}

const wordsOf = ({ textContent }: Node) => textContent.match(/[\p{L}\p{N}]+/gu) ?? []

const isWritten = ({ isTextblock, type }: Node) => isTextblock && !type.spec.code
/** Blocks have names, which tell. */
const canBecome = (old: Node, wanted: Node) =>
  old.attrs.id === undefined && (old.type === wanted.type || (isWritten(old) && isWritten(wanted)))

function changeNode(transaction: Transaction, old: Node, wanted: Node, position: number): void {
  if (old.eq(wanted)) return
  if (old.isTextblock) changeText(transaction, old, wanted, position + 1)
  else changeNodes(transaction, childrenOf(old), childrenOf(wanted), position + 1)
  if (old.type !== wanted.type) {
    transaction.setNodeMarkup(position, wanted.type, wanted.attrs)
    return
  }
  for (const [name, value] of Object.entries(wanted.attrs)) {
    const isSame = JSON.stringify(value) === JSON.stringify(old.attrs[name])
    if (!isSame && name !== 'id') transaction.setNodeAttribute(position, name, value)
  }
}

interface Word {
  key: string
  nodeSize: number
}

/** The words of a text, and what else stands in its line. */
function partsOf(text: Node): Word[] {
  return childrenOf(text).flatMap((node): Word[] => {
    if (!node.isText) return [{ key: JSON.stringify(node), nodeSize: node.nodeSize }]
    const look = JSON.stringify(node.marks)
    return (node.text!.match(/[\p{L}\p{N}]+|\s|./gsu) ?? []).map(word => ({
      key: word + look,
      nodeSize: word.length,
    }))
  })
}

function changeText(transaction: Transaction, old: Node, wanted: Node, position: number): void {
  const [before, after] = [partsOf(old), partsOf(wanted)]
  const [starts, ends] = [startsOf(before, 0), startsOf(after, 0)]
  for (const { from, index, next, place } of [
    ...stretches(findParts(before, after), after.length),
  ].reverse()) {
    const rest = old.copy(old.content.cut(starts[from]!, starts[index]!))
    const now = old.copy(wanted.content.cut(ends[next]!, ends[place]!))
    replaceDifference(transaction, rest, now, position + starts[from]!)
  }
}

function replaceDifference(transaction: Transaction, old: Node, wanted: Node, position: number): void {
  const from = old.content.findDiffStart(wanted.content)
  const end = old.content.findDiffEnd(wanted.content)
  if (from === null || !end) return
  // What stands there twice can be counted to both sides.
  const overlap = Math.max(0, from - Math.min(end.a, end.b))
  const slice = wanted.slice(from, end.b + overlap)
  transaction.step(new ReplaceStep(position + from, position + end.a + overlap, slice))
}

/**
 * The cursor stays behind the words that it is behind, also where others write on, or make another block of them. Answers
 * where its block was if that is gone with its words.
 */
export function keepingSelection(transaction: Transaction, change: () => void): number | undefined {
  const { selection, storedMarks } = transaction
  const count = transaction.mapping.maps.length
  change()
  if (transaction.mapping.maps.length === count || !(selection instanceof TextSelection)) return undefined
  const mapping = transaction.mapping.slice(count)
  const block = mapping.mapResult(blockStart(selection.$head) + 1, -1)
  const waiting = waitingBlank(selection.$head)
  const [$anchor, $head] = [selection.$anchor, selection.$head].map($old => {
    const words = waiting.size > 0 ? wordsBefore($old).trimEnd() : wordsBefore($old)
    const $place = transaction.doc.resolve(mapping.map($old.pos, -1))
    const isThere = !block.deletedAcross && isBehind($place, words) && !isCut($old, $place)
    return isThere ? $place : findWords(transaction.doc, $old, words)
  })
  const $near = transaction.doc.resolve(mapping.map(selection.head, -1))
  // Who writes at the end of a line goes on there, whatever has become of its words.
  const isAtEnd = !block.deletedAcross && $near.parent.isTextblock && isLineEnd(selection.$head)
  const $rest = isAtEnd ? transaction.doc.resolve($near.end()) : $near
  transaction.setSelection(TextSelection.between($anchor ?? $rest, $head ?? $rest))
  const isGone = block.deletedAcross && !$head
  if (selection.empty && waiting.size > 0 && !isGone) keepBlank(transaction, waiting)
  if (storedMarks) transaction.setStoredMarks(storedMarks)
  return isGone ? block.pos : undefined
}

const isLineEnd = ({ parent, parentOffset }: ResolvedPos) => !textOf(parent, parentOffset).trim()

function blockStart($place: ResolvedPos): number {
  let { depth } = $place
  while (depth > 0 && !isNodeBlock($place.node(depth))) depth--
  return $place.before(depth)
}

/** A blank that was typed last, which waits for the next word. No text tells of it. */
function waitingBlank({ parent, parentOffset }: ResolvedPos): Fragment {
  const isWaiting = !parent.type.spec.code && WORD_END.test(textOf(parent, parentOffset))
  const [blank] = isWaiting ? /[^\S\n]*$/.exec(textOf(parent, 0, parentOffset))! : ['']
  return parent.content.cut(parentOffset - blank.length, parentOffset)
}

/** That word comes before what others have added. */
function keepBlank(transaction: Transaction, waiting: Fragment): void {
  const { $head } = transaction.selection
  const isThere = /(?:^|\s)$/.test(wordsBefore($head))
  const before = isThere ? Fragment.empty : waiting
  const isBeside = !WORD_END.test(textOf($head.parent, $head.parentOffset))
  const behind = isBeside ? Fragment.from(transaction.doc.type.schema.text(' ')) : Fragment.empty
  transaction.insert($head.pos, before.append(behind))
  transaction.setSelection(TextSelection.create(transaction.doc, $head.pos + before.size))
}

const MAX_WORDS = 40
/** Less may well stand elsewhere, too. */
const MIN_WORDS = 6
/** Behind a word these need no blank. */
const WORD_END = /^(?:$|[\s.,;:!?)])/

/** As many characters as there are positions. */
const textOf = (text: Node, from = 0, to = text.content.size) =>
  text.textBetween(from, to, ' ', leaf => (leaf.type.name === 'hardBreak' ? '\n' : '\ufffc'))

const wordsBefore = ({ parent, parentOffset }: ResolvedPos) =>
  textOf(parent, Math.max(0, parentOffset - MAX_WORDS), parentOffset)

function isBehind($place: ResolvedPos, words: string): boolean {
  const [last] = /\S*\s*$/.exec(words)!
  const before = wordsBefore($place)
  return $place.parent.isTextblock && (before.endsWith(last) || before.trimEnd().endsWith(last))
}

/** Another word stands there, which only begins like the one that the cursor was behind. */
function isCut($old: ResolvedPos, $place: ResolvedPos): boolean {
  const [wasWithin, isWithin] = [$old, $place].map(({ parent, parentOffset }) =>
    /^[\p{L}\p{N}]/u.test(textOf(parent, parentOffset)),
  )
  return isWithin! && !wasWithin
}

/** Where the same line stands now, or the same words, or the last of them. */
function findWords(document: Node, $old: ResolvedPos, before: string): ResolvedPos | undefined {
  const texts: { index: number; start: number; text: string }[] = []
  // Lines that have been joined have a blank between them.
  let all = ' '
  document.descendants((node, position) => {
    if (!node.isTextblock) return true
    const text = textOf(node)
    texts.push({ index: all.length, start: position + 1, text })
    all += `${text.replace(/\s/g, ' ')} `
    return false
  })
  const line = textOf($old.parent).trimEnd()
  if (!line) return undefined
  const same = texts.find(({ text }) => text === line)
  if (same) return document.resolve(same.start + Math.min($old.parentOffset, line.length))
  for (const [words, behind] of wordsAround($old, before)) {
    const known = words + behind
    if (known.trim().length < MIN_WORDS) continue
    for (let found = all.indexOf(known); found !== -1; found = all.indexOf(known, found + 1)) {
      const place = found + words.length
      const { index, start } = texts.findLast(({ index }) => index <= place)!
      const $place = document.resolve(start + place - index)
      if (!isCut($old, $place)) return $place
    }
  }
  return undefined
}

/** What a place is known by: the words before it, less and less of them, and of few also what stands behind them. */
function wordsAround($old: ResolvedPos, before: string): [string, string][] {
  const { doc, pos } = $old
  const above = textOf(doc, Math.max(0, $old.before() - MAX_WORDS), $old.before())
  const words = ` ${above} ${before}`.slice(-MAX_WORDS).replace(/\s/g, ' ')
  const below = textOf(doc, pos, Math.min(doc.content.size, pos + MAX_WORDS)).replace(/\s/g, ' ')
  const starts = before.trim()
    ? [...words.matchAll(/ (?=\S)/g)].map(({ index }) => words.slice(index))
    : [' ']
  const ends = [...below.matchAll(/\S(?!\S)/g)].map(({ index }) => below.slice(0, index + 1)).reverse()
  return [
    ...starts.map((start): [string, string] => [start, '']),
    ...ends.map((end): [string, string] => [starts.at(-1)!, end]),
  ]
}
