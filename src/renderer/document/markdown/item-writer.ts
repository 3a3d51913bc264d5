import type { Token, Tokens } from 'marked'
import type { BlockRecord } from '../blocks/block-record.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import { readsAs } from './block-state.ts'
import type { DocumentLexer } from './document-lexer.ts'
import { MARKER, withMarker, withNumbersAsShown } from './list-numbers.ts'
import { type BlockWriter, isTightBelow } from './markdown-writer.ts'
import { countLineEnds, isEmptyParagraph, type Piece, textOf } from './pieces.ts'

/** An item without those nested in it, or other blocks that stand between these. */
interface ItemPart {
  blocks: BlockRecord[]
  key: string
  /** The item that it is nested in. */
  parent?: string
}

/** A part as the text has it. */
interface WrittenPart extends ItemPart, Piece {
  blocks: BlockRecord[]
  nested: WrittenPart[]
}

/** What a new item looks like. */
interface Look {
  /** An item whose indent and marker it gets. */
  model?: string
  /** None for the first of a list. */
  number?: number
}

const leadOf = (text: string) => /^[ \t]*/.exec(text)![0]

const numberOf = (text: string) => MARKER.exec(text)?.[3]
const isNumbered = (text: string) => numberOf(text) !== undefined
export const numberBelow = (text = '') => Number(numberOf(text) ?? 0) + 1

/** So far in, what belongs to an item stands in line with its text. */
function textIndentOf(text: string): string {
  const marker = MARKER.exec(text)![0].trimStart()
  if (marker.includes('\t')) return '\t'
  return ' '.repeat(Math.max(marker.length, marker.trim().length + 1))
}

export const isItem = ({ type }: BlockRecord) => isListItemType(type) && type !== 'toggleListItem'
/** A Todo is a bullet with a box. */
export const areOneList = (one: BlockRecord, other: BlockRecord) =>
  isItem(one) && isItem(other) && (one.type === 'numberedListItem') === (other.type === 'numberedListItem')
const isItemPart = ({ blocks }: ItemPart) => isItem(blocks[0]!)

/** An item itself, and what is nested in it. What is known of the text is a part of its own beside what is new. */
function partsOf(part: ItemPart, known: ReadonlyMap<string, unknown>): [ItemPart, ...ItemPart[]] {
  const [item] = part.blocks
  if (!isItem(item!)) return [part]
  const { children, content, id } = item!
  // A picture may be all that an item says.
  const isPicture = children[0]?.type === 'image' && Array.isArray(content) && content.length === 0
  const own = children.slice(0, isPicture ? 1 : 0)
  const parts: ItemPart[] = []
  for (const block of children.slice(own.length)) {
    const above = parts.at(-1)
    const isApart =
      known.has(block.id) ||
      [block, ...(above?.blocks ?? [])].some(block => isItem(block) || isEmptyParagraph(block))
    if (above && !isApart) above.blocks.push(block)
    else parts.push({ blocks: [block], key: block.id, parent: id })
  }
  return [{ ...part, blocks: [{ ...item!, children: own }] }, ...parts]
}

function allPartsOf(part: ItemPart, known: ReadonlyMap<string, unknown>): ItemPart[] {
  const [own, ...nested] = partsOf(part, known)
  return [own, ...nested.flatMap(part => allPartsOf(part, known))]
}

interface Lines {
  start: number
  end: number
  isItem: boolean
}

const OWN_TEXT = ['checkbox', 'heading', 'paragraph', 'space', 'text']

/** Where items begin, and what else is nested in them. */
function* linesIn(tokens: readonly Token[], start: number, isInItem = false): Generator<Lines> {
  let [line, isOwn] = [start, isInItem]
  for (const { raw, type, ...token } of tokens) {
    const { items = [] } = token as Partial<Tokens.List>
    let next = line
    for (const item of items) {
      yield { end: next + 1, isItem: true, start: next }
      yield* linesIn(item.tokens, next, true)
      next += countLineEnds(item.raw)
    }
    const text = raw.trimEnd()
    isOwn &&= OWN_TEXT.includes(type)
    if (!isOwn && items.length === 0 && text)
      yield { end: line + countLineEnds(text) + 1, isItem: false, start: line }
    if (type !== 'checkbox' && type !== 'space') isOwn = false
    line += countLineEnds(raw)
  }
}

