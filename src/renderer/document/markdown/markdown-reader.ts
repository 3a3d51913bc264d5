import type { Token, Tokens } from 'marked'
import { type StoredDocumentParts, splitDocumentHead, splitTrailers } from '../../../shared/document/index.ts'
import {
  type BlockRecord,
  type BlockSchemaSource,
  createBlockMaker,
  type InlineItem,
} from '../blocks/block-record.ts'
import { DEFAULT_CALLOUT_EMOJI, normalizeCallouts, readAlertMarker } from '../blocks/callout.ts'
import { forceListItemsLeftAligned } from '../blocks/document-defaults.ts'
import { applyColors, applyTableWidths } from './block-state.ts'
import { readCode } from './code-reader.ts'
import { DocumentLexer, showBlanks } from './document-lexer.ts'
import { readHtml } from './html-reader.ts'
import { readInline } from './inline-reader.ts'
import { readParagraphLines } from './line-reader.ts'
import { countLineEnds, emptyParagraphs, PieceCollector, type ReadPiece } from './pieces.ts'
import type { ReaderContext } from './reader-context.ts'
import { storedAlert } from './stored-form.ts'
import { type CellText, tableBlock } from './table-blocks.ts'
import { joinInline, leadingText, quoteBlock, textBlocks } from './text-blocks.ts'

export type MarkdownStage = 'markdown-parse' | 'html-to-blocks' | 'block-normalization'

export interface MarkdownReaderOptions {
  /** Off for pasted text: there a leading "---" is a divider. */
  stripFrontmatter?: boolean
  onTiming?: (stage: MarkdownStage, milliseconds: number) => void
}

export interface ReadMarkdown {
  blocks: BlockRecord[]
  /** The whole text, piece by piece. The last one is its end, without a text. */
  pieces: ReadPiece[]
  /** Knows the addresses that the text gives to labels, and links use. */
  lexer: DocumentLexer
  /** With those that no link uses yet. */
  links: DocumentLexer['links']
}

/**
 * Turns stored documents, and any Markdown that a person or an agent wrote, into blocks. Of the editor only the schema
 * is used. Nothing is an error: what can't be read as something else stays text.
 */
export function markdownToBlocks(
  editor: BlockSchemaSource,
  markdown: string,
  { stripFrontmatter = true, onTiming }: MarkdownReaderOptions = {},
): BlockRecord[] {
  const text = stripFrontmatter ? splitDocumentHead(markdown).body : markdown
  return readMarkdown(editor, splitTrailers(text), { onTiming }).blocks
}

type ReadingOptions = { lexer?: DocumentLexer } & MarkdownReaderOptions

export function readMarkdown(
  editor: BlockSchemaSource,
  parts: StoredDocumentParts,
  options?: ReadingOptions,
): ReadMarkdown {
  const reading = readingOfMarkdown(editor, parts, options)
  let step = reading.next()
  while (!step.done) step = reading.next()
  return step.value
}

/** Reads a text with a place to pause after each of its parts: a long one takes longer than a letter may wait. */
export function* readingOfMarkdown(
  editor: BlockSchemaSource,
  { body, colors, tableWidths }: StoredDocumentParts,
  { lexer = new DocumentLexer(), onTiming }: ReadingOptions = {},
): Generator<void, ReadMarkdown> {
  let start = performance.now()
  const report = (stage: MarkdownStage) => {
    const end = performance.now()
    onTiming?.(stage, end - start)
    start = end
  }

  const context: ReaderContext = { lexer, make: createBlockMaker(editor), source: editor }
  const known = Object.keys(lexer.links)
  const tokens = lexer.blocks(body.replace(/^\ufeff/, ''))
  const definitions = watchDefinitions(lexer, known)
  report('markdown-parse')

  const pieces = yield* readTopLevel(tokens, { ...context, define: definitions.define })
  const read = pieces.flatMap(piece => {
    piece.blocks = definitions.dropUsed(piece.blocks)
    return [...piece.emptyParagraphs, ...piece.blocks]
  })
  const links = { ...lexer.links }
  definitions.forgetUnused()
  report('html-to-blocks')
  yield

  const blocks = withUniqueIds(normalizeCallouts(read, context.make))
  if (tableWidths) applyTableWidths(blocks, tableWidths)
  if (colors) applyColors(blocks, colors)
  const aligned = forceListItemsLeftAligned(blocks)
  let index = 0
  for (const piece of pieces) {
    const textStart = index + piece.emptyParagraphs.length
    const textEnd = textStart + piece.blocks.length
    piece.emptyParagraphs = aligned.slice(index, textStart)
    piece.blocks = aligned.slice(textStart, textEnd)
    index = textEnd
  }
  report('block-normalization')
  return { blocks: aligned, lexer, links, pieces }
}

/**
 * A "[label]: address" line goes with the links that use it. One that no link uses stays as text, or its address would
 * be gone after the next save.
 */
