import {
  type BlockMaker,
  type BlockRecord,
  type BlockSchemaSource,
  createBlockMaker,
} from '../blocks/block-record.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import { colorsOf, readsAs } from './block-state.ts'
import { editRows } from './changed-rows.ts'
import { DocumentLexer } from './document-lexer.ts'
import { readMarkdown } from './markdown-reader.ts'
import { type Piece, type ReadPiece, type ShownBlock, textOf } from './pieces.ts'
import { RunWriter } from './run-writer.ts'
import { storedForm } from './stored-form.ts'
import { StretchWriter } from './stretch-writer.ts'
import { isLabel } from './unused-labels.ts'

interface Changed {
  needsColors: boolean
  pieces: Piece[]
}

/** So many pieces around a change are read with it. */
const MARGIN = 3

/** Finds what has changed in a text, piece by piece, and writes it with what stands around it. */
export class PieceEditor {
  readonly #make: BlockMaker
  readonly #links: DocumentLexer['links']
  /** Addresses that no link uses, which are shown as text. They would be used by one that comes. */
  readonly #unused: [label: string, link: DocumentLexer['links'][string]][]
  readonly #writer: StretchWriter

  constructor(
    private readonly source: BlockSchemaSource,
    pieces: readonly ReadPiece[],
    { links, usedLinks }: Record<'links' | 'usedLinks', DocumentLexer['links']>,
  ) {
    this.#make = createBlockMaker(source)
    this.#links = usedLinks
    this.#unused = Object.entries(links).filter(([label]) => !usedLinks[label])
    const setsParagraphsApart = pieces.some(
      ({ emptyParagraphs, gap }, index) =>
        emptyParagraphs.length === 0 &&
        gap.indexOf('\n') !== gap.lastIndexOf('\n') &&
        isTextLine(pieces[index - 1]) &&
        isTextLine(pieces[index]),
    )
    const lexer = new DocumentLexer(links)
    this.#writer = new StretchWriter(this.#make, lexer, new RunWriter(lexer, setsParagraphsApart))
  }

  /** The callouts that stood in the text as GitHub writes them. Undoing can bring one back. */
  get alerts(): Set<string> {
    return this.#writer.alerts
  }

  /** `unused` is an address by label that goes, too. */
  edit(old: readonly Piece[], now: readonly ShownBlock[], unused?: string): Changed | undefined {
    const isKept = (piece: Piece, place: number) =>
      piece.text !== unused && piece.shown.every((block, index) => block === now[place + index])
    let [start, from] = [0, 0]
    while (start < old.length && isKept(old[start]!, from)) from += old[start++]!.shown.length
    let [end, to] = [old.length, now.length]
    while (
      end > start &&
      to - old[end - 1]!.shown.length >= from &&
      isKept(old[end - 1]!, to - old[end - 1]!.shown.length)
    ) {
      to -= old[--end]!.shown.length
    }
    if (start === end && from === to) return { needsColors: false, pieces: [...old] }
    const table = end === start + 1 && to === from + 1 ? this.#editTable(old[start]!, now[from]!) : undefined
    if (table) return { ...table, pieces: old.with(start, table.piece) }
    // A text is read by itself from where it begins anew, whatever stands above it.
    for (let margin = 0; start > 0 && (margin < MARGIN || !beginsAnew(old, start)); margin++) {
      from -= old[--start]!.shown.length
    }
    for (let margin = 0; end < old.length && (margin < MARGIN || !beginsAnew(old, end)); margin++) {
      to += old[end++]!.shown.length
    }
    const stretch = old.slice(start, end)
    const [first] = start > 0 ? stretch : []
    if (first) {
      from += first.emptyParagraphs.length
      stretch[0] = {
        ...first,
        emptyParagraphs: [],
        gap: '',
        shown: first.shown.slice(first.emptyParagraphs.length),
      }
    }
    const written = this.#writeStretch(stretch, now.slice(from, to), {
      isWithinList: isListItem(old[start - 1]),
      unused,
    })
    if (!written) return undefined
    const [above, ...rest] = written.pieces
    const top = first && {
      ...above!,
      emptyParagraphs: first.emptyParagraphs,
      gap: first.gap,
      shown: [...first.shown.slice(0, first.emptyParagraphs.length), ...above!.shown],
    }
    const pieces = top ? [top, ...rest] : written.pieces
    return { ...written, pieces: [...old.slice(0, start), ...pieces, ...old.slice(end)] }
  }

  #writeStretch(
    old: readonly Piece[],
    now: readonly ShownBlock[],
    { isWithinList = false, unused }: { isWithinList?: boolean; unused?: string } = {},
  ) {
    const labels = old.filter(piece => isLabel(piece) && piece.text !== unused).map(({ text }) => text.trim())
    const links = this.#linksAround(textOf(old))
    const written = this.#writer.write({ now, old, unused }, (text, wanted) => {
      const read = readMarkdown(this.source, { body: text }, { lexer: new DocumentLexer(links) })
      const blocks = storedForm(read.blocks, this.#make)
      // Its number follows from those above it.
      const [first] = blocks
      if (isWithinList && first?.type === 'numberedListItem')
        blocks[0] = { ...first, props: { ...first.props, start: wanted[0]?.props.start } }
      const difference = wanted.findIndex((block, index) => !readsAs(blocks[index], block))
      const rightCount = difference === -1 ? wanted.length : difference
      // Within a list an address by label would go with what is written there next.
      const texts = new Set(read.pieces.map(piece => piece.text.trim()))
      const isRight =
        difference === -1 && blocks.length === wanted.length && labels.every(label => texts.has(label))
      return { isRight, read, rightCount }
    })
    if (!written) return undefined
    const { read, records, wanted } = written
    const pieces = [...read.pieces]
    if (old.at(-1)!.text) {
      const { gap } = pieces.pop()!
      const last = pieces.at(-1)
      // Where the text goes on below it, a line ends with its own blanks.
      if (last) last.text += /^[ \t]*/.exec(gap)![0]
    }
    return { needsColors: !tellsColors(read.blocks, wanted), pieces: withShown(pieces, now, records, wanted) }
  }

  /** Of a large table only the rows are looked at that were edited. */
  #editTable(piece: Piece, now: ShownBlock): (Omit<Changed, 'pieces'> & { piece: Piece }) | undefined {
    if (piece.emptyParagraphs.length > 0) return undefined
    let needsColors = false
    const table = editRows(piece, [now], (part, rows) => {
      const written = this.#writeStretch([{ ...part, emptyParagraphs: [], gap: '' }], rows)
      if (written?.pieces.length !== 1) return undefined
      needsColors = written.needsColors
      return written.pieces[0]
    })
    return table && { needsColors, piece: { ...piece, blocks: table.blocks, shown: [now], text: table.text } }
  }

  #linksAround(text: string): DocumentLexer['links'] {
    if (this.#unused.length === 0) return this.#links
    const own = text.toLowerCase()
    const unused = this.#unused.filter(([label]) => !own.includes(`[${label}]:`))
    return { ...this.#links, ...Object.fromEntries(unused) }
  }
}

