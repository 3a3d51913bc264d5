import { isEqual } from '../../../shared/merge-lists.ts'
import type { BlockMaker, BlockRecord } from '../blocks/block-record.ts'
import type { DocumentLexer } from './document-lexer.ts'
import { areOneList, ItemWriter, isItem } from './item-writer.ts'
import type { ReadMarkdown } from './markdown-reader.ts'
import { findParts, stretches } from './merge-changes.ts'
import { isAlert, isEmptyParagraph, type Piece, type ShownBlock } from './pieces.ts'
import { gapKey, type Part, type Run, type RunWriter, type Side } from './run-writer.ts'
import { storedAlert, storedForm, withFirstNumbers } from './stored-form.ts'

export interface Reading {
  read: ReadMarkdown
  isRight: boolean
  /** So many blocks are as they have to be. */
  rightCount: number
}

export interface Stretch {
  old: readonly Piece[]
  now: readonly ShownBlock[]
  /** An address by label that nothing names any more goes, too. */
  unused?: string
}

interface TriedRun extends Run {
  /** So many blocks stand in it and in the piece below it. */
  blockCount: number
  text: string
  texts: Iterator<string>
}

/** So many texts are tried for an edit. */
const MOST_TRIES = 60

/**
 * Writes a part of a text in which blocks were edited. Pieces whose blocks are the same stay as they are. What lies between
 * them can be written in several ways, of which the first one is taken with which the whole is read as what the editor shows.
 * Where there is none, a piece beside it is written anew with it.
 */
export class StretchWriter {
  /** The callouts that stood in the text as GitHub writes them. Undoing can bring one back. */
  readonly alerts = new Set<string>()

  constructor(
    private readonly make: BlockMaker,
    private readonly lexer: DocumentLexer,
    private readonly writer: RunWriter,
  ) {}

  write(stretch: Stretch, read: (text: string, wanted: readonly BlockRecord[]) => Reading) {
    const pieceOf = new Map(stretch.old.flatMap(piece => ownBlocks(piece).map(({ id }) => [id, piece])))
    const records = stretch.now.map(block => this.#recordsOf(block, pieceOf.get(block.id)))
    const wanted = withFirstNumbers(records.flat())
    let writer: ItemWriter | undefined
    const items = () => {
      writer ??= new ItemWriter(this.lexer, this.#itemsIn(stretch.old), wanted.filter(isItem))
      return writer
    }
    const anew = new Set<Piece>()
    let runs = this.#runsOf(stretch, records, { items, pieceOf })
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const reading = read(runs.map(({ below, text }) => text + (below?.text ?? '')).join(''), wanted)
      if (reading.isRight) return { read: reading.read, records, wanted }
      let count = 0
      const wrong = runs.findIndex(({ blockCount }) => {
        count += blockCount
        return count > reading.rightCount
      })
      const near = nearest(runs, wrong === -1 ? runs.length - 1 : wrong)
      if (near.some(tryNext)) continue
      const other = pieceBeside(near)
      if (!other) return undefined
      anew.add(other)
      runs = this.#runsOf(stretch, records, { items, pieceOf }, anew)
    }
    return undefined
  }

  /** A block as the text has it. */
  #recordsOf(block: ShownBlock, piece: Piece | undefined): BlockRecord[] {
    const records = storedForm([block], this.make)
    return this.#isAlert(block, piece) ? records.map(record => storedAlert(record, this.make)) : records
  }

  #itemsIn(pieces: readonly Piece[]) {
    return pieces.flatMap(piece => {
      const item = ownBlocks(piece).flatMap(block => this.#recordsOf(block, piece))[0]
      return item && isItem(item) ? [{ item, text: piece.text }] : []
    })
  }

