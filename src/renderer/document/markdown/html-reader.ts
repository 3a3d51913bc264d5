/*
 * Turns HTML into document blocks by walking a parsed tree. Text and inline elements gather in a
 * builder until a block element or the end comes; then they are flushed as paragraphs, so blocks
 * keep the order of the page. Alignment and the address of a link around blocks are handed down as
 * surroundings, while lists, quotes and tables have readers that call back into the same walk.
 * Headings and table cells can't hold blocks, so their content is flattened into one run of inline
 * text.
 */
import { placeCells } from '../../base/merged-cells.ts'
import type { BlockRecord, InlineItem } from '../blocks/block-record.ts'
import { readCode } from './code-reader.ts'
import { BLOCK_TAGS } from './html-text.ts'
import { InlineBuilder, type InlinePiece } from './inline-builder.ts'
import { openTag } from './inline-reader.ts'
import type { ReaderContext } from './reader-context.ts'
import { type CellText, tableBlock } from './table-blocks.ts'
import { leadingText, quoteBlock, textBlocks, trimInline } from './text-blocks.ts'

/**
 * Reads the HTML that people mix into Markdown. The kit's own HTML parser is made for pasted text: it loses pictures
 * inside sentences, the links around them, and whatever doesn't fit its schema. Here every word and address stays.
 */
export function readHtml(html: string, context: ReaderContext): BlockRecord[] {
  return readElement(parseHtml(html), {}, context)
}

/** Without a window of its own a document neither loads pictures nor runs scripts. */
export function parseHtml(html: string): Element {
  inertDocument ??= document.implementation.createHTMLDocument('')
  const root = inertDocument.createElement('div')
  root.innerHTML = html
  return root
}

/**
 * Made at the first call and shared by all later ones; each call gets a root of its own, so
 * results don't mix.
 */
let inertDocument: Document | undefined

/**
 * Finds inline elements that wrap blocks, such as a link around a paragraph.
 */
const anyBlock = [...BLOCK_TAGS].join(',')
const UNSEEN_TAGS = new Set(['head', 'script', 'style', 'svg', 'template', 'title'])

/** What an element passes on to the blocks inside it. */
interface Surroundings {
  alignment?: string
  href?: string
}

/**
 * An element's own alignment wins over the one handed down. Comments and other nodes that are
 * neither elements nor text are skipped.
 */
export function readElement(element: Element, outer: Surroundings, context: ReaderContext): BlockRecord[] {
  const surroundings = { ...outer, alignment: alignmentOf(element) ?? outer.alignment }
  const blocks: BlockRecord[] = []
  let builder = startText(surroundings)
  // Must run before a block is added, or text that stands in front of the block would land behind
  // it. The new builder opens the surrounding link again.
  const endText = () => {
    builder.close(1)
    blocks.push(...paragraphs(builder.pieces, surroundings, context))
    builder = startText(surroundings)
  }
  for (const child of element.childNodes) {
    if (!isElement(child)) {
      if (child.nodeType === Node.TEXT_NODE) addText(builder, child.nodeValue ?? '')
    } else if (UNSEEN_TAGS.has(child.localName)) {
      // Nothing of it shows.
    } else if (BLOCK_TAGS.has(child.localName)) {
      endText()
      blocks.push(...readBlockElement(child, surroundings, context))
    } else if (child.querySelector(anyBlock)) {
      // The text of blocks in a link is built separately, so the address is passed down and opened
      // in each of them. An inner link with an address replaces the outer one.
      endText()
      const href = child.localName === 'a' ? (child.getAttribute('href') ?? undefined) : undefined
      blocks.push(...readElement(child, { ...surroundings, ...(href && { href }) }, context))
    } else {
      addInlineElement(builder, child)
    }
  }
  // Text after the last block has no block behind it to flush it.
  endText()
  return blocks
}

function readBlockElement(element: Element, outer: Surroundings, context: ReaderContext): BlockRecord[] {
  const { make } = context
  const name = element.localName
  if (/^h[1-6]$/.test(name)) {
    const props = { level: Number(name[1]), textAlignment: alignmentOf(element) ?? outer.alignment }
    return [make('heading', props, unsplitText(element, outer))]
  }
  switch (name) {
    case 'hr':
      return [make('divider')]
    case 'pre': {
      // The data attribute wins over the class: a class of "language-ts" gives "ts". Without
      // either the language is empty. One line feed at the end of the text is dropped.
      const code = element.querySelector('code')
      const language =
        code?.getAttribute('data-language') ?? /\blanguage-(\S+)/.exec(code?.className ?? '')?.[1]
      return readCode(language ?? '', (element.textContent ?? '').replace(/\n$/, ''), context)
    }
    case 'ul':
    case 'ol':
    case 'menu':
      return readList(element, outer, context)
    case 'li':
      return [readItem(element, false, context)]
    case 'blockquote':
      // Empty surroundings: neither alignment nor a link from outside reaches into a quote. Items
      // of lists are read the same way.
      return [quoteBlock(readElement(element, {}, context), make)]
    case 'table':
      return readTable(element, outer, context)
    case 'figure': {
      const blocks = readElement(element, outer, context)
      const [media, caption, ...rest] = blocks
      // Only an image followed by a single paragraph becomes one captioned image. Anything more
      // stays as separate blocks, so nothing is lost.
      const isCaptioned = media?.type === 'image' && caption?.type === 'paragraph' && rest.length === 0
      return isCaptioned
        ? [{ ...media, props: { ...media.props, caption: textOf(element, 'figcaption') } }]
        : blocks
    }
    default:
      return readElement(element, outer, context)
  }
}

