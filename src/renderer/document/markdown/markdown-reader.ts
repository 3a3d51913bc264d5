import type { Token, Tokens } from 'marked'
import { splitDocumentHead, splitTrailers } from '../../../shared/document/index.ts'
import {
  type BlockRecord,
  type BlockSchemaSource,
  createBlockMaker,
  type InlineItem,
  toInlineItems,
} from '../block-record.ts'
import { DEFAULT_CALLOUT_EMOJI, normalizeCallouts, readAlertMarker } from '../callout.ts'
import { forceListItemsLeftAligned } from '../document-defaults.ts'
import { VIDEO_NAME } from '../media-fences.ts'
import { applyColors, applyTableWidths } from './block-state.ts'
import { readCode } from './code-reader.ts'
import { DocumentLexer, readDisplayMath, showBlanks } from './document-lexer.ts'
import { readHtml } from './html-reader.ts'
import { InlineBuilder } from './inline-builder.ts'
import { linkedLineCount, plainText, readInline } from './inline-reader.ts'
import type { ReaderContext } from './reader-context.ts'
import { type CellText, tableBlock } from './table-blocks.ts'
import { joinInline, leadingText, quoteBlock, textBlocks } from './text-blocks.ts'

export type MarkdownStage = 'markdown-parse' | 'html-to-blocks' | 'block-normalization'

export interface MarkdownReaderOptions {
  /** Off for pasted text: there a leading "---" is a divider. */
  stripFrontmatter?: boolean
  onTiming?: (stage: MarkdownStage, milliseconds: number) => void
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
  let start = performance.now()
  const report = (stage: MarkdownStage) => {
    const end = performance.now()
    onTiming?.(stage, end - start)
    start = end
  }

  const { body, colors, tableWidths } = splitTrailers(
    stripFrontmatter ? splitDocumentHead(markdown).body : markdown,
  )
  const context: ReaderContext = {
    lexer: new DocumentLexer(),
    make: createBlockMaker(editor),
    source: editor,
  }
  const tokens = context.lexer.blocks(body.replace(/^\ufeff/, ''))
  const definitions = watchDefinitions(context.lexer)
  report('markdown-parse')

  const read = definitions.dropUsed(readTopLevel(tokens, { ...context, define: definitions.define }))
  report('html-to-blocks')

  const blocks = withUniqueIds(normalizeCallouts(read, context.make))
  if (tableWidths) applyTableWidths(blocks, tableWidths)
  if (colors) applyColors(blocks, colors)
  const aligned = forceListItemsLeftAligned(blocks)
  report('block-normalization')
  return aligned
}

/**
 * A "[label]: address" line goes with the links that use it. One that no link uses stays as text, or its address would
 * be gone after the next save.
 */
function watchDefinitions({ links }: DocumentLexer) {
  const used = new Set<string>()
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
  return { define: (block: BlockRecord, label: string) => labels.set(block, label), dropUsed }
}

interface DocumentContext extends ReaderContext {
  define: (block: BlockRecord, label: string) => void
}

function readTopLevel(tokens: Token[], context: DocumentContext): BlockRecord[] {
  const blocks: BlockRecord[] = []
  const addEmptyParagraphs = (count: number) => {
    for (let i = 0; i < count; i++) blocks.push(context.make('paragraph', {}, []))
  }
  for (const [index, token] of tokens.entries()) {
    if (token.type === 'space') {
      const before = tokens[index - 1]
      const lineEnds = countLineEnds(token.raw) + (before ? countLineEnds(trailingBlanks(before.raw)) : 0)
      // The first line end closes the line before, the second makes the blank line that separates blocks.
      addEmptyParagraphs(before ? lineEnds - 2 : lineEnds)
    } else if (token.type === 'paragraph') {
      blocks.push(...readParagraphLines(token.raw.replace(/\n+$/, '').split('\n'), context))
    } else if (token.type === 'heading') {
      const heading = token as Tokens.Heading
      const lines = heading.text.split('\n')
      // An underline makes a heading of the line above it, not of the paragraph's earlier lines.
      if (lines.length > 1) blocks.push(...readParagraphLines(lines.slice(0, -1), context))
      blocks.push(readHeading(heading.depth, lines.at(-1)!, context))
    } else if (token.type === 'list') {
      blocks.push(...readList(token as Tokens.List, context))
    } else if (token.type === 'blockquote') {
      blocks.push(
        readAlert(token as Tokens.Blockquote, context) ?? readQuote(token as Tokens.Blockquote, context),
      )
    } else {
      blocks.push(...readBlock(token, context))
    }
  }
  return blocks
}

/** Blocks inside list items and quotes. Their lines wrap as other programs wrap them. */
function readNested(tokens: Token[], context: DocumentContext): BlockRecord[] {
  return tokens.flatMap(token => readBlock(token, context))
}