/** A paragraph that could be one with the line below it. HTML goes on to the next blank line. */
function isTextLine(piece: ReadPiece | undefined): boolean {
  return piece?.blocks.at(-1)?.type === 'paragraph' && !piece.text.startsWith('<')
}

/** What a text tells by itself, as HTML can, needs no trailer. */
function tellsColors(read: readonly BlockRecord[], wanted: readonly BlockRecord[]): boolean {
  return JSON.stringify(colorsOf(read)) === JSON.stringify(colorsOf(wanted))
}

const isListItem = (piece: ReadPiece | undefined) => isListItemType(piece?.blocks[0]?.type)

/** Whether a piece is read the same whatever stands above it. The end of a text isn't: its blank lines can be paragraphs. */
function beginsAnew(pieces: readonly ReadPiece[], place: number): boolean {
  const { blocks, gap, text } = pieces[place]!
  if (blocks.length === 0 || !/^[^ \t]/.test(text)) return false
  return isListItem(pieces[place]) ? isListItem(pieces[place - 1]) : /\n[ \t]*\n/.test(gap)
}

/** Gives pieces the editor's blocks, of which one may be read as several, and what the text doesn't tell of them. */
function withShown(
  pieces: readonly ReadPiece[],
  shown: readonly ShownBlock[],
  records: readonly (readonly BlockRecord[])[],
  wanted: readonly BlockRecord[],
): Piece[] {
  const result: (Piece & { shown: ShownBlock[] })[] = []
  let [next, until, from] = [0, 0, 0]
  for (const { blocks, emptyParagraphs, gap, text } of pieces) {
    const end = from + emptyParagraphs.length + blocks.length
    let piece = result.at(-1)
    if (piece && from < until) {
      piece.blocks = [...piece.blocks, ...wanted.slice(from, end)]
      if (text) piece.text += gap + text
      else result.push({ blocks: [], emptyParagraphs: [], gap, shown: [], text })
    } else {
      // A block that goes on below an empty paragraph has the line end of that in its own text.
      const joined = emptyParagraphs.findIndex((_, index) => records[next + index]!.length !== 1)
      const count = joined === -1 ? emptyParagraphs.length : joined
      const lines = gap.split('\n')
      const cut = lines.length - emptyParagraphs.length + count
      piece = {
        blocks: wanted.slice(from + count, end),
        emptyParagraphs: wanted.slice(from, from + count),
        gap: lines.slice(0, cut).join('\n'),
        shown: [],
        text: ['', ...lines.slice(cut)].join('\n') + text,
      }
      result.push(piece)
    }
    for (; until < end; next++) {
      piece.shown.push(shown[next]!)
      until += records[next]!.length
    }
    from = end
  }
  const hasEnd = pieces.at(-1)?.text === '' && result.at(-1)?.text !== ''
  return hasEnd ? [...result, { blocks: [], emptyParagraphs: [], gap: '', shown: [], text: '' }] : result
}
