/*
 * Makes random block documents that are hard on a Markdown writer and reader: text full of markup
 * characters, odd blanks, awkward addresses and nested blocks. A generator goes from blocks down
 * to inline items and text, and nested blocks lead it back to the start one level deeper. Its
 * choices come from one seeded sequence of numbers, so the order of the draws matters: one draw
 * more or less changes what follows for the same seed.
 */
import {
  createDefaultMultiTableDocument,
  serializeMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import {
  type BlockMaker,
  type BlockRecord,
  type InlineItem,
  type InlineStyles,
  type TextItem,
  toInlineItems,
} from '../blocks/block-record.ts'
import { MARKS as MARK_STYLES } from '../markdown/marks.ts'
import { tableCell } from '../markdown/table-blocks.ts'

/** Documents for tests and benchmarks. The same seed gives the same document. */
export function createRandomDocument(seed: number, blockCount: number, make: BlockMaker): BlockRecord[] {
  return new DocumentGenerator(seed, make).blocks(blockCount, 0)
}

// Most of what Markdown could take for something else, with some words between.
const MARKS = (
  '* ** *** _ __ ~ ~~ ~~~ ` `` ``` == ++ ^ $ $$ [ ] ( ) ![ ]( [] []() < > <b> </b> <br> <div> <!-- --> & &amp; &#42; ' +
  '\\ \\\\ # ## ####### - + -- --- === 1. 2) 10. | || |-| : :- :// https://x.com www.x.com a@b.com [x] [ ] [^1] ' +
  '[^1]: [!NOTE] [a]: [a] $5 $6 { } ! . " \' %7B%22 asset:sha256-0 ; , = ~/a x^2 C++ snake_case __init__ <T> é 中文 😀'
).split(' ')
const WORDS = 'the quick brown fox jumps over a lazy dog and writes it down'.split(' ')
/**
 * The first string is spread into single blanks, so a plain blank comes up in 4 of 14 picks. The
 * two empty ones let neighbours touch, which makes new markup out of two marks.
 */
const SPACES = [...'    ', '', '', '  ', '\t', '\u00a0', '\u3000', '\u2028', '\n', '\n\n', ' \n ']
/**
 * Bold stands here twice to come up twice as often.
 */
const BOOLEAN_STYLES = ['bold', 'bold', 'italic', 'code', ...MARK_STYLES.keys()]
const COLORS = ['red', 'blue', '#a1b2c3']
/**
 * Brackets, blanks, entities and backslashes could end a Markdown link early or be read as
 * something else, so a writer has to escape them.
 */
const ADDRESSES = [
  'https://example.com/',
  'https://example.com/a_(b)?c=d&amp;e#f',
  './docs/read me.md',
  'asset:sha256-0',
  'corvana:x',
  'mailto:a@b.com',
  '#top',
  'a<b>\\c',
  'x)y',
]
const MEDIA_ADDRESSES = [
  '',
  'asset:sha256-0',
  'images/a.png',
  'https://example.com/a_(b).png?c=d',
  'my clip.mp4',
  'file:///a.pdf',
]
/**
 * Repeating a name raises its chance: a paragraph comes up in 5 of 19 picks. "displayMath" and
 * "empty" are no block types of their own; #blockOf makes a code block and a paragraph of them.
 */
const LEAF_TYPES = (
  'paragraph paragraph paragraph paragraph paragraph heading heading codeBlock table divider image file video pdf ' +
  'audio linkPreview multiTable displayMath empty'
).split(' ')
/**
 * Only blocks picked from this list can be given children.
 */
const PARENT_TYPES =
  'bulletListItem bulletListItem numberedListItem numberedListItem checkListItem quote callout toggleListItem paragraph'.split(
    ' ',
  )

/** Numbers from 0 to 1, the same ones for the same seed. */
export function randomNumbers(seed: number): () => number {
  // Kept by the returned function, so two sequences never disturb each other, even with the same
  // seed.
  let state = seed
  return () => {
    // The bitwise "or" keeps the state a 32-bit integer, as Math.imul and the shifts expect.
    state = (state + 0x6d2b79f5) | 0
    let value = Math.imul(state ^ (state >>> 15), 1 | state)
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value
    // Made unsigned and divided by 2³², the result can be 0 but never 1. Multiplied by a length
    // and rounded down, it is therefore always a valid index.
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296
  }
}

class DocumentGenerator {
  readonly #random: () => number

  constructor(
    seed: number,
    private readonly make: BlockMaker,
  ) {
    this.#random = randomNumbers(seed)
  }

  blocks(count: number, depth: number): BlockRecord[] {
    return Array.from({ length: count }, () => this.#block(depth))
  }

  /**
   * Uses up one number whatever the outcome.
   */
  #chance(probability: number): boolean {
    return this.#random() < probability
  }

  /**
   * Whole numbers from 0 to limit - 1.
   */
  #below(limit: number): number {
    return Math.floor(this.#random() * limit)
  }

  /**
   * The list must not be empty, or undefined comes back in spite of the type.
   */
  #pick<Item>(items: readonly Item[]): Item {
    return items[this.#below(items.length)]!
  }

  /**
   * Joins one to seven pieces, about six in ten of them marks. Between pieces there is always a
   * pick from SPACES; at the end one comes in a tenth of the cases, at the start in a twentieth,
   * so that blanks at the edges occur, too.
   */
  #text(): string {
    let text = ''
    for (let parts = 1 + this.#below(7); parts > 0; parts--) {
      text += this.#pick(this.#chance(0.6) ? MARKS : WORDS)
      if (parts > 1 || this.#chance(0.1)) text += this.#pick(SPACES)
    }
    return this.#chance(0.05) ? this.#pick(SPACES) + text : text
  }

  #styles(): InlineStyles {
    const styles: InlineStyles = {}
    // Both draws may hit the same style, which then simply stays on.
    if (this.#chance(0.4)) styles[this.#pick(BOOLEAN_STYLES)] = true
    if (this.#chance(0.1)) styles[this.#pick(BOOLEAN_STYLES)] = true
    // Blanks and line breaks shrink to single blanks, so an abbreviation stays on one line.
    if (this.#chance(0.04)) styles.abbreviation = this.#text().replace(/\s+/g, ' ')
    if (this.#chance(0.1)) styles.textColor = this.#pick(COLORS)
    if (this.#chance(0.05)) styles.backgroundColor = this.#pick(COLORS)
    return styles
  }

  #textItem(): TextItem {
    return { type: 'text', text: this.#text(), styles: this.#styles() }
  }

  #inline(): InlineItem[] {
    // Half of the contents are a single unstyled text, so that marks are also met without any
    // styles around them.
    if (this.#chance(0.5)) return [{ type: 'text', text: this.#text(), styles: {} }]
    return Array.from({ length: 1 + this.#below(4) }, (): InlineItem => {
      // The chances follow one another: 20% links, then 7% of the remaining 80%, or 5.6%,
      // formulas, and 74.4% text.
      if (this.#chance(0.2)) {
        const content = Array.from({ length: 1 + this.#below(2) }, () => this.#textItem())
        return { type: 'link', href: this.#pick(ADDRESSES), content }
      }
      if (this.#chance(0.07))
        return { type: 'inlineMath', props: { expression: this.#text() }, content: undefined }
      return this.#textItem()
    })
  }

  #block(depth: number): BlockRecord {
    const isParent = this.#chance(0.35)
    const type = this.#pick(isParent ? PARENT_TYPES : LEAF_TYPES)
    // Depth ends at 3, which gives four levels at most, not counting the paragraph that a callout
    // gets below. Children are made before the colours are drawn.
    const children =
      isParent && depth < 3 && this.#chance(0.4) ? this.blocks(1 + this.#below(3), depth + 1) : []
    const props = this.#chance(0.15)
      ? {
          backgroundColor: this.#pick(COLORS),
          textColor: this.#pick(COLORS),
          textAlignment: this.#pick(['center', 'right']),
        }
      : {}
    return this.#blockOf(type, props, children)
  }

  #blockOf(type: string, props: Record<string, unknown>, children: BlockRecord[]): BlockRecord {
    // Called without its object from here on, so the function passed in must not rely on "this".
    const { make } = this
    switch (type) {
      case 'empty':
        return make('paragraph', {}, [], children)
      case 'heading':
        return make(type, { ...props, level: 1 + this.#below(6) }, this.#inline(), children)
      case 'numberedListItem':
        return make(type, this.#chance(0.2) ? { start: 1 + this.#below(12) } : {}, this.#inline(), children)
      case 'checkListItem':
        return make(type, { checked: this.#chance(0.5) }, this.#inline(), children)
      case 'quote':
        return make(type, { backgroundColor: props.backgroundColor }, this.#inline(), children)
      case 'callout':
        // A callout has no text of its own, only children, so one without any gets a paragraph.
        return make(
          type,
          {},
          undefined,
          children.length > 0 ? children : [make('paragraph', {}, this.#inline())],
        )
      case 'displayMath':
        return make('codeBlock', { language: 'latex', displayMath: true }, this.#code())
      case 'codeBlock':
        // One language holds a backtick, which can't stand behind a fence made of backticks.
        return make(
          type,
          { language: this.#pick(['text', 'python', 'c++', 'cpp', 'shellscript', 'x`y', 'mermaid']) },
          this.#code(),
        )
      case 'divider':
        return make(type)
      case 'table':
        return this.#table()
      case 'linkPreview':
        return make(type, { title: this.#text(), url: this.#chance(0.9) ? 'https://example.com/a' : '' })
      case 'multiTable':
        return make(type, { document: serializeMultiTableDocument(createDefaultMultiTableDocument()) })
      case 'audio':
      case 'file':
      case 'image':
      case 'pdf':
      case 'video':
        return make(type, this.#mediaProps(type))
      default:
        // Paragraphs, bullet items and toggle items end up here. One in twenty has no content.
        return make(type, props, this.#chance(0.05) ? [] : this.#inline(), children)
    }
  }

  #code(): InlineItem[] {
    // Up to four pieces, but a text may hold line breaks itself, so the code can have more lines.
    const lines = Array.from(
      { length: this.#below(5) },
      () => this.#pick(['', '  ', '\t', '    ']) + this.#text(),
    )
    const text = lines.join('\n')
    return toInlineItems(text)
  }

  #mediaProps(type: string): Record<string, unknown> {
    const url = this.#pick(MEDIA_ADDRESSES)
    // The name is kept to one line, while the caption may hold line breaks.
    const name = this.#chance(0.3) ? 'clip.mp4' : this.#text().replace(/\s+/g, ' ').trim()
    const caption = this.#chance(0.3) ? this.#text() : ''
    // Spreading false adds no key. So only images, PDFs and videos can have a width, from 100 to
    // 499, and then they are centred, too.
    const canAlign = type !== 'audio' && type !== 'file'
    return {
      caption,
      name,
      url,
      ...(type === 'image' && { showPreview: this.#chance(0.9) }),
      ...(canAlign && this.#chance(0.2) && { previewWidth: 100 + this.#below(400), textAlignment: 'center' }),
    }
  }

  #table(): BlockRecord {
    // Drawn once for the whole table, so the rows are equally long and the first can stand for all
    // when widths are set.
    const columnCount = 1 + this.#below(4)
    const rows = Array.from({ length: 1 + this.#below(4) }, () => ({
      cells: Array.from({ length: columnCount }, () => {
        const alignment = this.#chance(0.2) ? 'center' : 'left'
        return tableCell({ alignment, content: this.#chance(0.2) ? [] : this.#inline() })
      }),
    }))
    // Even then a column has a width, from 50 to 349, in only six of ten cases, so tables with
    // some widths missing occur.
    const hasWidths = this.#chance(0.3)
    return this.make(
      'table',
      {},
      {
        type: 'tableContent',
        columnWidths: rows[0]!.cells.map(() =>
          hasWidths && this.#chance(0.6) ? 50 + this.#below(300) : undefined,
        ),
        headerRows: this.#chance(0.6) ? 1 : undefined,
        headerCols: rows.length > 1 && columnCount > 1 && this.#chance(0.2) ? 1 : undefined,
        rows,
      },
    )
  }
}
