import { changedPart } from '../../../shared/changed-part.ts'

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
    for (const { from, index, next, place } of stretches(this.#places, parts.length)) {
      if (index > from || place > next)
        this.changes.push({ end: index, parts: parts.slice(next, place), start: from })
    }
  }

  /** A part of the base that stands here unchanged. */
  partAt(index: number): Part {
    return this.#parts[this.#places[index]!]!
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

/** What two people have made of one stretch of a text. */
export interface Versions<Part> {
  base: readonly Part[]
  mine: readonly Part[]
  theirs: readonly Part[]
}

interface Merging<Part> {
  /** Puts together what both have changed. */
  settle?: (versions: Versions<Part>) => readonly Part[]
  /** Answers a part as it stands among the others. At most one of them has changed it, the first. */
  keep?: (base: Part, changed: Part, other: Part) => readonly Part[]
}

/**
 * What comes out when two people have changed one text: each part as the one who touched it left it. Where both did,
 * both versions stay, since neither may be lost.
 */
export function mergeChanges<Part extends Keyed>(
  base: readonly Part[],
  mine: readonly Part[],
  theirs: readonly Part[],
  { keep = (_, changed) => [changed], settle = bothVersions }: Merging<Part> = {},
): Part[] {
  const [ours, others] = [new Version(base, mine), new Version(base, theirs)]
  const merged: Part[] = []
  const addKept = (start: number, end: number) => {
    for (let index = start; index < end; index++)
      merged.push(...keep(base[index]!, ours.partAt(index), others.partAt(index)))
  }
  let position = 0
  for (;;) {
    const [first] = [ours.changes[0], others.changes[0]]
      .filter(change => change !== undefined)
      .toSorted((a, b) => a.start - b.start || a.end - b.end)
    if (!first) {
      addKept(position, base.length)
      return merged
    }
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
    addKept(position, start)
    const versions = {
      base: base.slice(start, end),
      mine: ours.stretch(start, end, ourChanges),
      theirs: others.stretch(start, end, otherChanges),
    }
    merged.push(...choose(versions, { keep, settle }))
    position = end
  }
}

function choose<Part extends Keyed>(
  versions: Versions<Part>,
  { keep, settle }: Required<Merging<Part>>,
): readonly Part[] {
  const { base, mine, theirs } = versions
  const inPlace = (changed: readonly Part[], others: readonly Part[]) =>
    changed.length === base.length
      ? changed.flatMap((part, index) => keep(base[index]!, part, others[index]!))
      : changed
  if (isSame(base, theirs)) return inPlace(mine, theirs)
  if (isSame(base, mine)) return inPlace(theirs, mine)
  return isSame(mine, theirs) ? mine : settle(versions)
}

export function bothVersions<Part extends Keyed>({ base, mine, theirs }: Versions<Part>): Part[] {
  const [old, ours, others] = [base, mine, theirs].map(parts => new Set(parts.map(part => part.key)))
  return [
    ...mine.filter(({ key }) => !old!.has(key) || others!.has(key)),
    ...theirs.filter(({ key }) => !old!.has(key) && !ours!.has(key)),
  ]
}

function isSame(some: readonly Keyed[], others: readonly Keyed[]): boolean {
  return some.length === others.length && some.every((part, index) => part.key === others[index]!.key)
}

/**
 * What lies between the parts that `findParts` has found: of the base `from` to `index`, of the changed text `next` to
 * `place`. The last stretch reaches to the ends.
 */
export function* stretches(places: readonly (number | undefined)[], length: number) {
  let [from, next] = [0, 0]
  for (const [index, place] of [...places, length].entries()) {
    if (place === undefined) continue
    yield { from, index, next, place }
    from = index + 1
    next = place + 1
  }
}

/** For each part the one that was made of it, in order: that which has most of its words. */
export function findAlike<Part>(
  old: readonly Part[],
  changed: readonly Part[],
  wordsOf: (part: Part) => readonly string[],
  canBecome: (old: Part, changed: Part) => boolean,
): (number | undefined)[] {
  const width = changed.length + 1
  if (old.length * changed.length > FEW_COMPARISONS)
    return old.map((part, index) =>
      index < changed.length && canBecome(part, changed[index]!) ? index : undefined,
    )
  const words = changed.map(part => new Set(wordsOf(part)))
  const likeness = old.map(part => {
    const own = new Set(wordsOf(part))
    return changed.map((other, column) => {
      if (!canBecome(part, other)) return 0
      const shared = [...words[column]!].filter(word => own.has(word)).length
      return (1 + shared) / (1 + Math.max(own.size, words[column]!.size))
    })
  })
  /** The most that can be reached from here on. */
  const best = new Float64Array((old.length + 1) * width)
  for (let row = old.length - 1; row >= 0; row--) {
    for (let column = changed.length - 1; column >= 0; column--) {
      const at = row * width + column
      const alike = likeness[row]![column]!
      best[at] = Math.max(best[at + width]!, best[at + 1]!, alike && alike + best[at + width + 1]!)
    }
  }
  const found: (number | undefined)[] = old.map(() => undefined)
  for (let row = 0, column = 0; row < old.length && column < changed.length; ) {
    const at = row * width + column
    const alike = likeness[row]![column]!
    if (alike && best[at] === alike + best[at + width + 1]!) found[row++] = column++
    else if (best[at] === best[at + width]) row++
    else column++
  }
  return found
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
  const { oldEnd, start } = changedPart(
    base.slice(baseStart, baseEnd),
    changed.slice(changedStart, changedEnd),
    (one, other) => one.key === other.key,
  )
  const oldStart = baseStart
  while (baseStart < oldStart + start) found[baseStart++] = changedStart++
  while (baseEnd > oldStart + oldEnd) found[--baseEnd] = --changedEnd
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

/** A line of words says more of its place than marks, which stand everywhere. */
const weightOf = ({ key }: Keyed) => 1 + (key.match(/[\p{L}\p{N}]/gu)?.length ?? 0)

/** The common sequence with the most words, counted from the end. */
function matchClosely(
  base: readonly Keyed[],
  changed: readonly Keyed[],
  { baseStart, baseEnd, changedStart, changedEnd }: Stretch,
  found: (number | undefined)[],
): void {
  const [rows, columns] = [baseEnd - baseStart, changedEnd - changedStart]
  const width = columns + 1
  const lengths = new Uint32Array((rows + 1) * width)
  const weights = base.slice(baseStart, baseEnd).map(weightOf)
  const isEqual = (row: number, column: number) =>
    base[baseStart + row]!.key === changed[changedStart + column]!.key
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      const at = row * width + column
      lengths[at] = isEqual(row, column)
        ? lengths[at + width + 1]! + weights[row]!
        : Math.max(lengths[at + width]!, lengths[at + 1]!)
    }
  }
  for (let row = 0, column = 0; row < rows && column < columns; ) {
    const at = row * width + column
    if (isEqual(row, column)) found[baseStart + row++] = changedStart + column++
    else if (lengths[at + width + 1] === lengths[at]) {
      // One stands in place of the other.
      row++
      column++
    } else if (lengths[at + width]! >= lengths[at + 1]!) row++
    else column++
  }
}
