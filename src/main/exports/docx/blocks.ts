/*
 * Turns the editor's blocks into the paragraphs and tables of a Word file. convertBlocks walks the
 * tree, picks a converter by block type and puts the nested blocks after their parent; a callout
 * instead calls it again to fill its own box. Numbering, depth and the sign of a callout travel
 * down as arguments, so nothing is shared between calls. Blocks are read as unknown values, and a
 * member of the wrong type counts as empty.
 */
import { BorderStyle, ExternalHyperlink, HeadingLevel, LineRuleType, Paragraph, Table, TextRun } from 'docx'
import type { BlockType } from '../../../shared/document/index.ts'
import { isRecord, membersOf } from '../../../shared/unknown-values.ts'
import { CODE_FONT, colorOf, fill, fontOf, HEADING_SIZES, LINK_COLOR, TEXT_SIZE } from './looks.ts'
import { type LoadedImages, pictureRun } from './pictures.ts'
import { inlineRuns, isWebLink, itemText, listOf, type Members, textOf, textRuns } from './runs.ts'
import { alignmentOf, boxOf, documentTable, embeddedTable } from './tables.ts'
import { paragraphOf, runLook, textRun } from './written-text.ts'

export interface DocxSource {
  /** How deep the box lies that is being filled: what is in it begins at its edge. */
  boxDepth?: number
  images: LoadedImages
}

type Element = Paragraph | Table

/** What is nested deeper is left out. */
const MAX_DEPTH = 32
const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
]

/** Blocks one below the other, what is nested in a block right after it. */
export function convertBlocks(blocks: unknown, source: DocxSource, depth = 0, prefix = ''): Element[] {
  // Callouts pass their depth on as well, so boxes within boxes end here too.
  if (depth > MAX_DEPTH) return []
  let number = 0
  let mark = prefix
  return listOf(blocks)
    .filter(isRecord)
    .flatMap((block, index) => {
      const props = membersOf(block.props)
      // A list goes on from the number before unless a block names its own start, and any other
      // block sets the count back to 0. With start 5 the items read 5, 6; after a paragraph the
      // next is 1. Nested lists count in a call of their own, so the outer count survives them.
      const start = typeof props.start === 'number' && props.start > 0 ? props.start : number + 1
      number = block.type === 'numberedListItem' ? start : 0
      const place = { depth, isFirst: depth === 0 && index === 0, number, prefix: mark }
      // The prefix goes to the first block alone; otherwise a callout's sign would stand before
      // each of its paragraphs.
      mark = ''
      const type = textOf(block.type)
      // A plain lookup would also find inherited names such as "toString". Types without a
      // converter are written as a name or text.
      const convert = Object.hasOwn(CONVERTERS, type) ? CONVERTERS[type as BlockType] : fileName
      const element = convert(block, props, source, place)
      // A callout's box has its blocks in it.
      const nested = type === 'callout' ? [] : convertBlocks(block.children, source, depth + 1)
      // A converter may give nothing, yet what is nested in the block is still written.
      return [...(element instanceof Table ? [element, gap()] : element ? [element] : []), ...nested]
    })
}

/** Tables right below one another would become one, and text would stick to them. */
const gap = () => new Paragraph({ spacing: { after: 0, line: 160, lineRule: LineRuleType.EXACT } })

interface Place {
  depth: number
  isFirst: boolean
  number: number
  /** What stands before the text of the first block. */
  prefix: string
}

type Convert = (block: Members, props: Members, source: DocxSource, place: Place) => Element | undefined

const fileName: Convert = ({ content }, props) => new Paragraph(nameOf(props) || textOf(content))

/** What each block becomes in a Word file, but for what is nested in it. */
const CONVERTERS: Readonly<Record<BlockType, Convert>> = {
  audio: fileName,
  bulletListItem: textParagraph,
  callout: (block, _, source, { depth }) => calloutBox(block, source, depth),
  checkListItem: textParagraph,
  codeBlock,
  divider: () =>
    new Paragraph({
      border: { bottom: { color: 'D9D9D9', size: 6, space: 1, style: BorderStyle.SINGLE } },
      spacing: { after: 120, before: 120 },
    }),
  file: fileName,
  heading: textParagraph,
  image: picture,
  linkPreview: (_, props) => linkPreview(props),
  multiTable: embeddedTable,
  numberedListItem: textParagraph,
  paragraph: textParagraph,
  pdf: fileName,
  quote: textParagraph,
  table: documentTable,
  toggleListItem: textParagraph,
  video: fileName,
}

function codeBlock({ content }: Members): Table {
  // The pieces are joined without anything between them: line ends in the code itself become
  // breaks, so the whole block stays one paragraph in one box.
  const code =
    typeof content === 'string'
      ? content
      : listOf(content)
          .map(item => itemText(membersOf(item)))
          .join('')
  const children = textRuns(code, runLook({ font: fontOf(CODE_FONT), size: 20 }))
  return boxOf(
    [new Paragraph({ children, spacing: { after: 0, line: 300, lineRule: LineRuleType.AUTO } })],
    'F5F5F5',
  )
}

