import { changedPart } from '../../shared/changed-part.ts'

/** A text, or a piece of one around which nothing has changed. */
export interface TextChange {
  text: string
  /** How much of the former text stays before and after the piece, and how long that was, in bytes of UTF-8. */
  kept?: { after: number; before: number; length: number }
}

/** Long texts are measured in steps of this length. */
const STEP = 64 * 1024

/**
 * What has changed from one text to another, both in pieces, or nothing when that is most of it. Pieces that stayed are
 * the same strings: neither text is put together, which would take longer than all the rest.
 */
export function changeBetween(
  formerPieces: readonly string[],
  pieces: readonly string[],
): TextChange | undefined {
  const piecesPart = changedPart(formerPieces, pieces)
  const former = formerPieces.slice(piecesPart.start, piecesPart.oldEnd).join('')
  const text = pieces.slice(piecesPart.start, piecesPart.end).join('')

  let { end, oldEnd, start } = changedPart(former, text)
  if (isHighHalf(text, start - 1)) start--
  if (isHighHalf(text, end - 1)) {
    end++
    oldEnd++
  }

  const changed = text.slice(start, end)
  if (changed.length > pieces.reduce((length, piece) => length + piece.length, 0) / 2) return undefined
  const before = bytesOf([...pieces.slice(0, piecesPart.start), text.slice(0, start)])
  const after = bytesOf([text.slice(end), ...pieces.slice(piecesPart.end)])
  const length = before + bytesOf([former.slice(start, oldEnd)]) + after
  return { kept: { after, before, length }, text: changed }
}

const bytesOf = (pieces: readonly string[]) => pieces.reduce((sum, piece) => sum + byteLength(piece), 0)

/** The first of the two halves that some characters have in a text. They stay together. */
export const isHighHalf = (text: string, index: number) => /[\uD800-\uDBFF]/.test(text.charAt(index))

const encoder = new TextEncoder()
const buffer = new Uint8Array((STEP + 1) * 3)

function byteLength(text: string): number {
  let length = 0
  for (let start = 0; start < text.length; ) {
    const end = start + (isHighHalf(text, start + STEP - 1) ? STEP + 1 : STEP)
    length += encoder.encodeInto(text.slice(start, end), buffer).written
    start = end
  }
  return length
}