function watchDefinitions({ links }: DocumentLexer, known: readonly string[]) {
  // A text around this one uses those that it has told.
  const used = new Set(known)
  const labels = new Map<BlockRecord, string>()
  for (const label of Object.keys(links)) {
    const { href, title } = links[label]!
    const address = showBlanks(href ?? '')
    links[label] = {
      title,
      get href() {
        used.add(label)
        return address
      },
    }
  }
  const dropUsed = (blocks: BlockRecord[]): BlockRecord[] => {
    if (labels.size === 0) return blocks
    return blocks
      .filter(block => !used.has(labels.get(block) ?? ''))
      .map(block => (block.children.length > 0 ? { ...block, children: dropUsed(block.children) } : block))
  }
  const forgetUnused = () => {
    for (const label of Object.keys(links)) if (!used.has(label)) delete links[label]
  }
  return { define: (block: BlockRecord, label: string) => labels.set(block, label), dropUsed, forgetUnused }
}

interface DocumentContext extends ReaderContext {
  define: (block: BlockRecord, label: string) => void
}

/** HTML goes on to the next blank line, but what stands below an element or its end is edited without it. */
const WHOLE_ELEMENT =
  /^ {0,3}<(?:(div|h[1-6]|p|table)\b(?:(?!<\1\b|<!--)[\s\S])*?<\/\1>|\/[a-z][\w-]*>)[ \t]*\n(?=[^\n])/i

function* readTopLevel(tokens: Token[], context: DocumentContext): Generator<void, ReadPiece[]> {
  const pieces = new PieceCollector(context.make)
  for (const token of tokens) {
    if (token.type === 'paragraph') {
      yield* readParagraphLines(token.raw, context, pieces)
    } else if (token.type === 'heading') {
      const { depth, text } = token as Tokens.Heading
      // An underline makes a heading of the line above it, not of the paragraph's earlier lines.
      const lines = token.raw.trimEnd().split('\n')
      const above = lines
        .slice(0, -2)
        .map(line => `${line}\n`)
        .join('')
      if (above) yield* readParagraphLines(above, context, pieces)
      const lastLine = text.slice(text.lastIndexOf('\n') + 1)
      pieces.add(token.raw.slice(above.length), [readHeading(depth, lastLine, context)])
    } else if (token.type === 'list') {
      const list = token as Tokens.List
      const end = list.raw.slice(list.items.reduce((length, item) => length + item.raw.length, 0))
      for (const { block, raw } of readItems(list, context)) {
        pieces.add(raw, [block])
        yield
      }
      pieces.add(end, [])
    } else if (token.type === 'blockquote') {
      const quote = token as Tokens.Blockquote
      pieces.add(token.raw, [readAlert(quote, context) ?? readQuote(quote, context)])
    } else if (token.type === 'html') {
      for (let rest = token.raw; rest; ) {
        const [raw] = WHOLE_ELEMENT.exec(rest) ?? [rest]
        pieces.add(raw, readBlock({ ...token, raw }, context))
        rest = rest.slice(raw.length)
      }
    } else {
      pieces.add(token.raw, readBlock(token, context))
    }
    yield
  }
  return pieces.end()
}

/** Blocks inside list items and quotes. Their lines wrap as other programs wrap them. */
function readNested(tokens: Token[], context: DocumentContext): BlockRecord[] {
  return tokens.flatMap(token => readBlock(token, context))
}

function readBlock(token: Token, context: DocumentContext): BlockRecord[] {
  const { lexer, make } = context
  switch (token.type) {
    case 'paragraph':
    case 'text': {
      // In an item the lexer leaves those blanks that its lines have beyond its own.
      const text = (token as Tokens.Paragraph).text.replace(/^[ \t]+/, '')
      return textBlocks(readInline(lexer.inline(text)), make)
    }
    case 'heading': {
      const { depth, text } = token as Tokens.Heading
      return [readHeading(depth, text, context)]
    }
    case 'code': {
      const { lang, text } = token as Tokens.Code
      // The lexer keeps the line end of a last, empty line.
      return readCode(showBlanks(lang ?? ''), showBlanks(text).replace(/\n$/, ''), context)
    }
    case 'hr':
      return [make('divider')]
    case 'html':
      return readHtml(showBlanks(token.raw), context)
    case 'list':
      return readList(token as Tokens.List, context)
    case 'blockquote':
      return [readQuote(token as Tokens.Blockquote, context)]
    case 'table':
      return [readTable(token as Tokens.Table, context)]
    case 'def': {
      const { raw, tag } = token as Tokens.Def
      const [, label, address] = /^\s*(\[(?:\\.|[^\]\\])*\]:)\s*([\s\S]*)$/.exec(
        showBlanks(raw.trimEnd()),
      ) ?? [raw, '', raw]
      const content = [
        { type: 'text', text: `${label} `, styles: {} } as const,
        ...readInline(lexer.inline(address!), true),
      ]
      const block = make('paragraph', {}, joinInline([content as InlineItem[]], ''))
      context.define(block, tag)
      return [block]
    }
    default:
      return []
  }
}

