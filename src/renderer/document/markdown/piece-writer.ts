import { isEqual } from '../../../shared/merge-lists.ts'
import type { BlockMaker, BlockRecord } from '../blocks/block-record.ts'
import { alertMarkerFor } from '../blocks/callout.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import type { ReadPiece } from './markdown-reader.ts'
import { type BlockWriter, separator } from './markdown-writer.ts'
import { findParts } from './merge-changes.ts'
import { storedAlert, storedForm } from './stored-form.ts'

/** A block as the editor holds it. The editor gives the same object until the block changes. */
export interface ShownBlock {
  children?: readonly ShownBlock[]
  id: string
  type?: string
}

/** What stands between two line ends of a text that is being put together. */
interface Part {
  blocks: readonly BlockRecord[]
  isNew?: boolean
  /** Which of the old pieces it was. */
  place: number | undefined
  text: string
}

export interface Spelling {
  /** A line that is written anew may be read as one with its neighbours. */
  isApart: boolean
  /** Pieces that are written anew, to tell how they are written from what they say. */
  spelled: ReadonlySet<Piece>
  writer: BlockWriter
}

export interface Piece extends ReadPiece {
  /** It didn't stand below the one above it until now. */
  isMet?: boolean
  /** The editor's blocks for it, first the empty paragraphs, as they were when they said what it says. */
  shown: readonly ShownBlock[]
}

/** Puts blocks together as text: those that the text has already as they stand in it, and all others in our way. */
export class PieceWriter {
  /** The callouts that stood in the text as GitHub writes them. Undoing can bring one back. */
  readonly alerts = new Set<string>()

  constructor(
    private readonly make: BlockMaker,
    private readonly setsParagraphsApart: boolean,
  ) {}

  /** The pieces in the order in which the document has them by now. What no block shows stays where it stood. */
  arranged(old: readonly Piece[], now: readonly ShownBlock[]): Piece[] {
    const order = new Map(now.map(({ id }, place) => [id, place]))
    // Of several blocks the first may have gone.
    const idOf = ({ emptyParagraphs, shown }: Piece) =>
      shown.slice(emptyParagraphs.length).find(({ id }) => order.has(id))?.id ?? ''
    const placed = [...old.keys()].filter(place => order.has(idOf(old[place]!)))
    const wanted = placed.toSorted((a, b) => order.get(idOf(old[a]!))! - order.get(idOf(old[b]!))!)
    const toKeys = (places: readonly number[]) => places.map(place => ({ key: String(place) }))
    const found = findParts(toKeys(placed), toKeys(wanted))
    const standing = new Set(placed.filter((_, index) => found[index] !== undefined))
    const known = new Map(old.flatMap(({ shown }) => shown.map(block => [block.id, block])))
    const isOnlyArranged = now.every(block => isEqual(block, known.get(block.id)))

    const places: number[] = []
    let next = 0
    const addOthers = (until: number) => {
      for (; next < until; next++) {
        // What has gone may have become part of a line beside it.
        const isGone = old[next]!.blocks.length > 0
        if (!order.has(idOf(old[next]!)) && !(isGone && isOnlyArranged)) places.push(next)
      }
    }
    for (const place of wanted) {
      if (standing.has(place)) {
        addOthers(place)
        next = place + 1
      }
      places.push(place)
    }
    addOthers(old.length)
    // A tag that ends something stays below the one that begins it.
    const isArranged = places.some((place, index) => index > 0 && place < places[index - 1]!)
    const unseen = isArranged ? places.filter(place => old[place]!.blocks.length === 0) : []
    for (const place of unseen) {
      const [, name] = /^\s*<\/([\w-]+)>\s*$/.exec(old[place]!.text) ?? []
      const begin = name ? old.findLastIndex(({ text }, at) => at < place && text.includes(`<${name}`)) : -1
      if (places.indexOf(begin) < places.indexOf(place)) continue
      places.splice(places.indexOf(place), 1)
      places.splice(places.indexOf(begin) + 1, 0, place)
    }
    const pieces = places.map((place, index) => {
      const piece = old[place]!
      const above = places[index - 1]
      const count = piece.emptyParagraphs.length
      const gap =
        this.#keptGap(old, above, place, count) ??
        this.#newGap(piece, above === undefined ? undefined : old[above], count, false)
      return { ...piece, gap, isMet: place > 0 && above !== place - 1 }
    })
    return withFirstLinesAbove(pieces)
  }