const nameOf = ({ caption, name }: Members) => textOf(name) || textOf(caption)

function markerOf(type: unknown, props: Members, number: number): string {
  if (type === 'bulletListItem') return '•  '
  if (type === 'numberedListItem') return `${number}.  `
  if (type === 'checkListItem') return props.checked ? '☑  ' : '☐  '
  return type === 'toggleListItem' ? '▸  ' : ''
}

function textParagraph(
  { content, type }: Members,
  props: Members,
  { boxDepth = 0, images }: DocxSource,
  { depth, isFirst, number, prefix }: Place,
): Paragraph {
  const isHeading = type === 'heading'
  const isQuote = type === 'quote'
  const marker = markerOf(type, props, number)
  // The level is held between 1 and 6, as it picks from two lists of six: 9 becomes 6, and 0
  // becomes 1.
  const level = isHeading && typeof props.level === 'number' ? Math.min(6, Math.max(1, props.level)) : 1
  const look = {
    bold: isHeading,
    color: colorOf(props.textColor, 'text') ?? (isQuote ? '666666' : undefined),
    isHeading,
    size: isHeading ? HEADING_SIZES[level - 1]! : TEXT_SIZE,
  }
  // A marker or a quote takes one step of 360, which is 18 points, and so does each depth below
  // the edge of the box. A bullet at depth 2 outside a box gets 360 + 720 = 1080; a plain
  // paragraph directly in a callout gets 0.
  const indent = (marker || isQuote ? 360 : 0) + (depth - boxDepth) * 360
  // The first block of the document, if a heading, swaps its distances: little room above, more
  // below. Lines are counted in 240ths here, so 300 is 1.25 lines and 360 is 1.5.
  const spacing = isHeading
    ? { after: isFirst ? 420 : 180, before: isFirst ? 180 : 420, line: 300 }
    : { after: marker ? 140 : 200, before: isQuote ? 160 : 0, line: 360 }
  const runs = inlineRuns(content, look, images)
  return paragraphOf(prefix + marker ? [textRun(prefix + marker), ...runs] : runs, {
    ...fill(colorOf(props.backgroundColor, 'background')),
    alignment: alignmentOf(props.textAlignment),
    ...(isQuote && { border: { left: { color: 'BDBDBD', size: 18, space: 8, style: BorderStyle.SINGLE } } }),
    ...(isHeading && { heading: HEADINGS[level - 1]!, keepNext: true }),
    ...(indent > 0 && { indent: { left: indent } }),
    // Some programs take it for the height of the line otherwise, and cut off pictures.
    spacing: { ...spacing, lineRule: LineRuleType.AUTO },
  })
}

/** One box around the sign and the text. */
function calloutBox(block: Members, source: DocxSource, depth: number): Table {
  const emoji = textOf(membersOf(block.props).emoji)
  // The blocks inside lie one deeper than the callout. Setting boxDepth to that same depth makes
  // their indent start from 0 again.
  const inside = { ...source, boxDepth: depth + 1 }
  const children = convertBlocks(block.children, inside, depth + 1, emoji && `${emoji}  `)
  // Its last paragraph has room below it already.
  return boxOf(children.length > 0 ? children : [new Paragraph(emoji)], 'F5F5F5', 160, 0)
}

function picture({ id }: Members, props: Members, { images }: DocxSource): Paragraph {
  // Block pictures are found by the id of their block. Without one, the name or caption takes the
  // picture's place.
  const image = images.get(textOf(id))
  const name = textOf(props.name)
  if (!image) return new Paragraph(nameOf(props) || '[Image]')
  return new Paragraph({
    alignment: alignmentOf(props.textAlignment),
    children: [pictureRun(image, name)],
    spacing: { after: 100 },
  })
}

function linkPreview({ display, title, url }: Members): Element {
  const link = textOf(url)
  const label = textOf(title) || link
  const font = fontOf('Arial')
  // Other kinds of address stay plain text, so that the file links to web pages only.
  const run = isWebLink(link)
    ? new ExternalHyperlink({
        children: [new TextRun({ color: LINK_COLOR, font, text: label, underline: {} })],
        link,
      })
    : new TextRun({ font, text: label })
  // Only a card gets a box, with the address in small type below the title; other displays are a
  // single line.
  if (display !== 'card') return new Paragraph({ children: [run], spacing: { after: 100 } })
  const address = new TextRun({ color: '757575', font, size: 18, text: link })
  const lines = [
    new Paragraph({ children: [run], spacing: { after: 40 } }),
    new Paragraph({ children: [address], spacing: { after: 0 } }),
  ]
  return boxOf(lines, 'F7F7F7', 150)
}
