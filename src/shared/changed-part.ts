/** What stands between the common beginning and the common end of two texts or lists. */
export interface ChangedPart {
  start: number
  /** Where it ends in the former one, and where in the one of now. */
  oldEnd: number
  end: number
}

/** `isSame` compares the items of lists. */
export function changedPart(before: string, now: string): ChangedPart
export function changedPart<Item>(
  before: readonly Item[],
  now: readonly Item[],
  isSame?: (one: Item, other: Item) => boolean,
): ChangedPart
export function changedPart(
  before: string | readonly unknown[],
  now: string | readonly unknown[],
  isSame: (one: unknown, other: unknown) => boolean = Object.is,
): ChangedPart {
  const areSame = (oldStart: number, start: number, length: number): boolean => {
    if (typeof before === 'string')
      return before.slice(oldStart, oldStart + length) === now.slice(start, start + length)
    for (let at = 0; at < length; at++) if (!isSame(before[oldStart + at], now[start + at])) return false
    return true
  }
  const shorter = Math.min(before.length, now.length)
  const start = sameLength(shorter, (done, step) => areSame(done, done, step))
  const atEnd = sameLength(shorter - start, (done, step) =>
    areSame(before.length - done - step, now.length - done - step, step),
  )
  return { end: now.length - atEnd, oldEnd: before.length - atEnd, start }
}

/** How far both are the same. Texts are compared by ever smaller pieces, which is many times faster than by characters. */
function sameLength(most: number, isSame: (done: number, step: number) => boolean): number {
  let length = 0
  for (let step = most; step >= 1; ) {
    if (length + step <= most && isSame(length, step)) length += step
    else step = Math.floor(step / 2)
  }
  return length
}
