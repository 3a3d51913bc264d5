/** One part of a text, told from others by its key. */
export interface Keyed {
  key: string
}

/** Beyond this many comparisons, a stretch without anything that stands once in both texts counts as changed. */
const MAX_COMPARISONS = 4_000_000
/** Up to so many, comparing everything takes no time. */
const FEW_COMPARISONS = 10_000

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

/** A stretch of the base, and what of the changed text is compared with it. */
interface Stretch {
  baseStart: number
  baseEnd: number
  changedStart: number
  changedEnd: number
}

/** Where each part of the base still stands in a changed text, in order; undefined where it doesn't. */
export function findParts(base: readonly Keyed[], changed: readonly Keyed[]): (number | undefined)[] {
  const found: (number | undefined)[] = base.map(() => undefined)
  const whole = { baseStart: 0, baseEnd: base.length, changedStart: 0, changedEnd: changed.length }
  matchStretch(base, changed, whole, found)
  return found
}

function matchStretch(
  base: readonly Keyed[],
  changed: readonly Keyed[],
  { baseStart, baseEnd, changedStart, changedEnd }: Stretch,
  found: (number | undefined)[],
): void {
  while (
    baseStart < baseEnd &&
    changedStart < changedEnd &&
    base[baseStart]!.key === changed[changedStart]!.key
  ) {
    found[baseStart++] = changedStart++
  }
  while (
    baseEnd > baseStart &&
    changedEnd > changedStart &&
    base[baseEnd - 1]!.key === changed[changedEnd - 1]!.key
  ) {
    found[--baseEnd] = --changedEnd
  }
  const rest = { baseStart, baseEnd, changedStart, changedEnd }
  const comparisons = (baseEnd - baseStart) * (changedEnd - changedStart)
  if (comparisons === 0) return
  const anchors = comparisons > FEW_COMPARISONS ? findAnchors(base, changed, rest) : []
  if (anchors.length === 0) {
    if (comparisons <= MAX_COMPARISONS) matchClosely(base, changed, rest, found)
    return
  }
  for (const anchor of [...anchors, { place: baseEnd, changedPlace: changedEnd }]) {
    const between = { baseStart, baseEnd: anchor.place, changedStart, changedEnd: anchor.changedPlace }
    matchStretch(base, changed, between, found)
    if (anchor.place < baseEnd) found[anchor.place] = anchor.changedPlace
    baseStart = anchor.place + 1
    changedStart = anchor.changedPlace + 1
  }
}

interface Anchor {
  place: number
  changedPlace: number
}

/** As many parts as possible that stand once in both texts, in the same order. */
function findAnchors(base: readonly Keyed[], changed: readonly Keyed[], stretch: Stretch): Anchor[] {
  const places = placesOfUnique(changed, stretch.changedStart, stretch.changedEnd)
  const anchors: Anchor[] = []
  for (const [key, place] of placesOfUnique(base, stretch.baseStart, stretch.baseEnd)) {
    const changedPlace = places.get(key)
    if (changedPlace !== undefined) anchors.push({ place, changedPlace })
  }
  return longestRising(anchors)
}

function placesOfUnique(parts: readonly Keyed[], start: number, end: number): Map<string, number> {
  const places = new Map<string, number>()
  const repeated = new Set<string>()
  for (let place = start; place < end; place++) {
    const { key } = parts[place]!
    if (places.has(key)) repeated.add(key)
    places.set(key, place)
  }
  for (const key of repeated) places.delete(key)
  return places
}

function longestRising(anchors: readonly Anchor[]): Anchor[] {
  /** For each length the run that ends lowest, as a chain of anchors. */
  const ends: { anchor: Anchor; before?: (typeof ends)[number] }[] = []
  for (const anchor of anchors) {
    let [low, high] = [0, ends.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (ends[middle]!.anchor.changedPlace < anchor.changedPlace) low = middle + 1
      else high = middle
    }
    ends[low] = { anchor, before: ends[low - 1] }
  }
  const rising: Anchor[] = []
  for (let end = ends.at(-1); end; end = end.before) rising.push(end.anchor)
  return rising.reverse()
}

/** The longest common sequence, counted from the end. */
function matchClosely(
  base: readonly Keyed[],
  changed: readonly Keyed[],
  { baseStart, baseEnd, changedStart, changedEnd }: Stretch,
  found: (number | undefined)[],
): void {
  const [rows, columns] = [baseEnd - baseStart, changedEnd - changedStart]
  const width = columns + 1
  const lengths = new Uint32Array((rows + 1) * width)
  const isEqual = (row: number, column: number) =>
    base[baseStart + row]!.key === changed[changedStart + column]!.key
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
    if (isEqual(row, column)) found[baseStart + row++] = changedStart + column++
    else if (lengths[at + width]! >= lengths[at + 1]!) row++
    else column++
  }
}
