/** One part of a text, told from others by its key. */
export interface Keyed {
  key: string
}

/** Beyond this many comparisons, what lies between the common beginning and end counts as changed. */
const MAX_COMPARISONS = 4_000_000

/**
 * What comes out when two people have changed one text: each part as the one who touched it left it. Where both did,
 * both versions stay, since neither may be lost.
 */
export function mergeChanges<Part extends Keyed>(
  base: readonly Keyed[],
  mine: readonly Part[],
  theirs: readonly Part[],
): Part[] {
  const inMine = findParts(base, mine)
  const inTheirs = findParts(base, theirs)
  const merged: Part[] = []
  let [baseStart, mineStart, theirsStart] = [0, 0, 0]
  for (let index = 0; index <= base.length; index++) {
    const isLast = index === base.length
    const mineEnd = isLast ? mine.length : inMine[index]
    const theirsEnd = isLast ? theirs.length : inTheirs[index]
    if (mineEnd === undefined || theirsEnd === undefined) continue
    merged.push(
      ...choose(
        base.slice(baseStart, index),
        mine.slice(mineStart, mineEnd),
        theirs.slice(theirsStart, theirsEnd),
      ),
    )
    if (!isLast) merged.push(mine[mineEnd]!)
    baseStart = index + 1
    mineStart = mineEnd + 1
    theirsStart = theirsEnd + 1
  }
  return merged
}

function choose<Part extends Keyed>(base: readonly Keyed[], mine: Part[], theirs: Part[]): Part[] {
  if (isSame(base, theirs)) return mine
  if (isSame(base, mine)) return theirs
  const known = new Set([...base, ...mine].map(part => part.key))
  return [...mine, ...theirs.filter(part => !known.has(part.key))]
}

function isSame(some: readonly Keyed[], others: readonly Keyed[]): boolean {
  return some.length === others.length && some.every((part, index) => part.key === others[index]!.key)
}

/** Where each part of the base still stands in a changed text, in order; undefined where it doesn't. */
export function findParts(base: readonly Keyed[], changed: readonly Keyed[]): (number | undefined)[] {
  const found: (number | undefined)[] = base.map(() => undefined)
  let start = 0
  while (start < base.length && start < changed.length && base[start]!.key === changed[start]!.key) {
    found[start] = start++
  }
  let [baseEnd, changedEnd] = [base.length, changed.length]
  while (baseEnd > start && changedEnd > start && base[baseEnd - 1]!.key === changed[changedEnd - 1]!.key) {
    found[--baseEnd] = --changedEnd
  }
  const [rows, columns] = [baseEnd - start, changedEnd - start]
  if (rows * columns > MAX_COMPARISONS) return found

  // The longest common sequence of what lies between, counted from the end.
  const width = columns + 1
  const lengths = new Uint32Array((rows + 1) * width)
  const isEqual = (row: number, column: number) => base[start + row]!.key === changed[start + column]!.key
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      const at = row * width + column
      lengths[at] = isEqual(row, column)
        ? lengths[at + width + 1]! + 1
        : Math.max(lengths[at + width]!, lengths[at + 1]!)
    }
  }
  for (let row = 0, column = 0; row < rows && column < columns; ) {
    const at = row * width + column
    if (isEqual(row, column)) found[start + row++] = start + column++
    else if (lengths[at + width]! >= lengths[at + 1]!) row++
    else column++
  }
  return found
}
