import type { BlockRecord } from '../blocks/block-record.ts'
import type { ReadPiece } from './markdown-reader.ts'

const LABEL = /^\s*(\[(?:\\.|[^\]\\])+\]):/

/** The address of a label goes with the last link that names it: without one it would show as text. */
export function withoutUnusedLabels<Piece extends ReadPiece>(
  pieces: Piece[],
  old: readonly ReadPiece[],
): Piece[] {
  if (!pieces.some(isLabel)) return pieces
  const texts = new Set(pieces.map(({ text }) => text))
  const gone = withLabelsAlike(old.filter(({ text }) => !texts.has(text)))
  if (!gone.includes('[')) return pieces
  const named = withLabelsAlike(pieces.filter(piece => !isLabel(piece)))
  const kept: Piece[] = []
  let emptyParagraphs: BlockRecord[] = []
  for (const piece of pieces) {
    emptyParagraphs = [...emptyParagraphs, ...piece.emptyParagraphs]
    const label = isLabel(piece) ? LABEL.exec(withLabelsAlike([piece]))![1]! : ''
    if (label && gone.includes(label) && !named.includes(label)) continue
    kept.push({ ...piece, emptyParagraphs })
    emptyParagraphs = []
  }
  return kept
}

/** Links may write a label in other letters, and wrap it, also in a quote. */
function withLabelsAlike(pieces: readonly ReadPiece[]): string {
  const text = pieces.map(piece => piece.text).join('\n')
  return text.toLowerCase().replace(/[\s>]+/g, ' ')
}

/** An address that links use by its label. It shows nowhere itself. */
function isLabel({ blocks, text }: ReadPiece): boolean {
  return blocks.length === 0 && LABEL.test(text)
}