function readHeading(level: number, text: string, { lexer, make }: DocumentContext): BlockRecord {
  return make('heading', { level }, readInline(lexer.inline(text), true) as InlineItem[])
}

const EMPTY_TASK = /^\[([ xX])\]$/

function readList(list: Tokens.List, context: DocumentContext): BlockRecord[] {
  return [...readItems(list, context)].flatMap(({ block, emptyCount }) => [
    block,
    ...emptyParagraphs(emptyCount, context.make),
  ])
}

function* readItems(list: Tokens.List, context: DocumentContext) {
  let isFirst = true
  for (const [index, item] of list.items.entries()) {
    const read = (): BlockRecord => {
      const { content, children } = readItemText(item, context)
      const emptyTask = list.ordered
        ? null
        : EMPTY_TASK.exec((item.tokens[0] as Tokens.Text | undefined)?.text ?? '')
      if (emptyTask) return context.make('checkListItem', { checked: emptyTask[1] !== ' ' }, [], children)
      if (item.task) {
        return context.make('checkListItem', { checked: item.checked === true }, content, children)
      }
      if (!list.ordered) return context.make('bulletListItem', {}, content, children)
      const number = Number.parseInt(item.raw, 10)
      const start = isFirst && number !== 1 ? number : undefined
      return context.make('numberedListItem', { start }, content, children)
    }
    const block = read()
    // Items with two blank lines between them are still one list to the lexer, but they had empty paragraphs there.
    const emptyCount = index < list.items.length - 1 ? countLineEnds(trailingBlanks(item.raw)) - 2 : 0
    isFirst = emptyCount > 0
    yield { block, emptyCount, raw: item.raw }
  }
}

function readItemText(item: Tokens.ListItem, context: DocumentContext) {
  const tokens = item.tokens.filter(token => token.type !== 'checkbox' && token.type !== 'space')
  const [first, ...rest] = tokens
  if (first?.type === 'text' || first?.type === 'paragraph') {
    // In a list with blank lines the box is still part of the text.
    const [box] = (first as Tokens.Text).tokens ?? []
    const text = (first as Tokens.Text).text.slice(box?.type === 'checkbox' ? box.raw.length : 0)
    const { content, children } = leadingText(readBlock({ ...first, text } as Token, context))
    return { content, children: [...children, ...readNested(rest, context)] }
  }
  if (first?.type === 'heading') {
    const heading = readBlock(first, context)[0]!
    return { content: heading.content as InlineItem[], children: readNested(rest, context) }
  }
  return { content: [], children: readNested(tokens, context) }
}

function readQuote(quote: Tokens.Blockquote, context: DocumentContext): BlockRecord {
  return quoteBlock(readNested(quote.tokens, context), context.make)
}

/** GitHub's "> [!NOTE]" becomes a callout. */
function readAlert(quote: Tokens.Blockquote, context: DocumentContext): BlockRecord | undefined {
  const first = quote.tokens.find(token => token.type !== 'space')
  const marker = first?.type === 'paragraph' && readAlertMarker((first as Tokens.Paragraph).text)
  if (!marker) return undefined
  const text = (first as Tokens.Paragraph).text.slice(marker.length)
  const rest = quote.tokens.slice(quote.tokens.indexOf(first) + 1)
  const children = [
    ...textBlocks(readInline(context.lexer.inline(text.trimEnd())), context.make),
    ...readNested(rest, context),
  ]
  const props = { emoji: marker.emoji || DEFAULT_CALLOUT_EMOJI }
  return storedAlert(context.make('callout', props, undefined, children), context.make)
}

function readTable(table: Tokens.Table, { lexer, make }: DocumentContext): BlockRecord {
  const readCells = (cells: Tokens.TableCell[]): CellText[] =>
    cells.map(cell => ({
      alignment: cell.align,
      content: cell.text ? (readInline(lexer.inline(cell.text), true) as InlineItem[]) : [],
    }))
  // Markdown has no table without a header row; one that is all empty stands for none.
  const hasHeader = table.header.some(cell => cell.text !== '')
  const rows = table.rows.map(readCells)
  return tableBlock(
    hasHeader || rows.length === 0 ? [readCells(table.header), ...rows] : rows,
    hasHeader,
    make,
  )
}

function trailingBlanks(text: string): string {
  return text.slice(text.trimEnd().length)
}

/** A callout that was copied in the file brings its blocks' ids twice. */
function withUniqueIds(blocks: BlockRecord[], seen = new Set<string>()): BlockRecord[] {
  return blocks.map(block => {
    const id = seen.has(block.id) ? crypto.randomUUID() : block.id
    seen.add(id)
    const children = block.children.length > 0 ? withUniqueIds(block.children, seen) : block.children
    return id === block.id && children === block.children ? block : { ...block, id, children }
  })
}
