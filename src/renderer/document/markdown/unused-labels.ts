import type { ReadPiece } from './markdown-reader.ts'

const LABEL = /^\s*(\[(?:\\.|[^\]\\])+\]):/
/** Of a link that has its address with it. */
const LABEL_END = /\](?=\((?:<[^<>]*>|[^\s()<>]*)(?: "[^"]*")?\))/g

interface ShownPiece extends ReadPiece {
  shown: readonly unknown[]
}

/** The address of a label goes with the last link that names it: without one it would show as text. */
export function withoutUnusedLabels<Piece extends ShownPiece>(
  pieces: Piece[],
  old: readonly ReadPiece[],
): Piece[] {
  if (!pieces.some(isLabel)) return pieces
  const texts = new Set(pieces.map(({ text }) => text))
  const gone = withLabelsAlike(old.filter(({ text }) => !texts.has(text)))
  if (!gone.includes('[')) return pieces
  const named = withLabelsAlike(pieces.filter(piece => !isLabel(piece))).replace(LABEL_END, '')
  const isUnused = (piece: Piece) => {
    const label = isLabel(piece) ? LABEL.exec(withLabelsAlike([piece]))![1]! : ''
    return label !== '' && gone.includes(label) && !named.includes(label)
  }
  const kept: Piece[] = []
  let unused: Piece | undefined
  for (const piece of pieces) {
    const own: Piece = unused ? below(unused, piece, kept.length === 0) : piece
    unused = isUnused(piece) ? own : undefined
    if (!unused) kept.push(own)
  }
  return kept
}

/** The second in place of both, with the empty paragraphs above either. */
function below<Piece extends ShownPiece>(gone: Piece, piece: Piece, isFirst: boolean): Piece {
  const count = gone.emptyParagraphs.length
  const emptyParagraphs = [...gone.emptyParagraphs, ...piece.emptyParagraphs]
  const lineEnds = '\n'.repeat(emptyParagraphs.length + (isFirst ? 0 : 2))
  const widest = gone.gap.length > piece.gap.length && piece.text ? gone.gap : piece.gap
  return {
    ...piece,
    text: piece.blocks[0]?.type === 'codeBlock' ? withoutIndent(piece.text) : withIndentAsText(piece),
    emptyParagraphs,
    gap: isFirst || count > 0 ? lineEnds : widest,
    shown: [...gone.shown.slice(0, count), ...piece.shown],
  }
}

/** Below a list it would make the code a part of its last item. */
const withoutIndent = (text: string) => {
  const { length } = /^ {0,3}(?! )/.exec(text)?.[0] ?? ''
  return length > 0 ? text.replace(new RegExp(`^ {1,${length}}`, 'gm'), '') : text
}

/** Right below a label it made no code of a line. */
const withIndentAsText = ({ blocks, text }: ReadPiece) =>
  blocks[0]?.type === 'paragraph'
    ? text.replace(/^(?: {4}|\t)[ \t]*/, blanks => blanks.replace(/ /g, '&#32;').replace(/\t/g, '&#9;'))
    : text

/** Links may write a label in other letters, and wrap it, also in a quote. */
function withLabelsAlike(pieces: readonly ReadPiece[]): string {
  const text = pieces.map(piece => piece.text).join('\n')
  return text.toLowerCase().replace(/[\s>]+/g, ' ')
}

/** An address that links use by its label. It shows nowhere itself. */
export function isLabel({ blocks, text }: ReadPiece): boolean {
  return blocks.length === 0 && LABEL.test(text)
}
