import {
  appendTrailers,
  splitDocumentHead,
  splitFrontMatter,
  splitTrailers,
} from '../../../shared/document/index.ts'
import { isEqual } from '../../../shared/merge-lists.ts'
import {
  type BlockMaker,
  type BlockRecord,
  type BlockSchemaSource,
  createBlockMaker,
  inlineText,
} from '../blocks/block-record.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import { colorsOf, readsAs, tableWidthsOf } from './block-state.ts'
import { carryEdit, withMarkerOf } from './carry-edit.ts'
import { editRows } from './changed-rows.ts'
import { DocumentLexer } from './document-lexer.ts'
import { LineEnds } from './line-ends.ts'
import { type ReadPiece, readingOfMarkdown, readMarkdown } from './markdown-reader.ts'
import { BlockWriter, blocksToStoredMarkdown, separator, withFrontMatter } from './markdown-writer.ts'
import { findParts } from './merge-changes.ts'
import { storedForm, withFirstNumbers } from './stored-form.ts'
import { withoutUnusedLabels } from './unused-labels.ts'

/** A block as the editor holds it. The editor gives the same object until the block changes. */
export interface ShownBlock {
  id: string
}

interface Piece extends ReadPiece {
  /** The editor's blocks for it, as they were when they said what it says. */
  shown: readonly ShownBlock[]
  /** Where it stood in the text before; absent for what is new there. */
  place?: number
  isEdited?: boolean
  /** It has become another kind of block, which may need other lines around it. */
  isRetyped?: boolean
  /** Of a table, the rows that were edited: whether they are read as they should is true of all of it. */
  part?: Pick<ReadPiece, 'blocks' | 'text'>
}

type PieceText = Omit<Piece, 'emptyParagraphs' | 'gap'>

/** What was written for a document, and all that is needed to go on from there. */
interface Version {
  body: string
  document: readonly ShownBlock[]
  hasColors: boolean
  pieces: Piece[]
  text: string
}

/** So many are remembered: a change that is taken back leaves no trace, not even in how lines are wrapped. */
const MAX_VERSIONS = 10

/** So often is a part written anew because it reads differently where it now stands. After that, everything is. */
const MAX_ROUNDS = 6

/** So many parts around a change are looked at with it. */
const MARGIN = 3

/** Where a part of a text ends. */
const END: Piece = { blocks: [], emptyParagraphs: [], gap: '\n', shown: [], text: '' }

/** So many places are tried for a change whose place in the text isn't plain. */
const MAX_TRIES = 8

/**
 * The text of an open document. Whoever wrote it may have used other marks and line breaks than we do, and things that no
 * block shows. So an edit changes what it is about, and everything else stays as it was written.
 */
export class WrittenText {
  /** What was read. */
  readonly blocks: BlockRecord[]
  readonly #source: BlockSchemaSource
  readonly #make: BlockMaker
  readonly #lexer: DocumentLexer
  readonly #writer: BlockWriter
  readonly #frontMatter: string
  /** What else stands above the first block: a byte order mark, and blank lines above the title. */
  readonly #lead: string
  /** Each line of the text with the line end that it had. Most texts have only one kind. */
  readonly #lineEnds: LineEnds
  readonly #setsParagraphsApart: boolean
  #pieces: Piece[]
  /** The text of the pieces. */
  #body: string
  /** Colours stand in a trailer, since the text alone doesn't tell them. */
  #hasColors: boolean
  #versions: Version[] = []
  readonly #markdown: string