function readBlock(token: Token, context: DocumentContext): BlockRecord[] {
  const { lexer, make } = context
  switch (token.type) {
    case 'paragraph':
    case 'text':
      return textBlocks(readInline(lexer.inline((token as Tokens.Paragraph).text)), make)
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
      const [, label, address] = /^\s*(\[(?:\\.|[^\]\\])*\]:)\s*([\s\S]*)$/.exec(showBlanks(raw)) ?? [
        raw,
        '',
        raw,
      ]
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

const SPACE_ENTITIES = /^\s*(?:(?:&nbsp;|&ensp;|&emsp;|&thinsp;|&#32;|&#x20;)\s*)+$/i
const EMPTY_PARAGRAPH = /^\s*<br data-corvana-empty-paragraph>\s*$/
const FOOTNOTE = /^ {0,3}(\[\^[^\]\s]+\]):[ \t]*(.*)$/
const DEFINITION = /^ {0,3}:[ \t]+(\S.*)$/
const HARD_BREAK = /(?: {2}|(?:^|[^\\])(?:\\\\)*\\)$/

/** Every line of a paragraph is a block of its own, unless a line break or an address holds it to the next. */
function readParagraphLines(lines: string[], context: DocumentContext): BlockRecord[] {
  const { lexer, make } = context
  const blocks: BlockRecord[] = []
  for (let index = 0; index < lines.length; ) {
    const line = lines[index]!
    const definition = DEFINITION.exec(lines[index + 1] ?? '')
    const footnote = FOOTNOTE.exec(line)
    const math = line.trimStart().startsWith('$$') && readDisplayMath(lines.slice(index).join('\n'))
    if (SPACE_ENTITIES.test(line)) {
      index++
    } else if (EMPTY_PARAGRAPH.test(line)) {
      blocks.push(make('paragraph', {}, []))
      index++
    } else if (math) {
      blocks.push(make('codeBlock', { language: 'latex', displayMath: true }, toInlineItems(math.formula)))
      index += math.raw.replace(/\n$/, '').split('\n').length
    } else if (footnote) {
      const builder = new InlineBuilder()
      builder.add([
        { type: 'text', text: showBlanks(footnote[1]!.replace('^', '')), styles: { superscript: true } },
      ])
      builder.text(' ')
      blocks.push(...textBlocks([...builder.pieces, ...readInline(lexer.inline(footnote[2]!))], make))
      index++
    } else if (definition) {
      blocks.push(...readDefinition(line, definition[1]!, context))
      index += 2
    } else {
      let count = 1
      for (let joined = 1; joined > 0 && index + count < lines.length; count += joined) {
        const last = index + count - 1
        joined = HARD_BREAK.test(lines[last]!) ? 1 : linkedLineCount(lines.slice(last), lexer) - 1
      }
      blocks.push(...readLine(lines.slice(index, index + count), context))
      index += count
    }
  }
  return blocks
}

const ASSET_LINE = /^(!?)\[((?:\\.|[^\]\\])*)\]\((asset:[^\s)]+)\)\s*$/

function readLine(lines: string[], { lexer, make }: DocumentContext): BlockRecord[] {
  const text = lines.join('\n')
  const [, isImage, label, url] = ASSET_LINE.exec(text) ?? []
  if (url) {
    const name = plainText(lexer.inline(label!))
    if (VIDEO_NAME.test(name)) return [make('video', { name, url })]
    if (!isImage) return [make('file', { name, url })]
  }
  const indent = /^ {0,3}/.exec(text)![0].length
  const pieces = readInline(lexer.inline(text.slice(indent).trimEnd()))
  if (indent === 0) return textBlocks(pieces, make)
  const builder = new InlineBuilder()
  builder.text('\u00a0'.repeat(indent))
  const isText = pieces.every(piece => piece.type !== 'media')
  return textBlocks(
    isText ? joinInline([builder.pieces as InlineItem[], pieces as InlineItem[]], '') : pieces,
    make,
  )
}

function readDefinition(term: string, definition: string, { lexer, make }: DocumentContext): BlockRecord[] {
  const builder = new InlineBuilder()
  builder.open({ style: 'bold' })
  builder.add(readInline(lexer.inline(term.trim()), true) as InlineItem[])
  builder.close(1)
  builder.lineBreak()
  builder.add(readInline(lexer.inline(definition.trim()), true) as InlineItem[])
  return textBlocks(builder.pieces, make)
}

const EMPTY_TASK = /^\[([ xX])\]$/

function readList(list: Tokens.List, context: DocumentContext): BlockRecord[] {
  const blocks: BlockRecord[] = []
  let isFirst = true
  for (const [index, item] of list.items.entries()) {
    const { content, children } = readItemText(item, context)
    const emptyTask = list.ordered
      ? null
      : EMPTY_TASK.exec((item.tokens[0] as Tokens.Text | undefined)?.text ?? '')
    if (emptyTask) {
      blocks.push(context.make('checkListItem', { checked: emptyTask[1] !== ' ' }, [], children))
    } else if (item.task) {
      blocks.push(context.make('checkListItem', { checked: item.checked === true }, content, children))
    } else if (list.ordered) {
      const number = Number.parseInt(item.raw, 10)
      const start = isFirst && number !== 1 ? number : undefined
      blocks.push(context.make('numberedListItem', { start }, content, children))
    } else {
      blocks.push(context.make('bulletListItem', {}, content, children))
    }
    // Items with two blank lines between them are still one list to the lexer, but they had empty paragraphs there.
    const emptyCount = index < list.items.length - 1 ? countLineEnds(trailingBlanks(item.raw)) - 2 : 0
    for (let i = 0; i < emptyCount; i++) blocks.push(context.make('paragraph', {}, []))
    isFirst = emptyCount > 0
  }
  return blocks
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
  return context.make('callout', { emoji: marker.emoji || DEFAULT_CALLOUT_EMOJI }, undefined, children)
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
  return /\s*$/.exec(text)![0]
}

function countLineEnds(text: string): number {
  return text.split('\n').length - 1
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
