import type { ReadPiece } from './markdown-reader.ts'
import { tagsOf } from './merge-spelling.ts'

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

/** Where a tag stands for itself whose other one went, as that of a folded text goes with its title. */
export function unusedTags(pieces: readonly ReadPiece[], old: readonly ReadPiece[]): number[] {
  if (!pieces.some(isTag)) return []
  const texts = new Set(pieces.map(({ text }) => text))
  if (!old.some(({ text }) => text.includes('<') && !texts.has(text))) return []
  const known = lonelyTags(old).map(place => old[place]!.text.trim())
  return lonelyTags(pieces).filter(place => {
    const at = known.indexOf(pieces[place]!.text.trim())
    if (at !== -1) known.splice(at, 1)
    return at === -1
  })
}

export const isTag = ({ blocks, text }: ReadPiece) =>
  blocks.length === 0 && /^\s*<\/?[a-z][^<>]*>\s*$/i.test(text)

function lonelyTags(pieces: readonly ReadPiece[]): number[] {
  const open: { name: string; place: number }[] = []
  const lonely: number[] = []
  for (const [place, { blocks, text }] of pieces.entries()) {
    if (!text.includes('<') || blocks[0]?.type === 'codeBlock') continue
    for (const [, isClosing, name] of tagsOf(text)) {
      const at = isClosing ? open.findLastIndex(other => other.name === name) : -1
      if (!isClosing) open.push({ name: name!, place })
      else if (at === -1) lonely.push(place)
      else
        lonely.push(
          ...open
            .splice(at)
            .slice(1)
            .map(other => other.place),
        )
    }
  }
  return [...lonely, ...open.map(({ place }) => place)].filter(place => isTag(pieces[place]!))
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