  /** A block as the text has it. */
  recordsOf(block: ShownBlock, piece: Piece | undefined): BlockRecord[] {
    const records = storedForm([block], this.make)
    return records.map(record =>
      this.#alertMarkerOf(record, piece) ? storedAlert(record, this.make) : record,
    )
  }

  #alertMarkerOf({ id, props, type }: BlockRecord, piece: Piece | undefined): string | undefined {
    const isWritten = piece ? isAlert(piece) : this.alerts.has(id)
    return isWritten && type === 'callout' ? alertMarkerFor(props.emoji) : undefined
  }

  /** Blocks as text: those of the pieces as they stand in the file, and all others in our way. */
  write(
    old: readonly Piece[],
    blocks: readonly ShownBlock[],
    { isApart, spelled, writer }: Spelling,
  ): string {
    const places = new Map<string, number>()
    for (const [place, { emptyParagraphs, shown }] of old.entries()) {
      for (const { id } of shown.slice(emptyParagraphs.length)) places.set(id, place)
    }
    let text = ''
    let emptyCount = 0
    let above: Part | undefined
    const add = (part: Part) => {
      text += this.#gap(old, part, above, emptyCount, isApart) + part.text
      above = part
      emptyCount = 0
    }
    for (let index = 0; index < blocks.length; ) {
      const block = blocks[index]!
      const place = places.get(block.id)
      const piece = place === undefined ? undefined : old[place]!
      const own = piece?.shown.slice(piece.emptyParagraphs.length) ?? []
      if (piece && !spelled.has(piece) && own.every((other, part) => isEqual(other, blocks[index + part]))) {
        add({ blocks: piece.blocks, place, text: piece.text })
        index += own.length
        continue
      }
      const records = this.recordsOf(block, piece)
      index++
      const shown = records.slice(0, records.findLastIndex(record => !isEmptyParagraph(record)) + 1)
      if (shown.length > 0)
        add({
          blocks: shown,
          isNew: true,
          place,
          text: newText(shown, {
            above,
            alertMarker: this.#alertMarkerOf(shown[0]!, piece),
            below: old[places.get(blocks[index]?.id ?? '') ?? -1],
            besideAbove: [-1, 1].map(step => old[(above?.place ?? Number.NaN) + step]),
            isApart,
            isBelow: emptyCount === 0,
            piece,
            writer,
          }),
        })
      emptyCount += records.length - shown.length
    }
    const end = old.at(-1)!
    if (!end.text) add({ blocks: [], place: old.length - 1, text: '' })
    // Above what no block shows there can be empty paragraphs, too.
    return text + '\n'.repeat(emptyCount)
  }

  #gap(
    old: readonly Piece[],
    part: Part,
    above: Part | undefined,
    emptyCount: number,
    isApart: boolean,
  ): string {
    const { place } = part
    const isSame = ({ blocks, place }: Part, at: 0 | -1) =>
      blocks.length === 0 || blocks.at(at)!.type === old[place!]!.blocks.at(at)?.type
    // It stands below what no block shows, whatever stands above that.
    const piece = place === undefined ? undefined : old[place]
    const more = emptyCount - (piece?.emptyParagraphs.length ?? 0)
    const isFirstNow = isApart && !above && old.slice(0, place).some(({ blocks }) => blocks.length > 0)
    if (piece && place && old[place - 1]!.blocks.length === 0 && more >= 0 && !isFirstNow) {
      const isNear = isApart && (part.isNew || above?.isNew || piece.isMet)
      const isWide = piece.text !== '' && piece.gap === '\n' && (more > 0 || isNear)
      const gap = '\n'.repeat(more) + piece.gap
      // Below a new block each blank line more would be a paragraph.
      const isNewAbove = above !== undefined && above.place === undefined
      const isLong = isNewAbove && gap.split('\n').length - 1 > emptyCount + 2
      return isWide || isLong ? '\n'.repeat(emptyCount + 2) : gap
    }
    const isKept =
      place !== undefined &&
      !(isApart && (part.isNew || above?.isNew || piece?.isMet)) &&
      isSame(part, 0) &&
      (!above || (above.place !== undefined && isSame(above, -1)))
    const kept = isKept ? this.#keptGap(old, above?.place, place, emptyCount) : undefined
    // Blocks of one piece, such as a block of HTML, have no line ends of their own between them.
    const isOnePiece = place !== undefined && place === above?.place
    return kept ?? this.#newGap(part, above, emptyCount, isApart || isOnePiece)
  }

  /** The line ends between two pieces that were neighbours before. */
  #keptGap(
    old: readonly Piece[],
    above: number | undefined,
    place: number,
    emptyCount: number,
  ): string | undefined {
    const piece = old[place]!
    const isAsBefore = piece.emptyParagraphs.length === emptyCount
    if (!piece.text) return isAsBefore && above !== undefined ? piece.gap : undefined
    if (above === undefined) return isAsBefore && place === 0 ? piece.gap : undefined
    if (above >= place) return undefined
    const between = old.slice(above + 1, place)
    if (between.every(({ blocks }) => blocks.length === 0)) return isAsBefore ? piece.gap : undefined
    // Where something between them has gone, the wider gap stays: the other may have held lines of one paragraph.
    const lineEnds = (gap: string) => gap.split('\n').length
    return [piece, ...between]
      .filter(({ emptyParagraphs }) => emptyParagraphs.length === emptyCount)
      .map(({ gap }) => gap)
      .toSorted((a, b) => lineEnds(b) - lineEnds(a))[0]
  }

  #newGap(
    piece: Pick<Part, 'blocks' | 'text'>,
    above: Pick<Part, 'blocks' | 'text'> | undefined,
    emptyCount: number,
    isApart: boolean,
  ): string {
    if (!above) return '\n'.repeat(emptyCount)
    if (emptyCount > 0) return '\n'.repeat(emptyCount + 2)
    if (!piece.text) return '\n'
    const [last, first] = [above.blocks.at(-1), piece.blocks[0]]
    if (!last || !first || isApart) return '\n\n'
    const isOneParagraph = isTextLine(above) && isTextLine(piece) && !this.setsParagraphsApart
    return isOneParagraph || last.type !== 'paragraph' ? separator(last, first) : '\n\n'
  }
}

