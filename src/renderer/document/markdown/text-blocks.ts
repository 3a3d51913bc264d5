import type { BlockMaker, BlockRecord, InlineItem } from '../blocks/block-record.ts'
import { InlineBuilder, type InlinePiece, type MediaPiece, pictureInLine } from './inline-builder.ts'

/** Text with media in it, as the row of texts and media that blocks can hold. */
function splitAtMedia(all: readonly InlinePiece[]): (InlineItem[] | MediaPiece)[] {
  // A picture with a line to itself is a block, which has no place for a link.
  const [only, ...others] = all.some(piece => piece.type === 'media') ? trimInline(all) : []
  if (only?.type === 'media' && others.length === 0 && only.href === undefined) return [only]
  const pieces = all.map(piece =>
    piece.type === 'media' && piece.blockType === 'image' && piece.props.url ? pictureInLine(piece) : piece,
  )
  if (!pieces.some(piece => piece.type === 'media')) return pieces.length > 0 ? [pieces as InlineItem[]] : []
  const parts: (InlineItem[] | MediaPiece)[] = []
  let text: InlineItem[] = []
  const endText = () => {
    const trimmed = trimInline(text)
    if (trimmed.length > 0) parts.push(trimmed)
    text = []
  }
  for (const piece of pieces) {
    if (piece.type === 'media') {
      endText()
      parts.push(piece)
    } else {
      text.push(piece)
    }
  }
  endText()
  return parts
}

/** Removes blanks and line breaks at both ends. */
export function trimInline<Piece extends InlinePiece>(items: readonly Piece[]): Piece[] {
  const trimmed = items.slice()
  while (trimmed[0]?.type === 'text') {
    const text = trimmed[0].text.replace(/^[ \t\n]+/, '')
    if (text) {
      if (text !== trimmed[0].text) trimmed[0] = { ...trimmed[0], text }
      break
    }
    trimmed.shift()
  }
  return withoutLastBlanks(trimmed)
}

function withoutLastBlanks<Piece extends InlinePiece>(items: readonly Piece[]): Piece[] {
  for (let end = items.length; end > 0; end--) {
    const last = withoutBlanksBehind(items[end - 1]!)
    if (last) return [...items.slice(0, end - 1), last]
  }
  return []
}

/** Behind the words of a link they would be an empty line that leads somewhere. */
function withoutBlanksBehind<Piece extends InlinePiece>(item: Piece): Piece | undefined {
  if (item.type === 'text') {
    const text = item.text.replace(/(?<![ \t\n])[ \t\n]+$/, '')
    return text ? { ...item, text } : undefined
  }
  if (item.type !== 'link') return item
  const content = withoutLastBlanks(item.content)
  return content.length > 0 ? { ...item, content } : undefined
}

/** Paragraphs, with the media between them. */
export function textBlocks(
  pieces: readonly InlinePiece[],
  make: BlockMaker,
  props: Record<string, unknown> = {},
): BlockRecord[] {
  return splitAtMedia(pieces).map(part =>
    Array.isArray(part) ? make('paragraph', props, part) : mediaBlock(part, make, props),
  )
}

function mediaBlock(piece: MediaPiece, make: BlockMaker, props: Record<string, unknown> = {}): BlockRecord {
  const { textAlignment } = props
  const canAlign = piece.blockType !== 'audio'
  const { height: _, ...own } = piece.props
  return make(piece.blockType, { ...(canAlign && { textAlignment }), ...own })
}

/** The text that a list item begins with, and the blocks below it. */
export function leadingText(blocks: BlockRecord[]): { content: InlineItem[]; children: BlockRecord[] } {
  const [first, ...rest] = blocks
  return first?.type === 'paragraph'
    ? { content: first.content as InlineItem[], children: rest }
    : { content: [], children: blocks }
}

/** A quote holds its paragraphs as one text with blank lines in it; what follows them is nested below. */
export function quoteBlock(blocks: BlockRecord[], make: BlockMaker): BlockRecord {
  let count = blocks.findIndex(
    block => block.type !== 'paragraph' || (block.content as InlineItem[]).length === 0,
  )
  if (count === -1) count = blocks.length
  const paragraphs = blocks.slice(0, count).map(block => block.content as InlineItem[])
  return make('quote', {}, joinInline(paragraphs, '\n\n'), blocks.slice(count))
}

/** Puts texts together with line breaks between them, in the form that the editor gives back. */
export function joinInline(texts: readonly InlineItem[][], separator: string): InlineItem[] {
  const builder = new InlineBuilder()
  for (const [index, text] of texts.entries()) {
    if (index > 0) builder.add([{ type: 'text', text: separator, styles: {} }])
    builder.add(text)
  }
  return builder.pieces as InlineItem[]
}