function readList(list: Element, outer: Surroundings, context: ReaderContext): BlockRecord[] {
  const blocks: BlockRecord[] = []
  for (const child of list.children) {
    const above = blocks.at(-1)
    if (child.localName === 'li') {
      // An item's value wins over the list's start. With start="5" the first item gets 5 and the
      // next gets undefined; 0, 1 and anything but one to nine digits also give undefined.
      const number = child.getAttribute('value') ?? list.getAttribute('start') ?? ''
      // All others follow from the first.
      const start = above || !/^\d{1,9}$/.test(number) || Number(number) < 2 ? undefined : Number(number)
      // For lists other than "ol" this passes false, which makes bullets. An object means
      // numbered, even if its start is undefined.
      blocks.push(readItem(child, list.localName === 'ol' && { start }, context))
    }
    // Many programs write a nested list beside the item that it belongs to.
    else if (above && isList(child)) above.children.push(...readList(child, outer, context))
    else blocks.push(...readBlockElement(child, outer, context))
  }
  return blocks
}

const isList = ({ localName }: Element) => ['menu', 'ol', 'ul'].includes(localName)

function readItem(item: Element, numbered: false | { start?: number }, context: ReaderContext): BlockRecord {
  const { content, children } = leadingText(readElement(item, {}, context))
  const box = item.querySelector('input[type=checkbox]')
  // A box inside a nested list belongs to that list's item and must not turn this one into a check
  // item.
  if (item.getAttribute('role') === 'checkbox' || (box && box.closest('li') === item)) {
    const checked = box?.hasAttribute('checked') || item.getAttribute('aria-checked') === 'true'
    return context.make('checkListItem', { checked }, content, children)
  }
  return context.make(numbered ? 'numberedListItem' : 'bulletListItem', numbered || {}, content, children)
}

function readTable(table: Element, outer: Surroundings, context: ReaderContext): BlockRecord[] {
  // Rows of a table inside a cell are left out. `placed` is matched to these rows by index below.
  const rows = [...table.querySelectorAll('tr')].filter(row => row.closest('table') === table)
  const placed = placeCells(rows)
  // A column in which no cell begins is none: a page can tell of a hundred of them in a few words.
  const begun = new Set(placed.flatMap(row => row.cells.map(({ column }) => column)))
  // If cells begin only in columns 0 and 2, those two remain and column 1 is dropped.
  const columns = [...begun].toSorted((one, other) => one - other)
  const cells = placed.map((row, index) => {
    const texts = new Map<number, CellText>()
    for (const { cell, column, width } of row.cells) {
      const alignment = alignmentOf(cell) ?? alignmentOf(rows[index]!)
      // A wide cell first fills all its columns with empty text, then its first column gets the
      // content. At column 1 with width 2, column 1 holds the text and column 2 stays empty. The
      // order matters, since the loop also writes to the first column.
      for (let place = column; place < column + width; place++) texts.set(place, { alignment, content: [] })
      texts.set(column, { alignment, content: unsplitText(cell, outer) })
    }
    // Columns that a row doesn't reach get empty cells, so all rows are equally long.
    return columns.map(place => texts.get(place) ?? { content: [] })
  })
  const caption = table.querySelector('caption')
  const before = caption ? readElement(caption, outer, context) : []
  // A table without rows leaves its caption alone, and `rows[0]` below is certain to exist.
  if (cells.length === 0) return before
  const hasHeader = [...rows[0]!.children].every(cell => cell.localName === 'th')
  return [...before, tableBlock(cells, hasHeader, context.make)]
}

