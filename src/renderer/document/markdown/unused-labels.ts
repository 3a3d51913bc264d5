import type { ReadPiece } from './markdown-reader.ts'

const LABEL = /^\s*(\[(?:\\.|[^\]\\])+\]):/
/** Of a link that has its address with it. */
const LABEL_END = /\](?=\((?:<[^<>]*>|[^\s()<>]*)(?: "[^"]*")?\))/g

interface ShownPiece extends ReadPiece {
  shown: readonly unknown[]
}

/** The addresses that no link names any more. Without one they would show as text. */
export function unusedLabels(pieces: readonly ReadPiece[], old: readonly ReadPiece[]): ReadPiece[] {
  const labels = pieces.filter(isLabel)
  if (labels.length === 0) return []
  const texts = new Set(pieces.map(({ text }) => text))
  const gone = withLabelsAlike(old.filter(({ text }) => !texts.has(text)))
  if (!gone.includes('[')) return []
  const named = withLabelsAlike(pieces.filter(piece => !isLabel(piece))).replace(LABEL_END, '')
  return labels.filter(piece => {
    const label = LABEL.exec(withLabelsAlike([piece]))![1]!
    return gone.includes(label) && !named.includes(label)
  })
}

/** The piece below it stands in its place, with the empty paragraphs above either. */
export function withoutPiece<Piece extends ShownPiece>(pieces: readonly Piece[], place: number): Piece[] {
  const [gone, piece] = [pieces[place]!, pieces[place + 1]!]
  const count = gone.emptyParagraphs.length
  const emptyParagraphs = [...gone.emptyParagraphs, ...piece.emptyParagraphs]
  const lineEnds = '\n'.repeat(emptyParagraphs.length + (place === 0 ? 0 : 2))
  const widest = gone.gap.length > piece.gap.length && piece.text ? gone.gap : piece.gap
  const below = {
    ...piece,
    emptyParagraphs,
    gap: place === 0 || count > 0 ? lineEnds : widest,
    shown: [...gone.shown.slice(0, count), ...piece.shown],
  }
  return [...pieces.slice(0, place), below, ...pieces.slice(place + 2)]
}

/** Links may write a label in other letters, and wrap it, also in a quote. */
function withLabelsAlike(pieces: readonly ReadPiece[]): string {
  const text = pieces.map(piece => piece.text).join('\n')
  return text.toLowerCase().replace(/[\s>]+/g, ' ')
}

/** An address that links use by its label. It shows nowhere itself. */
export function isLabel({ blocks, text }: ReadPiece): boolean {
  return blocks.length === 0 && LABEL.test(text)
}
