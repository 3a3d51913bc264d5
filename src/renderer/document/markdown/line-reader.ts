/*
 * Splits the raw text of a paragraph into pieces, and hands each with its blocks to `pieces.add`.
 * At each line, blanks, empty paragraphs, formulas, footnotes and definitions are tried in this
 * order, and what is left goes to `readLine` as ordinary text. Each branch moves `index` past the
 * lines that it used, since the raw text of the piece is cut by it.
 */
import { type BlockRecord, type InlineItem, toInlineItems } from '../blocks/block-record.ts'
import { VIDEO_NAME } from '../blocks/media-fences.ts'
import { displayMathReader, showBlanks } from './document-lexer.ts'
import { InlineBuilder } from './inline-builder.ts'
import { linkedLineCount, MAX_LINKED_LINES, plainText, readInline } from './inline-reader.ts'
import type { ReaderContext } from './reader-context.ts'
import { joinInline, textBlocks } from './text-blocks.ts'

const SPACE_ENTITIES = /^\s*(?:(?:&nbsp;|&ensp;|&emsp;|&thinsp;|&#32;|&#x20;)\s*)+$/i
const EMPTY_PARAGRAPH = /^\s*<br data-corvana-empty-paragraph>\s*$/
const FOOTNOTE = /^ {0,3}(\[\^[^\]\s]+\]):[ \t]*(?![ \t])(.*)$/
const DEFINITION = /^ {0,3}:[ \t]+(\S.*)$/
/**
 * Two blanks at the end, or an odd number of backslashes: "a\" goes on in the next line, while
 * "a\\" ends in an escaped backslash and doesn't.
 */
const HARD_BREAK = /(?: {2}|(?:^|[^\\])(?:\\\\)*\\)$/

/** Every line of a paragraph is a block of its own, unless a line break or an address holds it to the next. */
export function* readParagraphLines(
  raw: string,
  context: ReaderContext,
  pieces: { add: (raw: string, blocks: BlockRecord[]) => void },
): Generator<void, void> {
  const { lexer, make } = context
  const lines = raw.replace(/(?<!\n)\n+$/, '').split('\n')
  const displayMathAt = displayMathReader(lines)
  for (let index = 0; index < lines.length; ) {
    const start = index
    const blocks: BlockRecord[] = []
    const line = lines[index]!
    // The colon stands in the line below the term, so both lines are used up together.
    const definition = DEFINITION.exec(lines[index + 1] ?? '')
    const footnote = FOOTNOTE.exec(line)
    const math = displayMathAt(index)
    if (SPACE_ENTITIES.test(line) || !line.trim()) {
      index++
    } else if (EMPTY_PARAGRAPH.test(line)) {
      blocks.push(make('paragraph', {}, []))
      index++
    } else if (math) {
      blocks.push(make('codeBlock', { language: 'latex', displayMath: true }, toInlineItems(math.formula)))
      index += math.raw.replace(/\n$/, '').split('\n').length
    } else if (footnote) {
      const builder = new InlineBuilder()
      // "[^1]: Text" becomes a raised "[1]", a blank and the text.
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
      // The last line taken decides whether more follow, so breaks chain: with "a\", "b\" and "c",
      // `count` goes from 1 to 3, and one call reads them all. It ends once `joined` is 0.
      for (let joined = 1; joined > 0 && index + count < lines.length; count += joined) {
        const last = index + count - 1
        const isOneRow =
          HARD_BREAK.test(lines[last]!) || (isBadges(lines[last]!) && isBadges(lines[last + 1]!))
        joined = isOneRow ? 1 : linkedLineCount(lines.slice(last, last + MAX_LINKED_LINES), lexer) - 1
      }
      blocks.push(...readLine(lines.slice(index, index + count), context))
      index += count
    }
    // The last piece takes all line ends cut off above, so the pieces joined give `raw` again:
    // "a\nb\n\n" is split into "a\n" and "b\n\n".
    const end = index < lines.length ? '\n' : raw.slice(lines.join('\n').length)
    pieces.add(lines.slice(start, index).join('\n') + end, blocks)
    // The next piece is read only when the caller asks for it, so all are added only once the
    // generator has run to its end.
    yield
  }
}

/** Small pictures with links stand side by side on a page, whatever lines they are written in. */
const isBadges = (line: string) =>
  /^[ \t]*\[!\[/.test(line) &&
  /^(?:\s*\[!\[[^\]]*\](?:\([^)]*\)|\[[^\]]*\])\](?:\([^)]*\)|\[[^\]]*\]))+\s*$/.test(line)

const ASSET_LINE = /^(!?)\[((?:\\.|[^\]\\])*)\]\((asset:[^\s)]+)\)\s*$/

function readLine(lines: string[], { lexer, make }: ReaderContext): BlockRecord[] {
  const text = lines.join('\n')
  const [, isImage, label, url] = ASSET_LINE.exec(text) ?? []
  if (url) {
    const name = plainText(lexer.inline(label!))
    // The label decides on a video, with or without "!". Other pictures go on to the inline
    // reader.
    if (VIDEO_NAME.test(name)) return [make('video', { name, url })]
    if (!isImage) return [make('file', { name, url })]
  }
  const indent = /^ {0,3}/.exec(text)![0].length
  const pieces = readInline(lexer.inline(text.slice(indent).trimEnd()))
  if (indent === 0) return textBlocks(pieces, make)
  const builder = new InlineBuilder()
  builder.text(' '.repeat(indent))
  // Blanks in front are kept as text, but dropped where the line has media.
  const isText = pieces.every(piece => piece.type !== 'media')
  return textBlocks(
    isText ? joinInline([builder.pieces as InlineItem[], pieces as InlineItem[]], '') : pieces,
    make,
  )
}

function readDefinition(term: string, definition: string, { lexer, make }: ReaderContext): BlockRecord[] {
  const builder = new InlineBuilder()
  builder.open({ style: 'bold' })
  builder.add(readInline(lexer.inline(term.trim()), true) as InlineItem[])
  builder.close(1)
  builder.lineBreak()
  builder.add(readInline(lexer.inline(definition.trim()), true) as InlineItem[])
  return textBlocks(builder.pieces, make)
}