/** None where code stands in by a tab and the rest by blanks: it would say something else there. */
function moved(text: string, from: string, to: string): string | undefined {
  const isMixed = (line: string) => /^[ \t]+\S/.test(line) && !line.startsWith(from)
  return from !== to && text.split('\n').some(isMixed) ? undefined : reindented(text, from, to)
}

function reindented(text: string, from: string, to: string): string {
  return text.replace(/^.*\S/gm, line => (line.startsWith(from) ? to + line.slice(from.length) : line))
}

/** With the marker of another item, as far as both are of one kind. */
function withMarkerOf(
  other: string,
  text: string,
  { isKept, number }: { isKept: boolean; number: unknown },
): string {
  const [, , bullet, own, sign, blanks] = MARKER.exec(text)!
  const [, , otherBullet, , otherSign, otherBlanks] = MARKER.exec(other) ?? []
  const mark = bullet ? (otherBullet ?? bullet) : `${number ?? own}${otherSign ?? sign}`
  // What is nested in an item that stays as it was is indented by its own blanks.
  const isTaken = !isKept && blanks && otherBlanks?.startsWith(' ') && (bullet ? otherBullet : otherSign)
  return withMarker(text, mark + (isTaken ? otherBlanks : blanks))
}

/**
 * Writes list items as they stand in the text, down to the deepest: each has lines of its own, with the indent and the marks
 * that somebody gave them, and takes them along. Only what is new or edited is in our marks, with the indent of its neighbours.
 */
export class ItemWriter {
  readonly #written = new Map<string, WrittenPart>()
  /** What says something else by now. */
  readonly #edited = new Set<string>()

  constructor(
    private readonly lexer: DocumentLexer,
    old: readonly { item: BlockRecord; text: string }[],
    now: readonly BlockRecord[],
  ) {
    const partsIn = (item: BlockRecord) => allPartsOf({ blocks: [item], key: item.id }, this.#written)
    for (const { item, text } of old) this.#read(text, partsIn(item))
    for (const part of now.flatMap(partsIn)) {
      const written = this.#written.get(part.key)
      if (written && !readsAs(written.blocks, part.blocks)) this.#edited.add(part.key)
    }
  }

  /** Finds the lines of each part. Where they don't fit, as below a list in HTML, all of it is in our marks once it is edited. */
  #read(text: string, parts: readonly ItemPart[]): void {
    const lines = text.split('\n')
    const found: Lines[] = []
    const all = [...linesIn(this.lexer.blocks(text), 0)]
    for (const [index, place] of all.entries()) {
      // Empty paragraphs are blank lines.
      while (place.isItem && parts[found.length]?.blocks.every(isEmptyParagraph))
        found.push({ end: place.start, isItem: false, start: place.start - 1 })
      const last = found.at(-1)
      const part = parts[found.length]
      const end = place.isItem ? (all[index + 1]?.start ?? lines.length) : place.end
      if (part && isItemPart(part) === place.isItem) found.push({ ...place, end })
      else if (place.isItem) return
      // Comments are no blocks, and one part may be several.
      else if (last && !last.isItem) last.end = end
    }
    if (found.length < parts.length || found.some(({ end, start }) => start === end)) return
    let aboveEnd = 0
    for (const [index, { end, start }] of found.entries()) {
      const part = parts[index]!
      const own = lines
        .slice(start, end)
        .join('\n')
        .replace(/\n\s*$/, '')
      const between = lines.slice(aboveEnd, start).join('')
      const written: WrittenPart = {
        ...part,
        emptyParagraphs: [],
        gap: '\n'.repeat(between.trim() ? 1 : start - aboveEnd + 1),
        nested: [],
        shown: part.blocks,
        text: own,
      }
      this.#written.set(part.key, written)
      this.#written.get(part.parent ?? '')?.nested.push(written)
      aboveEnd = start + countLineEnds(own) + 1
    }
  }

  write(item: BlockRecord, writer: BlockWriter, look: Look): string {
    return this.#write({ blocks: [item], key: item.id }, writer, { ...look, from: '', to: '' })
  }

