import type { ReadPiece } from './pieces.ts'

const LABEL = /^\s*(\[(?:\\.|[^\]\\])+\]):/
/** Of a link that has its address with it. */
const LABEL_END = /\](?=\((?:<[^<>]*>|[^\s()<>]*)(?: "[^"]*")?\))/g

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

/** Links may write a label in other letters, and wrap it, also in a quote. */
function withLabelsAlike(pieces: readonly ReadPiece[]): string {
  const text = pieces.map(piece => piece.text).join('\n')
  return text.toLowerCase().replace(/[\s>]+/g, ' ')
}

/** An address that links use by its label. It shows nowhere itself. */
export function isLabel({ blocks, text }: ReadPiece): boolean {
  return blocks.length === 0 && LABEL.test(text)
}
