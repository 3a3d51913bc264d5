/** A text, or a piece of one around which nothing has changed. */
export interface TextChange {
  text: string
  /** How much of the former text stays before and after the piece, and how long that was, in bytes of UTF-8. */
  kept?: { after: number; before: number; length: number }
}

/** Long texts are compared and measured in steps of this length. */
const STEP = 64 * 1024

/**
 * What has changed from one text to another, both in pieces, or nothing when that is most of it. Pieces that stayed are
 * the same strings: neither text is put together, which would take longer than all the rest.
 */
export function changeBetween(
  formerPieces: readonly string[],
  pieces: readonly string[],
): TextChange | undefined {
  const fewer = Math.min(formerPieces.length, pieces.length)
  let first = 0
  while (first < fewer && formerPieces[first] === pieces[first]) first++
  let last = 0
  while (last < fewer - first && formerPieces.at(-1 - last) === pieces.at(-1 - last)) last++
  const former = formerPieces.slice(first, formerPieces.length - last).join('')
  const text = pieces.slice(first, pieces.length - last).join('')

  const shorter = Math.min(former.length, text.length)
  let start = sameLength(shorter, (from, to) => former.slice(from, to) === text.slice(from, to))
  // The two halves of a character stay together.
  if (isHighHalf(text, start - 1)) start--
  const isSameFromEnd = (from: number, to: number) =>
    former.slice(former.length - to, former.length - from) ===
    text.slice(text.length - to, text.length - from)
  let end = sameLength(shorter - start, isSameFromEnd)
  if (isHighHalf(text, text.length - end - 1)) end--

  const changed = text.slice(start, text.length - end)
  if (changed.length > pieces.reduce((length, piece) => length + piece.length, 0) / 2) return undefined
  const before = bytesOf([...pieces.slice(0, first), text.slice(0, start)])
  const after = bytesOf([text.slice(text.length - end), ...pieces.slice(pieces.length - last)])
  const length = before + bytesOf([former.slice(start, former.length - end)]) + after
  return { kept: { after, before, length }, text: changed }
}

const bytesOf = (pieces: readonly string[]) => pieces.reduce((sum, piece) => sum + byteLength(piece), 0)

/** How far both are the same, step by step, and by ever smaller ones in the last. */
function sameLength(most: number, isSame: (start: number, end: number) => boolean): number {
  let length = 0
  for (let step = STEP; step >= 1; ) {
    if (length + step <= most && isSame(length, length + step)) length += step
    else step /= 2
  }
  return length
}

const isHighHalf = (text: string, index: number) => /[\uD800-\uDBFF]/.test(text.charAt(index))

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