export function isEmptyParagraph({ content, type }: BlockRecord): boolean {
  return type === 'paragraph' && Array.isArray(content) && content.length === 0
}

interface Surroundings {
  above?: Part
  alertMarker?: string
  below?: Piece
  /** What stood above and below that which stands above it now. */
  besideAbove: readonly (Piece | undefined)[]
  isApart: boolean
  /** Right below what stands above, so that a list goes on. */
  isBelow: boolean
  /** What it was before. */
  piece?: Piece
  writer: BlockWriter
}

/** Below what no block shows, blank lines are no paragraphs before the first text: those that are stand above it all. */
function withFirstLinesAbove(pieces: readonly Piece[]): Piece[] {
  const first = pieces.findIndex(({ blocks }) => blocks.length > 0)
  let above = ''
  const [top, ...rest] = pieces.map((piece, index) => {
    const count = index > 0 && index <= first ? piece.emptyParagraphs.length : 0
    const lines = piece.gap.split('\n')
    above += lines
      .slice(0, count)
      .map(line => `${line}\n`)
      .join('')
    return { ...piece, gap: lines.slice(count).join('\n') }
  })
  return top ? [{ ...top, gap: above + top.gap }, ...rest] : []
}

export const isAlert = ({ text }: ReadPiece) => /^ {0,3}>[ \t]*\[!\w+\]/.test(text)

const numberOf = (item: { text: string } | undefined) => /^ *(\d{1,9})[.)]/.exec(item?.text ?? '')?.[1]