  constructor(
    source: BlockSchemaSource,
    markdown: string,
    { body, frontMatter, lead, parts } = splitText(markdown),
    { blocks, lexer, pieces: read } = readMarkdown(source, parts),
  ) {
    // Nothing may get lost between the pieces.
    const pieces = textOf(read) === parts.body ? read : wholePiece(parts.body, blocks)
    this.blocks = blocks
    this.#source = source
    this.#make = createBlockMaker(source)
    this.#lexer = lexer
    this.#writer = new BlockWriter(lexer)
    this.#frontMatter = frontMatter
    this.#lead = lead
    this.#markdown = markdown
    this.#lineEnds = new LineEnds(body.slice(lead.length))
    this.#pieces = pieces.map(piece => ({ ...piece, shown: [] }))
    this.#body = parts.body
    this.#hasColors = parts.colors !== undefined
    this.#setsParagraphsApart = pieces.some(
      ({ blocks, emptyParagraphs, gap }, index) =>
        emptyParagraphs.length === 0 &&
        gap.indexOf('\n') !== gap.lastIndexOf('\n') &&
        isTextLine(pieces[index - 1]) &&
        isTextLine({ blocks, text: pieces[index]!.text }),
    )
  }

  /** Reads a text with places to pause, at which nothing has changed yet. */
  static *reading(source: BlockSchemaSource, markdown: string): Generator<void, WrittenText> {
    const split = splitText(markdown)
    return new WrittenText(source, markdown, split, yield* readingOfMarkdown(source, split.parts))
  }

  /** Tells which of the editor's blocks stands for each block that was read. Some may stand for none. */
  showAs(shown: readonly (ShownBlock | undefined)[]): void {
    let index = 0
    for (const piece of this.#pieces) {
      index += piece.emptyParagraphs.length
      const blocks = shown.slice(index, index + piece.blocks.length)
      piece.shown = blocks.filter(block => block !== undefined)
      index += piece.blocks.length
    }
    const document = shown.filter(block => block !== undefined)
    if (document.length === shown.length) this.#remember(document, this.#markdown)
  }

  /** The text for what the editor shows by now. */
  write(document: readonly ShownBlock[]): string {
    const known = this.#versions.findLast(version => isEqual(version.document, document))
    if (known) {
      this.#versions.splice(this.#versions.indexOf(known), 1)
      this.#pieces = known.pieces
      this.#body = known.body
      this.#hasColors = known.hasColors
    }
    const text = known?.text ?? this.#writeChange(document) ?? this.#write(document)
    this.#remember(document, text)
    return text
  }

  #remember(document: readonly ShownBlock[], text: string): void {
    const version = { body: this.#body, document, hasColors: this.#hasColors, pieces: this.#pieces, text }
    this.#versions = [...this.#versions.slice(1 - MAX_VERSIONS), version]
  }

  /** In a long text only what stands around a change is looked at, unless something else may depend on it. */
  #writeChange(document: readonly ShownBlock[]): string | undefined {
    const old = this.#pieces
    const last = old.length - 1
    const isKept = ({ emptyParagraphs, shown }: Piece, place: number) =>
      emptyParagraphs.length === 0 &&
      shown.length > 0 &&
      shown.every((block, index) => block === document[place + index])
    let [start, firstBlock] = [0, 0]
    while (start < last && isKept(old[start]!, firstBlock)) firstBlock += old[start++]!.shown.length
    let [end, endBlock] = [last, document.length]
    while (end > start && isKept(old[end - 1]!, endBlock - old[end - 1]!.shown.length)) {
      endBlock -= old[--end]!.shown.length
    }
    for (let margin = 0; start > 0 && (margin < MARGIN || !beginsAnew(old[start]!)); margin++) {
      firstBlock -= old[--start]!.shown.length
    }
    for (let margin = 0; end < last && (margin < MARGIN || !beginsAnew(old[end]!)); margin++) {
      endBlock += old[end++]!.shown.length
    }
    const isWhole = start === 0 && end === last
    if (isWhole || Object.keys(this.#lexer.links).length > 0) return undefined

    const stretch = old.slice(start, end)
    if (start > 0) stretch[0] = { ...stretch[0]!, gap: '' }
    let pieces: Piece[]
    this.#pieces = [...stretch, end === last ? old[last]! : END]
    try {
      pieces = this.#piecesOf(document.slice(firstBlock, endBlock))
      this.#setGaps(pieces, false)
    } finally {
      this.#pieces = old
    }
    const checked = this.#check(changedPart(pieces))
    if (!checked) return undefined
    if (start > 0) pieces[0]!.gap = old[start]!.gap
    if (end < last) pieces.pop()
    const [above, below] = [old.slice(0, start), end < last ? old.slice(end) : []]
    const all = [...above, ...pieces, ...below]
    const body =
      this.#body.slice(0, lengthOf(above)) +
      textOf(pieces) +
      this.#body.slice(this.#body.length - lengthOf(below))
    const hasColors = this.#hasColors || checked.needsColors
    return this.#finish(all, withFirstNumbers(all.flatMap(blocksOf)), hasColors, body)
  }

  /** Whether a part is read as what it has to say, and whether it needs colours beside it. */
  #check(part: readonly Piece[]): { needsColors: boolean } | undefined {
    const lexer = new DocumentLexer(this.#lexer.links)
    const looked = part.map(piece => ({ ...piece, ...piece.part }))
    const { blocks: read } = readMarkdown(this.#source, { body: textOf(looked) }, { lexer })
    const wanted = withFirstNumbers(looked.flatMap(blocksOf))
    return findDifference(read, wanted) === undefined
      ? { needsColors: !tellsColors(read, wanted) }
      : undefined
  }

  #write(document: readonly ShownBlock[]): string {
    const pieces = withoutUnusedLabels(this.#piecesOf(document), this.#pieces)
    const rewritten = new Set<Piece>()
    for (let round = 0; round < MAX_ROUNDS; round++) {
      // A line that was edited may have been read as one with its neighbours.
      this.#setGaps(pieces, round > 0)
      const wanted = withFirstNumbers(pieces.flatMap(blocksOf))
      // Reading all of a long document takes longer than writing it.
      if (round === 0) {
        const checked = this.#check(changedPart(pieces))
        if (!checked) continue
        return this.#finish(pieces, wanted, this.#hasColors || checked.needsColors)
      }
      const { blocks: read } = readMarkdown(this.#source, { body: textOf(pieces) })
      const difference = findDifference(read, wanted)
      if (difference === undefined) return this.#finish(pieces, wanted, !tellsColors(read, wanted))
      const suspects = piecesAround(pieces, difference)
      if (suspects.every(piece => rewritten.has(piece))) break
      for (const piece of suspects) {
        piece.text = this.#writer.writeBlocks(storedForm(piece.blocks, this.#make))
        piece.isEdited = true
        rewritten.add(piece)
      }
    }
    return this.#withHead(blocksToStoredMarkdown({ document, schema: this.#source.schema }), '')
  }

  #setGaps(pieces: Piece[], setsApart: boolean): void {
    for (const [index, piece] of pieces.entries()) {
      const above = pieces[index - 1]
      const isApart = setsApart && (piece.isEdited || above?.isEdited)
      const isNew = isApart || piece.isRetyped || above?.isRetyped
      piece.gap = (isNew ? undefined : this.#keptGap(piece, above)) ?? this.#newGap(piece, above, isApart)
    }
  }

  /** The blocks of the document, each with the text that it had or with a new one. */
  #piecesOf(document: readonly ShownBlock[]): Piece[] {
    const old = this.#pieces
    const end = old.length - 1
    const shown = old.flatMap((piece, place) => piece.shown.map(({ id }) => ({ key: id, place })))
    const order = findParts(
      shown,
      document.map(({ id }) => ({ key: id })),
    )
    const places = new Map(shown.map(({ key, place }) => [key, place]))
    const standing = new Set(shown.filter((_, index) => order[index] !== undefined).map(({ key }) => key))

    const pieces: Piece[] = []
    let emptyParagraphs: BlockRecord[] = []
    let nextPlace = 0
    const add = (piece: PieceText) => {
      pieces.push({ ...piece, emptyParagraphs, gap: '' })
      emptyParagraphs = []
    }
    /** What no block shows stays between the parts that it stood between. */
    const addUnseen = (until: number) => {
      for (; nextPlace < until; nextPlace++) {
        const piece = old[nextPlace]!
        if (piece.blocks.length > 0) continue
        const below = emptyParagraphs.splice(piece.emptyParagraphs.length)
        add({ ...piece, place: nextPlace })
        emptyParagraphs = below
      }
    }
    for (let index = 0; index < document.length; ) {
      const block = document[index]!
      const place = places.get(block.id)
      const piece = place === undefined ? undefined : old[place]!
      const now = document.slice(index, index + (piece?.shown.length ?? 1))
      const isWhole = piece?.shown.every(({ id }, part) => id === now[part]?.id)
      const isStanding = isWhole && standing.has(block.id) && place! >= nextPlace
      if (isStanding) addUnseen(place!)
      const part =
        piece && isWhole ? this.#changed(piece, now, pieces.at(-1)) : this.#added(block, pieces.at(-1))
      index += part.shown.length
      // An empty paragraph is a blank line, also one that held words before.
      if (part.isEdited && part.blocks.length === 1 && isEmptyParagraph(part.blocks[0]!)) {
        emptyParagraphs.push(part.blocks[0]!)
        continue
      }
      add({ ...part, place: isStanding ? place : undefined })
      if (isStanding) nextPlace = place! + 1
    }
    addUnseen(end)
    // The empty line that waits for more is no part of the text yet.
    if (emptyParagraphs.length === old[end]!.emptyParagraphs.length + 1) emptyParagraphs.pop()
    add({ ...old[end]!, place: end })
    return pieces
  }

  #added(block: ShownBlock, above: Piece | undefined): PieceText {
    const blocks = storedForm([block], this.#make)
    return { blocks, isEdited: true, shown: [block], text: this.#newText(blocks, above) }
  }

  #changed(piece: Piece, shown: readonly ShownBlock[], above: Piece | undefined): PieceText {
    if (isEqual(piece.shown, shown)) return { blocks: piece.blocks, shown, text: piece.text }
    const table = editRows(piece, shown, (part, rows) => {
      const blocks = storedForm(rows, this.#make)
      const text = this.#carriedEdit({ ...piece, ...part }, blocks)
      return text === undefined ? undefined : { blocks, text }
    })
    if (table) return { ...table, isEdited: true, shown }
    const blocks = storedForm(shown, this.#make)
    const text = this.#carriedEdit(piece, blocks) ?? this.#newText(blocks, above ?? piece)
    const isRetyped = blocks[0]?.type !== piece.blocks[0]?.type
    return { blocks, isEdited: true, isRetyped, shown, text }
  }

  /** The text of a piece with a change made in it, if it can be told where. */
  #carriedEdit(piece: Piece, blocks: BlockRecord[]): string | undefined {
    for (const text of this.#waysToSay(piece, blocks)) {
      const lexer = new DocumentLexer(this.#lexer.links)
      const { blocks: read } = readMarkdown(this.#source, { body: text }, { lexer })
      if (findDifference(read, blocks) === undefined) return text
    }
    return undefined
  }

  *#waysToSay({ blocks: old, text }: Piece, blocks: BlockRecord[]): Generator<string> {
    const written = text.trimEnd()
    const before = storedForm(old, this.#make)
    const writeBlocks = (list: BlockRecord[]) => this.#writer.writeBlocks(list)
    for (const write of [writeBlocks, plainText]) {
      let count = 0
      for (const carried of carryEdit(written, write(before), write(blocks))) {
        if (count++ < MAX_TRIES) yield carried
        else break
      }
    }
    const alertMarker = /^> ?(\[!\w+\])/.exec(written)?.[1]
    if (alertMarker && blocks[0]?.type === 'callout') yield this.#writer.writeAlert(alertMarker, blocks[0])
  }

  #newText(blocks: BlockRecord[], above: Piece | undefined): string {
    const number = /^ *(\d{1,9})[.)]/.exec(above?.text ?? '')?.[1]
    const continues = number !== undefined && above?.blocks[0]?.type === 'numberedListItem'
    const text = this.#writer.writeBlocks(blocks, continues ? Number(number) + 1 : undefined)
    return withMarkerOf(above?.text, text)
  }

  /** The line ends between two pieces that were neighbours before. */
  #keptGap({ emptyParagraphs, place }: Piece, above: Piece | undefined): string | undefined {
    if (place === undefined) return undefined
    const old = this.#pieces
    const isAsBefore = old[place]!.emptyParagraphs.length === emptyParagraphs.length
    if (place === old.length - 1) return isAsBefore && place > 0 ? old[place]!.gap : undefined
    if (!above) return isAsBefore && place === 0 ? old[0]!.gap : undefined
    if (above.place === undefined) return undefined
    // Where something between them has gone, the wider gap stays: the other may have held lines of one paragraph.
    return old
      .slice(above.place + 1, place + 1)
      .filter(piece => piece.emptyParagraphs.length === emptyParagraphs.length)
      .map(piece => piece.gap)
      .toSorted((a, b) => b.length - a.length)[0]
  }

  #newGap(piece: Piece, above: Piece | undefined, isApart = false): string {
    const emptyCount = piece.emptyParagraphs.length
    if (!above) return '\n'.repeat(emptyCount)
    if (emptyCount > 0) return '\n'.repeat(emptyCount + 2)
    const [last, first] = [above.blocks.at(-1), piece.blocks[0]]
    if (!piece.text) return '\n'
    if (!last || !first || isApart) return '\n\n'
    const isOneParagraph = isTextLine(above) && isTextLine(piece) && !this.#setsParagraphsApart
    return isOneParagraph || last.type !== 'paragraph' ? separator(last, first) : '\n\n'
  }

  #finish(pieces: Piece[], blocks: BlockRecord[], hasColors: boolean, text = textOf(pieces)): string {
    this.#hasColors = hasColors
    this.#pieces = pieces.map(piece =>
      piece.place === undefined && !piece.isEdited
        ? piece
        : { ...piece, isEdited: false, isRetyped: false, part: undefined, place: undefined },
    )
    this.#body = text
    let body = text
    // A divider on the first line must not begin a front matter.
    if (!this.#frontMatter && splitFrontMatter(body).frontmatter) body = body.replace(/^---/, '***')
    const lines = body && !body.endsWith('\n') ? `${body}\n` : body
    const stored = appendTrailers(lines, tableWidthsOf(blocks), hasColors ? colorsOf(blocks) : null)
    return stored === lines ? this.#withHead(body) : this.#withHead(stored, '')
  }

  #withHead(text: string, lead = this.#leadOf(text)): string {
    const head = this.#frontMatter + lead
    const whole = head.trim() ? withFrontMatter(head, text) : head + text
    return head + this.#lineEnds.restore(whole.slice(head.length))
  }

  /** Without a title below them, blank lines would be read as paragraphs. */
  #leadOf(text: string): string {
    return /^ {0,3}#[ \t]/.test(text) ? this.#lead : this.#lead.replace(/(?<![ \t\r\n])[ \t\r\n]+$/, '')
  }
}

