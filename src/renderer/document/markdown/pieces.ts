import type { BlockMaker, BlockRecord } from '../blocks/block-record.ts'
import { showBlanks } from './document-lexer.ts'

/** A part of a text, and what it was read as. */
export interface ReadPiece {
  /** The line ends above it, with blank lines. */
  gap: string
  /** What the blank lines were read as. */
  emptyParagraphs: BlockRecord[]
  text: string
  /** None for what shows nowhere, such as a comment. */
  blocks: BlockRecord[]
}

/** A block as the editor holds it. The editor gives the same object until the block changes. */
export interface ShownBlock {
  children?: readonly ShownBlock[]
  id: string
  type?: string
}

export interface Piece extends ReadPiece {
  /** The editor's blocks for it, first the empty paragraphs, as they were when they said what it says. */
  shown: readonly ShownBlock[]
}

export const textOf = (pieces: readonly ReadPiece[]): string =>
  pieces.map(({ gap, text }) => gap + text).join('')

export function isEmptyParagraph({ content, type }: BlockRecord): boolean {
  return type === 'paragraph' && Array.isArray(content) && content.length === 0
}

export const isShown = ({ blocks }: ReadPiece) => blocks.length > 0

export const isAlert = ({ text }: ReadPiece) => /^ {0,3}>[ \t]*\[!\w+\]/.test(text)

/** Sets the blank lines between the parts of a text apart from them: there, they can be empty paragraphs. */
export class PieceCollector {
  readonly #pieces: ReadPiece[] = []
  #gap = ''
  #hasBlocks = false

  constructor(private readonly make: BlockMaker) {}

  add(raw: string, blocks: BlockRecord[]): void {
    const seen = raw.trimEnd()
    if (!seen && blocks.length === 0) {
      this.#gap += raw
      return
    }
    const lineEnd = raw.indexOf('\n', seen.length)
    const end = lineEnd === -1 ? raw.length : lineEnd
    this.#push(raw.slice(0, end), blocks)
    this.#gap = raw.slice(end)
    this.#hasBlocks ||= blocks.length > 0
  }

  end(): ReadPiece[] {
    this.#push('', [])
    return this.#pieces
  }

  #push(text: string, blocks: BlockRecord[]): void {
    const lineEnds = countLineEnds(this.#gap)
    // The first line end closes the line before, the second makes the blank line that separates blocks.
    const emptyCount = this.#pieces.length === 0 ? lineEnds : this.#hasBlocks ? lineEnds - 2 : 0
    this.#pieces.push({
      blocks,
      emptyParagraphs: emptyParagraphs(emptyCount, this.make),
      gap: showBlanks(this.#gap),
      text: showBlanks(text),
    })
  }
}

export function emptyParagraphs(count: number, make: BlockMaker): BlockRecord[] {
  return Array.from({ length: Math.max(0, count) }, () => make('paragraph', {}, []))
}

export function countLineEnds(text: string): number {
  return text.split('\n').length - 1
}
