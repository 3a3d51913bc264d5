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
  const isUnused = (piece: Piece) => {
    const label = isLabel(piece) ? LABEL.exec(withLabelsAlike([piece]))![1]! : ''
    return label !== '' && gone.includes(label) && !named.includes(label)
  }
  const kept: Piece[] = []
  let gap = ''
  for (const piece of pieces) {
    if (isUnused(piece)) {
      gap = widest(gap, piece.gap)
    } else {
      kept.push({ ...piece, gap: piece.text ? widest(gap, piece.gap) : piece.gap })
      gap = ''
    }
  }
  if (kept[0] && isUnused(pieces[0]!)) kept[0] = { ...kept[0], gap: '' }
  return kept
}

const widest = (one: string, other: string) => (one.length > other.length ? one : other)

/** Links may write a label in other letters, and wrap it, also in a quote. */
function withLabelsAlike(pieces: readonly ReadPiece[]): string {
  const text = pieces.map(piece => piece.text).join('\n')
  return text.toLowerCase().replace(/[\s>]+/g, ' ')
}

/** An address that links use by its label. It shows nowhere itself. */
export function isLabel({ blocks, text }: ReadPiece): boolean {
  return blocks.length === 0 && LABEL.test(text)
}