  #isAlert({ id }: ShownBlock, piece: Piece | undefined): boolean {
    return piece ? isAlert(piece) : this.alerts.has(id)
  }

  #runsOf(
    { now, old, unused }: Stretch,
    records: readonly (readonly BlockRecord[])[],
    { items, pieceOf }: { items: () => ItemWriter; pieceOf: ReadonlyMap<string, Piece> },
    anew: ReadonlySet<Piece> = new Set(),
  ): TriedRun[] {
    const shown = new PartList()
    for (let at = 0; at < now.length; ) {
      const piece = pieceOf.get(now[at]!.id)
      const own = piece ? ownBlocks(piece) : []
      if (piece && !anew.has(piece) && own.every((block, index) => isEqual(block, now[at + index]))) {
        shown.addPiece(piece)
        at += own.length
      } else {
        shown.add(records[at]!, this.#isAlert(now[at]!, piece))
        at++
      }
    }
    const kept = new Set(shown.parts.map(({ piece }) => piece))
    const ids = new Set(idsIn(now))
    const places = new Map<Piece | undefined, number>(old.map((piece, place) => [piece, place]))
    const found = findParts(
      old.map((piece, place) => ({ key: kept.has(piece) ? `${place}` : 'gone' })),
      shown.parts.map(({ piece }) => ({ key: piece ? `${places.get(piece)}` : 'new' })),
    )
    const known = old.flatMap((piece, place) => {
      const above = old[place - 1]
      if (!above) return []
      const { emptyParagraphs, gap } = piece
      const [last, first] = [above.blocks.at(-1), piece.blocks[0]]
      const isInList = emptyParagraphs.length === 0 && last && first && areOneList(last, first)
      const keys = [gapKey(above, piece, emptyParagraphs.length), ...(isInList ? [first.id, last.id] : [])]
      return keys.map(key => [key, gap] as const)
    })
    // Of two gaps around an item the upper one counts.
    const gaps = new Map(known.toReversed())
    return [...stretches(found, shown.parts.length)].map(({ from, index, next, place }) => {
      const below = old[index]
      const parts = shown.parts.slice(next, place)
      const emptyCount = shown.parts[place]?.emptyCount ?? shown.emptyCount
      const pieces = old.slice(from, index)
      const run = {
        above: old[from - 1],
        below,
        gaps,
        items,
        moved: new Set(pieces.filter(piece => kept.has(piece))),
        now: { emptyCount, parts },
        rewritten: new Set(
          pieces.filter(piece => !kept.has(piece) && ownBlocks(piece).some(({ id }) => ids.has(id))),
        ),
        old: this.#sideOf(pieces, below, kept, parts.length === 0),
        pieces,
        unused,
      }
      const texts = this.writer.textsFor(run)
      const counts = parts.map(({ blocks, emptyCount }) => emptyCount + blocks.length)
      const blockCount = [emptyCount, below?.blocks.length ?? 0, ...counts].reduce((a, b) => a + b)
      return { ...run, blockCount, text: texts.next().value ?? '', texts }
    })
  }

  /** What goes as a whole goes with all that stands in it, so it is told by its own text. */
  #sideOf(
    pieces: readonly Piece[],
    below: Piece | undefined,
    kept: ReadonlySet<Piece | undefined>,
    isGone: boolean,
  ): Side {
    const list = new PartList()
    for (const piece of pieces) {
      list.emptyCount += piece.emptyParagraphs.length
      if (piece.blocks.length > 0 && (isGone || kept.has(piece))) list.addPiece(piece)
      else for (const block of ownBlocks(piece)) list.add(this.#recordsOf(block, piece), isAlert(piece))
    }
    return { emptyCount: list.emptyCount + (below?.emptyParagraphs.length ?? 0), parts: list.parts }
  }
}

class PartList {
  readonly parts: Part[] = []
  /** Empty paragraphs below the last part. */
  emptyCount = 0

  add(blocks: readonly BlockRecord[], isAlert: boolean): void {
    for (const block of blocks) {
      if (isEmptyParagraph(block)) this.emptyCount++
      else this.#push({ blocks: [block], isAlert })
    }
  }

  addPiece(piece: Piece): void {
    this.#push({ blocks: piece.blocks, piece })
  }

  #push(part: Omit<Part, 'emptyCount'>): void {
    this.parts.push({ ...part, emptyCount: this.emptyCount })
    this.emptyCount = 0
  }
}

function tryNext(run: TriedRun): boolean {
  const next = run.texts.next()
  if (!next.done) run.text = next.value
  return !next.done
}

/** The piece that was most likely read otherwise: one that has moved there, or that stands below something else by now. */
function pieceBeside(runs: readonly Run[]): Piece | undefined {
  const isChanged = ({ now, old }: Run) =>
    now.parts.length + old.parts.length > 0 || now.emptyCount !== old.emptyCount
  const moved = runs[0]!.now.parts.map(({ piece }) => piece)
  const below = [...runs.filter(isChanged), ...runs].map(({ below }) => below)
  return [...moved, ...below].find(piece => piece && piece.blocks.length > 0)
}

const idsIn = (blocks: readonly ShownBlock[]): string[] =>
  blocks.flatMap(({ children = [], id }) => [id, ...idsIn(children)])

const ownBlocks = ({ emptyParagraphs, shown }: Piece) => shown.slice(emptyParagraphs.length)

/** From the one at a place to those that are farthest from it; of two that are as near the one above comes first. */
function nearest<Item>(items: readonly Item[], at: number): Item[] {
  const distanceOf = (place: number) => Math.abs(place - at + 0.1)
  return [...items.keys()].toSorted((a, b) => distanceOf(a) - distanceOf(b)).map(place => items[place]!)
}