function newText(
  blocks: BlockRecord[],
  { above, alertMarker, below, besideAbove, isApart, isBelow, piece, writer }: Surroundings,
): string {
  if (alertMarker && writer.way) return writer.writeAlert(alertMarker, blocks[0]!)
  // Below a list it could belong to the item above it.
  const codeIndent = isApart ? undefined : /^(?: {4}|\t)/.exec(piece?.text ?? '')?.[0]
  if (codeIndent && writer.way && blocks[0]?.type === 'codeBlock' && blocks[0].props.language === 'text')
    return writer.writeIndentedCode(codeIndent, blocks[0])
  const number = numberOf(above)
  const continues = isBelow && number !== undefined && above?.blocks[0]?.type === 'numberedListItem'
  // Many write the same number before each item.
  const next = Number(number) + (besideAbove.some(item => numberOf(item) === number) ? 0 : 1)
  // Where it was indented it may have stood beside other items.
  const near = piece ? (isApart ? [above, piece, below] : [piece, above, below]) : [above, below]
  const modelText = near.map(itemTextOf).find(text => text !== undefined)
  const bullet = MARKER.exec(modelText ?? '')?.[2]
  // Of an item that is none any more, those below it stand where it stood, in line with its neighbours.
  const start = blocks.findIndex(({ type }) => isListItemType(type))
  if (start > 0 && isListItemType(piece?.blocks[0]?.type)) {
    const other = blocks.findIndex(({ type }, index) => index > start && !isListItemType(type))
    const end = other === -1 ? blocks.length : other
    const [head, items, rest] = [blocks.slice(0, start), blocks.slice(start, end), blocks.slice(end)].map(
      part => writer.writeBlocks(part, { bullet }),
    ) as [string, string, string]
    const indent = MARKER.exec(modelText ?? '')?.[1] ?? ''
    const gapAt = (index: number) => (blocks[index] ? separator(blocks[index - 1]!, blocks[index]!) : '')
    return head + gapAt(start) + indented(items, indent) + gapAt(end) + rest
  }
  const text = writer.writeBlocks(blocks, { bullet, firstNumber: continues ? next : undefined })
  // With blanks before it, a line could belong to the item above it.
  if (isApart && blocks[0]?.type === 'paragraph')
    return text.replace(/^ +/, blanks => '&#32;'.repeat(blanks.length))
  return withMarkerOf(modelText, text)
}

/** A paragraph that could be one with the line below it. HTML goes on to the next blank line. */
export function isTextLine(piece: { blocks: readonly BlockRecord[]; text: string } | undefined): boolean {
  return piece?.blocks.at(-1)?.type === 'paragraph' && !piece.text.startsWith('<')
}

/** Enter at the beginning of a line leaves its block empty above it, and makes a new one of its words. */
export function withLinesNamed(
  old: readonly Piece[],
  document: readonly (ShownBlock & { children?: readonly unknown[]; content?: unknown })[],
): readonly ShownBlock[] {
  const known = new Set(
    old.flatMap(({ emptyParagraphs, shown }) => shown.slice(emptyParagraphs.length)).map(({ id }) => id),
  )
  const named = [...document]
  const lengthOf = (content: unknown) => (Array.isArray(content) ? content.length : undefined)
  for (const [index, below] of document.entries()) {
    const above = named[index - 1]
    if (!above || lengthOf(above.content) !== 0 || lengthOf(above.children) || !lengthOf(below.content))
      continue
    if (!known.has(above.id) || known.has(below.id)) continue
    named[index - 1] = { ...above, id: below.id }
    named[index] = { ...below, id: above.id }
  }
  return named
}

/** Of what became several blocks an item may be the last one. */
function itemTextOf(part: Part | Piece | undefined): string | undefined {
  if (!part || isListItemType(part.blocks[0]?.type)) return part?.text
  return isListItemType(part.blocks.at(-1)?.type)
    ? part.text.slice(part.text.lastIndexOf('\n\n') + 2)
    : undefined
}

const MARKER = /^( *)(?:([-+*])|(\d{1,9})([.)]))( +|(?=\n)|$)/

/** An item belongs to the list above it only with the same kind of marker. A line of its own has its blanks, too. */
function withMarkerOf(model: string | undefined, text: string): string {
  const [, indent = '', bullet, , delimiter, blanks = ''] = MARKER.exec(model ?? '') ?? []
  const [marker, , ownBullet, number, , ownBlanks] = MARKER.exec(text) ?? []
  if (marker === undefined || !(bullet ?? delimiter) || !bullet !== !ownBullet) return text
  const isLine = !text.includes('\n')
  const behind = isLine ? ownBlanks && (blanks || ownBlanks) : ownBlanks
  return indented((bullet ?? `${number}${delimiter}`) + behind + text.slice(marker.length), indent)
}

/** What belongs to an item is indented with it. */
const indented = (text: string, indent: string) => text.replace(/^(?=[^\n])/gm, indent)
