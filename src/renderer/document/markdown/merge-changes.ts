/** One part of a text, told from others by its key. */
export interface Keyed {
  key: string
}

/** Beyond this many comparisons, what lies between the common beginning and end counts as changed. */
const MAX_COMPARISONS = 4_000_000

/** Parts that somebody has put in place of a stretch of the base, which may be empty. */
interface Change<Part> {
  start: number
  end: number
  parts: readonly Part[]
}

/** A changed text, by the places of the base. */
class Version<Part extends Keyed> {
  readonly changes: Change<Part>[] = []
  readonly #parts: readonly Part[]
  readonly #places: (number | undefined)[]

  constructor(base: readonly Keyed[], parts: readonly Part[]) {
    this.#parts = parts
    this.#places = findParts(base, parts)
    let [start, next] = [0, 0]
    for (const [index, place] of [...this.#places, parts.length].entries()) {
      if (place === undefined) continue
      if (index > start || place > next)
        this.changes.push({ end: index, parts: parts.slice(next, place), start })
      start = index + 1
      next = place + 1
    }
  }

  /** What stands here for a stretch of the base. */
  stretch(start: number, end: number, changes: readonly Change<Part>[] = []): Part[] {
    const stretch: Part[] = []
    let index = start
    for (const change of [...changes, { end, parts: [], start: end }]) {
      for (; index < change.start; index++) stretch.push(this.#parts[this.#places[index]!]!)
      stretch.push(...change.parts)
      index = change.end
    }
    return stretch
  }

  /** Takes the next changes that touch a stretch of the base. */
  take(start: number, end: number): Change<Part>[] {
    const isApart = (change: Change<Part>) =>
      change.start === change.end && start === end
        ? change.start !== start
        : change.start >= end || change.end <= start
    const count = this.changes.findIndex(isApart)
    return this.changes.splice(0, count === -1 ? this.changes.length : count)
  }
}

/**
 * What comes out when two people have changed one text: each part as the one who touched it left it. Where both did,
 * both versions stay, since neither may be lost.
 */
export function mergeChanges<Part extends Keyed>(
  base: readonly Keyed[],
  mine: readonly Part[],
  theirs: readonly Part[],
): Part[] {
  const [ours, others] = [new Version(base, mine), new Version(base, theirs)]
  const merged: Part[] = []
  let position = 0
  for (;;) {
    const [first] = [ours.changes[0], others.changes[0]]
      .filter(change => change !== undefined)
      .toSorted((a, b) => a.start - b.start || a.end - b.end)
    if (!first) return [...merged, ...ours.stretch(position, base.length)]
    const { start } = first
    let { end } = first
    const [ourChanges, otherChanges]: [Change<Part>[], Change<Part>[]] = [[], []]
    // A change of one side may reach into the next of the other.
    for (let taken = -1; taken < ourChanges.length + otherChanges.length; ) {
      taken = ourChanges.length + otherChanges.length
      ourChanges.push(...ours.take(start, end))
      otherChanges.push(...others.take(start, end))
      end = Math.max(end, ...[...ourChanges, ...otherChanges].map(change => change.end))
    }
    merged.push(
      ...ours.stretch(position, start),
      ...choose(
        base.slice(start, end),
        ours.stretch(start, end, ourChanges),
        others.stretch(start, end, otherChanges),
      ),
    )
    position = end
  }
}

function choose<Part extends Keyed>(base: readonly Keyed[], mine: Part[], theirs: Part[]): Part[] {
  if (isSame(base, theirs)) return mine
  if (isSame(base, mine)) return theirs
  if (isSame(mine, theirs)) return mine
  const [old, ours, others] = [base, mine, theirs].map(parts => new Set(parts.map(part => part.key)))
  return [
    ...mine.filter(({ key }) => !old!.has(key) || others!.has(key)),
    ...theirs.filter(({ key }) => !old!.has(key) && !ours!.has(key)),
  ]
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