/** Text of an element that can hold nothing else: blocks inside it become lines, pictures become links. */
function unsplitText(element: Element, outer: Surroundings): InlineItem[] {
  const builder = startText(outer, true)
  const addChildren = (parent: Element) => {
    for (const child of parent.childNodes) {
      if (!isElement(child)) {
        if (child.nodeType === Node.TEXT_NODE) addText(builder, child.nodeValue ?? '')
      } else if (!UNSEEN_TAGS.has(child.localName)) {
        const isBlock = BLOCK_TAGS.has(child.localName)
        if (isBlock) builder.startLine()
        // Closing back to this depth ends just the marks that the child opened.
        const depth = builder.depth
        startElement(builder, child)
        addChildren(child)
        builder.close(depth)
        if (isBlock) builder.startLine()
      }
    }
  }
  addChildren(element)
  builder.close(1)
  return trimInline(builder.pieces as InlineItem[])
}

function addInlineElement(builder: InlineBuilder, element: Element): void {
  // Needed here too: nested children come by recursion and miss the check in `readElement`.
  if (UNSEEN_TAGS.has(element.localName)) return
  const depth = builder.depth
  startElement(builder, element)
  for (const child of element.childNodes) {
    if (isElement(child)) addInlineElement(builder, child)
    else if (child.nodeType === Node.TEXT_NODE) addText(builder, child.nodeValue ?? '')
  }
  builder.close(depth)
}

function startText({ href }: Surroundings, mediaAsLinks = false): InlineBuilder {
  const builder = new InlineBuilder(mediaAsLinks)
  if (href) builder.open({ href })
  return builder
}

/**
 * Blanks collapse before no-break spaces are replaced, so the latter survive: a space and two
 * no-break spaces give three spaces.
 */
function addText(builder: InlineBuilder, text: string): void {
  // A second blank can't be written otherwise.
  const collapsed = text.replace(/[ \t\r\n\f]+/g, ' ').replace(/(?<= \u00a0*)\u00a0/g, ' ')
  // Blanks also collapse across nodes: "a " followed by " b" gives "a b".
  builder.text(builder.endsWithBlank ? collapsed.replace(/^ /, '') : collapsed)
}

function paragraphs(
  pieces: InlinePiece[],
  { alignment }: Surroundings,
  { make }: ReaderContext,
): BlockRecord[] {
  const blocks = textBlocks(trimInline(pieces), make, { textAlignment: alignment })
  if (blocks.length > 0) return blocks
  // Line breaks alone are what people space their text with.
  const breaks = pieces.map(piece => (piece.type === 'text' ? piece.text.split('\n').length - 1 : 0))
  // Two line feeds give two empty paragraphs, and no pieces give none, so flushing without any
  // text adds nothing.
  return Array.from({ length: breaks.reduce((sum, count) => sum + count, 0) }, () =>
    make('paragraph', {}, []),
  )
}

/**
 * The attribute wins over the style. An unknown value such as "start" gives undefined, which lets
 * callers fall back to an outer alignment.
 */
function alignmentOf(element: Element): string | undefined {
  const value =
    element.getAttribute('align') ?? /text-align:\s*([a-z]+)/i.exec(element.getAttribute('style') ?? '')?.[1]
  const alignment = value?.toLowerCase()
  return alignment && ['left', 'center', 'right', 'justify'].includes(alignment) ? alignment : undefined
}

/**
 * May open several marks for one element, so callers note the builder's depth first and close back
 * to it.
 */
function startElement(builder: InlineBuilder, element: Element): void {
  if (element.localName === 'br') builder.trimEnd()
  openTag(builder, tagOf(element))
  // Word processors tell by looks alone what is bold.
  const looks = element.getAttribute('style') ?? ''
  for (const [style, look] of STYLE_LOOKS) if (look.test(looks)) builder.open({ style })
  // Every link is underlined.
  if (UNDERLINED.test(looks) && !element.closest('a')) builder.open({ style: 'underline' })
  for (const style of ['backgroundColor', 'textColor']) {
    const value = (element as HTMLElement).dataset[style]
    if (value) builder.open({ style, value })
  }
}

/**
 * The match can't cross a ";" or ":", so "underline" in a later declaration doesn't count.
 */
const UNDERLINED = /text-decoration(?:-line)?:[^;:]*underline/i

/**
 * Numeric weights count as bold from 600 on; 500 doesn't.
 */
const STYLE_LOOKS = [
  ['bold', /font-weight:\s*(?:bold|[6-9]00)/i],
  ['italic', /font-style:\s*italic/i],
  ['strike', /text-decoration(?:-line)?:[^;:]*line-through/i],
] as const

/**
 * Gives an element the shape that `openTag` takes. It is never a closing tag, since the builder's
 * `close` ends what was opened.
 */
function tagOf(element: Element) {
  return {
    name: element.localName,
    closing: false,
    attribute: (name: string) => element.getAttribute(name) ?? undefined,
  }
}

/**
 * Without a match the text is empty.
 */
function textOf(element: Element, selector: string): string {
  return (element.querySelector(selector)?.textContent ?? '').replace(/\s+/g, ' ').trim()
}

function isElement(node: Node): node is Element {
  return node.nodeType === Node.ELEMENT_NODE
}