  /** What stays in its item moves with it: `from` one indent `to` another. */
  #write(part: ItemPart, writer: BlockWriter, look: Look & Record<'from' | 'to', string>): string {
    // Where no list was there is nothing to go by.
    const [own, ...nested] = this.#written.size > 0 ? partsOf(part, this.#written) : [part]
    const ownText = this.#writeOwn(own, writer, look)
    if (nested.length === 0) return ownText
    const written = this.#written.get(part.key)
    const old = written?.nested ?? []
    const [from, to] = [leadOf(written?.text ?? ownText), leadOf(ownText)]
    const known = old.find(isItemPart)
    let above = known && reindented(known.text, from, to)
    const pieces: Piece[] = []
    for (const child of nested) {
      const last = pieces.at(-1)
      const isNext = last !== undefined && areOneList(last.blocks[0]!, child.blocks[0]!)
      const isTight = last ? isNext : isTightBelow(child.blocks[0]!)
      const others = last ? old.slice(1) : old.slice(0, 1)
      const gap = this.#gapAbove(child, { above: pieces.slice(1).at(-1), isTight, others })
      const number = isNext ? numberBelow(last.text) : undefined
      const taken = known && isItemPart(child) ? undefined : this.#movedBelow(ownText, child)
      const model = taken ?? above ?? this.#modelBelow(ownText)
      const text = this.#write(child, writer, { from, model, number, to })
      if (isItemPart(child)) above = text
      pieces.push({ blocks: child.blocks, emptyParagraphs: [], gap, shown: child.blocks, text })
    }
    return ownText + textOf(withNumbersAsShown(pieces, old))
  }

  #writeOwn(
    { blocks, key, parent }: ItemPart,
    writer: BlockWriter,
    { from, model = '', number, to }: Look & Record<'from' | 'to', string>,
  ): string {
    const [first] = blocks as [BlockRecord, ...BlockRecord[]]
    const written = this.#written.get(key)
    const isInPlace = written?.parent === parent
    const base = isInPlace ? from : leadOf(written?.text ?? '')
    const old = written && moved(written.text, base, isInPlace ? to : leadOf(model))
    const isKept = old !== undefined && !this.#edited.has(key)
    const ours = () => (isItem(first) ? writer.writeBlocks(blocks) : writer.writeNested(blocks))
    const text = isKept ? old : ours()
    // What became another kind of item looks like those.
    const isAlike = old !== undefined && isInPlace && isNumbered(old) === isNumbered(text)
    const like = isAlike ? old : model
    const placed = reindented(text, leadOf(text), leadOf(like))
    if (!isItem(first)) return placed
    // The first of a list tells its number.
    const isFirst = number === undefined && first.type === 'numberedListItem'
    return withMarkerOf(like, placed, {
      isKept,
      number: isFirst ? (first.props.start ?? 1) : isAlike ? numberOf(old) : number,
    })
  }

  /** As it was, or as above others of its list. */
  #gapAbove(
    part: ItemPart,
    {
      above,
      isTight,
      others,
    }: { above: Piece | undefined; isTight: boolean; others: readonly WrittenPart[] },
  ): string {
    const written = others.find(({ key }) => key === part.key)
    const isAlike = written && isItemPart(written) === isItemPart(part)
    if (isAlike && (isTight || !isItemPart(part) || !this.#edited.has(part.key))) return written.gap
    return isTight ? ((above ?? others.find(isItemPart))?.gap ?? '\n') : '\n\n'
  }

  /** With the indent that it had in another item, for the first in this one. */
  #movedBelow(text: string, { key }: ItemPart): string | undefined {
    const written = this.#written.get(key)
    return written?.parent && this.#indentBelow(text, written) + written.text.trimStart()
  }

  #modelBelow(text: string): string {
    const nested = [...this.#written.values()].filter(({ parent }) => parent !== undefined)
    return this.#indentBelow(text, nested.find(isItemPart) ?? nested[0]) + text.trimStart()
  }

  /** Some have nested items in line with the text above, and some always a tab or four blanks further in. */
  #indentBelow(text: string, like: WrittenPart | undefined): string {
    const [lead, least] = [leadOf(text), textIndentOf(text)]
    const outer = this.#written.get(like?.parent ?? '')
    if (!like || !outer) return lead + least
    const indent = leadOf(like.text).slice(leadOf(outer.text).length)
    const isInLine = indent === textIndentOf(outer.text)
    return lead + (isInLine || (indent.length < least.length && !indent.includes('\t')) ? least : indent)
  }
}