/** Nothing but the words. */
function plainText(blocks: BlockRecord[]): string {
  return blocks
    .map(({ children, content }) => (Array.isArray(content) ? inlineText(content) : '') + plainText(children))
    .join('\n')
}

function isEmptyParagraph({ content, type }: BlockRecord): boolean {
  return type === 'paragraph' && Array.isArray(content) && content.length === 0
}

/** A paragraph that could be one with the line below it. HTML goes on to the next blank line. */
function isTextLine(piece: Pick<ReadPiece, 'blocks' | 'text'> | undefined): boolean {
  return piece?.blocks.at(-1)?.type === 'paragraph' && !piece.text.startsWith('<')
}

function wholePiece(body: string, blocks: BlockRecord[]): ReadPiece[] {
  const text = body.trimEnd()
  return [
    { blocks, emptyParagraphs: [], gap: '', text },
    { blocks: [], emptyParagraphs: [], gap: body.slice(text.length), text: '' },
  ]
}

function blocksOf({ blocks, emptyParagraphs }: ReadPiece): BlockRecord[] {
  return [...emptyParagraphs, ...blocks]
}

function splitText(markdown: string) {
  const { body, frontmatter: frontMatter } = splitDocumentHead(markdown)
  const whole = splitTrailers(body)
  const hasTrailers = whole.colors !== undefined || whole.tableWidths !== undefined
  // Blank lines above the title are no paragraphs, unless trailers count them.
  const lead = hasTrailers ? '' : /^\ufeff?(?:(?:[ \t]*\r?\n)+(?= {0,3}#[ \t]))?/.exec(body)![0]
  return { body, frontMatter, lead, parts: lead ? splitTrailers(body.slice(lead.length)) : whole }
}

function textOf(pieces: readonly ReadPiece[]): string {
  return pieces.map(({ gap, text }) => gap + text).join('')
}

function lengthOf(pieces: readonly ReadPiece[]): number {
  return pieces.reduce((length, { gap, text }) => length + gap.length + text.length, 0)
}

function findDifference(read: readonly BlockRecord[], wanted: readonly BlockRecord[]): number | undefined {
  const difference = wanted.findIndex((block, index) => !readsAs(read[index], block))
  if (difference !== -1) return difference
  return read.length === wanted.length ? undefined : wanted.length
}

/** What a text tells by itself, as HTML can, needs no trailer. */
function tellsColors(read: readonly BlockRecord[], wanted: readonly BlockRecord[]): boolean {
  return JSON.stringify(colorsOf(read)) === JSON.stringify(colorsOf(wanted))
}

/** Whatever stands above it. */
const beginsAnew = ({ blocks, gap, text }: ReadPiece): boolean =>
  /\n[ \t]*\n/.test(gap) && !/^[ \t]/.test(text) && !isListItemType(blocks[0]?.type)

/** What has changed, from one place where a text begins anew, whatever stands above it, to the next. */
function changedPart(pieces: readonly Piece[]): Piece[] {
  const isChanged = ({ emptyParagraphs, isEdited, place }: Piece, index: number) =>
    isEdited || place !== (pieces[index - 1]?.place ?? -1) + 1 || colorsOf(emptyParagraphs) !== null
  let start = pieces.findIndex(isChanged)
  if (start === -1) return []
  let end = pieces.findLastIndex(isChanged) + 1
  do start--
  while (start > 0 && !beginsAnew(pieces[start]!))
  do end++
  while (end < pieces.length && !beginsAnew(pieces[end]!))
  const [first, ...rest] = pieces.slice(Math.max(0, start), end)
  return start > 0 ? [{ ...first!, emptyParagraphs: [], gap: '' }, ...rest] : [first!, ...rest]
}

/** The pieces that may be to blame for what was read at a place. */
function piecesAround(pieces: Piece[], blockIndex: number): Piece[] {
  let end = 0
  const index = pieces.findIndex(({ blocks, emptyParagraphs }) => {
    end += emptyParagraphs.length + blocks.length
    return end > blockIndex
  })
  const around = index === -1 ? pieces.slice(-2) : pieces.slice(Math.max(0, index - 1), index + 2)
  return around.filter(piece => piece.blocks.length > 0)
}
