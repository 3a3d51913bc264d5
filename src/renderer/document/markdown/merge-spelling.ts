import { findParts, type Keyed } from './merge-changes.ts'

/**
 * People write the same thing in many ways: other marks, wrapped lines, comments, columns in line. How their text differs
 * from ours and what was edited are two changes of one text: ours, as it was before the edit. Both are made in it.
 */

/** A stretch of our old text, and what stands in its place. */
interface Change {
  start: number
  end: number
  text: string
  /** It goes along with a word that stands in an edit by now. */
  inside?: { edit: Change; place: number }
}

/** What nobody sees stands between these: blocks of their own, or comments and anchors within a line. No text has them. */
const [UNSEEN_BLOCK, UNSEEN_WORDS, UNSEEN_END] = ['\ufded', '\ufdee', '\ufdef']
const UNSEEN = /[\ufded\ufdee][^\ufdef]*\ufdef/g
const UNSEEN_MARKS = /[\ufded-\ufdef]/g

export const asUnseen = (text: string) => UNSEEN_BLOCK + text + UNSEEN_END

const COMMENT = '(?:(?<!\\\\)<!--(?:(?!-->)[\\s\\S])*-->|<a [^<>]*></a>)'
/** At the end of a line the blanks before it are unseen, too. */
const WORDS_UNSEEN = new RegExp(`(?:[ \\t]*${COMMENT})+(?=[ \\t]*(?:\\n|$))|${COMMENT}`, 'g')

export const withUnseenMarked = (text: string) =>
  text.replace(WORDS_UNSEEN, words => UNSEEN_WORDS + words + UNSEEN_END)

const TOKEN = /<\/?[a-z][\w-]*(?:\s[^<>]*)?\/?>|[\p{L}\p{N}]+|[\s\S]/gu
const WORD_CHARACTER = /[\p{L}\p{N}\ud800-\udfff]/u

/** First the words: blanks and marks are everywhere. */
function findTokens(before: readonly Keyed[], after: readonly Keyed[]): (number | undefined)[] {
  const [old, now] = [before, after].map(tokens =>
    [...tokens.keys()].filter(place => WORD_CHARACTER.test(tokens[place]!.key)),
  ) as [number[], number[]]
  const words = findParts(
    old.map(place => before[place]!),
    now.map(place => after[place]!),
  )
  const found: (number | undefined)[] = []
  let start = 0
  for (const [index, place] of [...old, before.length].entries()) {
    const word = index < old.length ? words[index] : now.length
    if (word === undefined) continue
    const next = now[word] ?? after.length
    for (const at of findParts(before.slice(found.length, place), after.slice(start, next))) {
      found.push(at === undefined ? at : start + at)
    }
    if (index < old.length) found.push(next)
    start = next + 1
  }
  return found
}

const lineStart = (text: string, place: number) => (place === 0 ? 0 : text.lastIndexOf('\n', place - 1) + 1)

function changesBetween(old: string, changed: string): Change[] {
  const shorter = Math.min(old.length, changed.length)
  let start = 0
  while (start < shorter && old[start] === changed[start]) start++
  start = lineStart(old, start)
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === changed.at(-1 - end)) end++
  while (end > 0 && old.at(-end) !== '\n') end--
  const tokensOf = (text: string) =>
    (text.slice(start, text.length - end).match(TOKEN) ?? []).map(key => ({ key }))
  const [before, after] = [tokensOf(old), tokensOf(changed)]
  const changes: Change[] = []
  let [offset, from, next] = [start, start, 0]
  for (const [index, place] of [...findTokens(before, after), after.length].entries()) {
    const length = before[index]?.key.length ?? 0
    if (place !== undefined) {
      const text = after
        .slice(next, place)
        .map(({ key }) => key)
        .join('')
      if (offset > from || text) changes.push(smallest(old, { end: offset, start: from, text }))
      from = offset + length
      next = place + 1
    }
    offset += length
  }
  return changes
}

/** So many characters stand in one of two texts alone, but for blanks and line ends. */
export const changedLength = (old: string, changed: string) =>
  changesBetween(old, changed)
    .map(({ end, start, text }) => old.slice(start, end) + text)
    .join('')
    .replace(/\s/g, '').length

/** Of a word that has changed only the letters that did. */
function smallest(old: string, { end, start, text }: Change): Change {
  const shorter = Math.min(end - start, text.length)
  let first = 0
  while (first < shorter && old[start + first] === text[first]) first++
  let last = 0
  while (last < shorter - first && old[end - 1 - last] === text.at(-1 - last)) last++
  return { end: end - last, start: start + first, text: text.slice(first, text.length - last) }
}

const MOST_PLACES = 8

/** "a b" becomes "a x b": the blank may be the one before the new word or the one after it. */
function placesOf(old: string, change: Change): Change[] {
  const { end, start, text } = change
  if (start < end && text) return [change]
  const places = [change]
  const isDeleted = start < end
  const isFull = () => places.length >= MOST_PLACES
  let [from, to, added] = [start, end, text]
  while (!isFull() && from > 0 && old[from - 1] === (isDeleted ? old[to - 1] : added.at(-1))) {
    if (!isDeleted) added = added.at(-1) + added.slice(0, -1)
    places.unshift({ end: --to, start: --from, text: added })
  }
  ;[from, to, added] = [start, end, text]
  while (!isFull() && to < old.length && old[to] === (isDeleted ? old[from] : added[0])) {
    if (!isDeleted) added = added.slice(1) + added[0]
    places.push({ end: ++to, start: ++from, text: added })
  }
  const isInWord = (place: number) =>
    WORD_CHARACTER.test(old[place - 1] ?? '') && WORD_CHARACTER.test(old[place] ?? '')
  return places.filter(place => place === change || !(isInWord(place.start) || isInWord(place.end)))
}

/** Lines go as a whole. */
const areLines = (old: string, { end, start, text }: Change) =>
  start < end && !text && start === lineStart(old, start) && end === lineStart(old, end)

/** All that stands in a line. */
const isLineGone = (old: string, edit: Change) => {
  const { end, start } = lineOf(old, edit)
  return start < end && start === edit.start && end === edit.end && !edit.text
}

const isWithin = (inner: Change, outer: Change) =>
  outer.start < outer.end &&
  outer.start <= inner.start &&
  inner.end <= outer.end &&
  !(inner.start === inner.end && (inner.start === outer.start || inner.start === outer.end))

const isOver = (one: Change, other: Change) =>
  Math.max(one.start, other.start) < Math.min(one.end, other.end) ||
  isWithin(one, other) ||
  isWithin(other, one)

const TAGS = /(?<!\\)<(\/?)(?!(?:br|hr|img|input|source|wbr)\b)([a-z][\w-]*)(?:\s[^<>]*)?>/g
/** A closing tag, or the line below a heading. */
const LINE_END = /^\s*<\/|^\n(?:=+|-+)$/
const TAG_ALONE = /^.\s*<\/?[a-z][\w-]*(?:\s[^<>]*)?>.$/
const FENCES = /^[ \t>]*(?:`{3}|~{3})/gm

/** What is added begins what it holds. */
const isOpening = ({ text }: Change) => text.search(TAGS) === 0 && !text.startsWith('</')

const isUnseen = ({ text }: Change) => text.startsWith(UNSEEN_BLOCK) || text.startsWith(UNSEEN_WORDS)

const isBeside = (one: Change, other: Change) => one.start <= other.end && other.start <= one.end

/** Of the edits, which stand in their order, those that one of theirs touches, and the next on either side. */
function nearest(edits: readonly Change[], their: Change): readonly Change[] {
  let [low, high] = [0, edits.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (edits[middle]!.end < their.start) low = middle + 1
    else high = middle
  }
  while (high < edits.length && edits[high]!.start <= their.end) high++
  return edits.slice(Math.max(0, low - 1), high + 1)
}

/** Both make the same of it, or add the blanks that wait for more at the end of a line. */
function isPartOf(their: Change, edit: Change, old: string): boolean {
  if (their.start !== edit.start || their.end !== edit.end) return false
  const isLineEnd = their.start === their.end && /^(?:\n|$)/.test(old.slice(their.end, their.end + 1))
  const isWaiting = isLineEnd && /^[ \t]+$/.test(their.text) && /^\s/.test(edit.text)
  return edit.text === their.text || isWaiting || (isLineEnd && edit.text.endsWith(their.text))
}

const lineOf = (old: string, { end, start }: Change): Change => ({
  end: (old.indexOf('\n', end) + 1 || old.length + 1) - 1,
  start: lineStart(old, start),
  text: '',
})

/** With the blank lines beside it. */
function aroundLine(old: string, edit: Change): Change {
  const { end, start, text } = lineOf(old, edit)
  return { end: end + 2, start: start - 2, text }
}

/** In a list or a quote a line may be wrapped, where each is a block it may not. */
function unwrapped(their: Change, old: string): Change {
  const text = their.text.replace(/[ \t]*\n[ \t>]*/g, ' ')
  return { ...their, text: old[their.end] === ' ' ? text.trimEnd() : text }
}

const blanksAround = (text: string) => [/^[ \t]*/.exec(text)![0], /(?<![ \t])[ \t]*$/.exec(text)![0]] as const

/** Blanks beside a mark are no part of it: a word may have come between them. */
function* withBlanksApart(old: string, { end, start, text }: Change): Generator<Change> {
  const [marks, marksNow] = [old.slice(start, end).trim(), text.trim()]
  if (!marks || !marksNow) {
    // At the end of a line they wait for more.
    const isLineEnd = marksNow && /^(?:\n|$)/.test(old.slice(start, start + 1))
    const words = isLineEnd ? text.trimEnd() : ''
    if (words) yield { end: start, start, text: words }
    if (start < end || words !== text) yield { end, start, text: text.slice(words.length) }
    return
  }
  const [above, below] = blanksAround(old.slice(start, end))
  const [aboveNow, belowNow] = blanksAround(text)
  const [from, to] = [start + above.length, end - below.length]
  if (above && above !== aboveNow) yield { end: from, start, text: aboveNow }
  // One that only they have belongs to what it sets apart, such as the title of a link.
  yield { end: to, start: from, text: text.slice(above ? aboveNow.length : 0, text.length - belowNow.length) }
  if (below !== belowNow) yield { end, start: to, text: belowNow }
}

/** A closing tag belongs to the line above it, not to the line ends behind that. */
function closingAbove(old: string, change: Change): Change {
  let { end, start, text } = change
  if (start !== end || !text.startsWith('</')) return change
  while (/\s/.test(old[start - 1] ?? '') && old[start - 1] === text.at(-1)) {
    text = text.at(-1) + text.slice(0, -1)
    end = --start
  }
  return { end, start, text }
}

/** How their text differs from the old one, in its order: what is seen of it, and what isn't. */
function* theirChanges(old: string, written: string): Generator<Change> {
  const seen = changesBetween(old, written.replace(UNSEEN, '')).flatMap(change => [
    ...withBlanksApart(old, closingAbove(old, change)),
  ])
  /** How much longer theirs is up to here, and how much of it isn't seen. */
  let [shift, length] = [0, 0]
  let next = seen.shift()
  for (const { 0: text, index } of written.matchAll(UNSEEN)) {
    const offset = index - length
    length += text.length
    let place = offset - shift
    while (next && next.start + shift < offset) {
      const { end, start, text }: Change = next
      // It may stand within what they have added.
      const part = text.slice(0, offset - start - shift)
      yield { end, start, text: part }
      shift += part.length - (end - start)
      place = Math.max(end, offset - shift)
      next = part === text ? seen.shift() : { end, start: end, text: text.slice(part.length) }
      if (part !== text) break
    }
    yield { end: place, start: place, text }
  }
  if (next) yield next
  yield* seen
}

/** The break at the end of a text shows only once something stands behind it. */
function withoutTheirBreak(edit: Change, theirs: readonly Change[]): Change {
  const isThere = theirs.some(
    ({ end, start, text }) => start === edit.start && start === end && /^<br ?\/?>$/.test(text),
  )
  return isThere && edit.start === edit.end
    ? { ...edit, text: edit.text.replace(/^(?:\\\n(?:> |[ ]+)?|<br>)/, '') }
    : edit
}

/** Tags and fences that a text opens and doesn't close, or the other way round. */
export function unpairedMarks(text: string): string[] {
  const counts = new Map<string, number>()
  const add = (name: string, count: number) => counts.set(name, (counts.get(name) ?? 0) + count)
  for (const [tag, isClosing, name] of text.matchAll(TAGS))
    if (!tag.endsWith('/>')) add(name!, isClosing ? -1 : 1)
  if ((text.match(FENCES)?.length ?? 0) % 2 === 1) add('fence', 1)
  return [...counts].filter(([, count]) => count !== 0).map(mark => mark.join(' '))
}

interface Merged {
  /** All of theirs. */
  isKept: boolean
  text: string
}

/**
 * The edited text as they would have written it. Of what makes it say something else, no more gives way than has to; where
 * nothing helps, there is none.
 */
export function mergeSpelling(
  old: string,
  written: string,
  edited: string,
  isRight: (text: string) => boolean,
): Merged | undefined {
  const theirs = [...theirChanges(old, written)]
  const ways = waysToEdit(old, edited, theirs)
    .map(edits => new Merging(old, edits, theirs))
    .toSorted((a, b) => b.lineCount - a.lineCount || b.keptCount - a.keptCount)
  for (const giving of GIVING) {
    for (const way of ways) {
      const merged = way.find(giving, isRight)
      if (merged) return merged
    }
  }
  return undefined
}

/** A comment at the end of a line stands between its words and what is added below it. */
function lineEndsApart(old: string, { end, start, text }: Change): Change[] {
  const words = text.trimEnd()
  const isApart = start < end && words && words !== text && !/\s/.test(old[end - 1]!)
  if (!isApart) return [{ end, start, text }]
  return [
    { end, start, text: words },
    { end, start: end, text: text.slice(words.length) },
  ]
}

function waysToEdit(old: string, edited: string, theirs: readonly Change[]): Change[][] {
  const edits = changesBetween(old, edited)
    .flatMap(edit => lineEndsApart(old, edit))
    .map(edit => withoutTheirBreak(edit, theirs))
  const places = edits.map(edit => placesOf(old, edit))
  return edits.length === 1
    ? places[0]!.map(edit => [edit])
    : [
        places.map((all, index) => all.find(edit => areLines(old, edit)) ?? edits[index]!),
        edits,
        places.map(([first]) => first!),
        places.map(all => all.at(-1)!),
      ]
}

const FIRST_WORD = /[\p{L}\p{N}]+/u
const LAST_WORD = /[\p{L}\p{N}]+(?=[^\p{L}\p{N}]*$)/u

type IsGiving = (old: string, their: Change, edits: readonly Change[]) => boolean

/** What of theirs may give way: nothing, what stands in the line of an edit, everything. */
const NEAR: IsGiving[] = [
  () => false,
  (old, their, edits) => edits.some(edit => isBeside(their, aroundLine(old, edit))),
  () => true,
]
/** What nobody sees is seldom in the way. */
const GIVING = NEAR.flatMap((isNear): IsGiving[] => [
  (old, their, edits) => !isUnseen(their) && isNear(old, their, edits),
  isNear,
])

type IsFirst = (their: Change, edit: Change | undefined) => boolean

/** What of theirs stands before an edit at the same place: what begins what it holds or ends the line above, what is seen, all. */
const FIRST: IsFirst[] = [
  (their, edit) => isOpening(their) || edit?.text.startsWith('\n') === true,
  their => !isUnseen(their),
  () => true,
]

/** Which of its ways a change of theirs is written in. Before this one none of them goes. */
const GONE = 4

const withLevel = (chosen: readonly number[], places: readonly number[], level: number) => {
  const next = [...chosen]
  for (const place of places) next[place] = level
  return next
}

const MOST_PARTS = 20

function firstOf<Value>(values: Iterable<Value>, isWanted: (value: Value) => boolean): Value | undefined {
  for (const value of values) if (isWanted(value)) return value
  return undefined
}

/** Neighbours in a list, from few to all: of a short one all that there are. */
function partsOf(list: readonly number[]): number[][] {
  const isShort = list.length <= MOST_PARTS
  const parts: number[][] = []
  for (let size = isShort ? 1 : Math.ceil(list.length / 8); size < list.length; size += isShort ? 1 : size) {
    const step = isShort ? 1 : Math.ceil(size / 2)
    for (let start = 0; start + size <= list.length; start += step)
      parts.push(list.slice(start, start + size))
  }
  return [...parts, [...list]]
}

/** An edit in the old text, and how much of theirs stays beside it. */
class Merging {
  /** Each change of theirs as it is, then in ways that keep less of it. The last one is often nothing at all. */
  readonly #ways: (Change | undefined)[][]

  constructor(
    readonly old: string,
    readonly edits: readonly Change[],
    readonly theirs: readonly Change[],
  ) {
    const lineEnd = lineOf(old, edits.at(-1) ?? { end: 0, start: 0, text: '' }).end
    this.#ways = theirs.map(their => this.#waysOf(their, lineEnd))
  }

  #waysOf(their: Change, lineEnd: number): (Change | undefined)[] {
    const { edits, old } = this
    const near = nearest(edits, their)
    if (near.some(edit => isPartOf(their, edit, old))) return [undefined]
    const around = near.find(edit => isWithin(their, edit))
    const movedTo = (place: number, text = their.text) => ({ end: place, start: place, text })
    if (!isUnseen(their)) {
      if (around || near.some(edit => isOver(their, edit))) return [undefined]
      // What closes a line, such as a tag, stands behind what is joined to it.
      const isJoined = near.some(({ end, start }) => start === their.end && start < end)
      if (isJoined && LINE_END.test(their.text)) return [their, movedTo(lineEnd), undefined]
      return their.text.includes('\n') ? [their, unwrapped(their, old), undefined] : [their, undefined]
    }
    if (their.text.startsWith(UNSEEN_BLOCK)) {
      const text = /^.\s*\n/.test(their.text) ? their.text : `\n\n${their.text}`
      const isFirst = near.some(edit => edit.start === 0 && edit.end >= their.start && !edit.text.trim())
      const moved = [
        isFirst ? { ...their, text: their.text.replace(/(?<=^.)\s+/, '') } : their,
        movedTo(lineEnd, text),
        movedTo(lineEnd, text.replace('\n\n', '\n')),
        movedTo(old.trimEnd().length, text),
      ]
      // One tag goes with the other.
      return TAG_ALONE.test(their.text) ? [...moved, undefined] : moved
    }
    const line = near.find(edit => isLineGone(old, edit) && edit.end === their.start)
    const gone = line ?? (around && /\p{L}/u.test(old.slice(around.start, around.end)) ? around : undefined)
    const inside = gone && this.#placeInEdit(their, gone)
    // Of what was deleted as a whole, comments within the text go along.
    if (gone && !inside) return [undefined]
    const own = inside ? { ...their, inside } : their
    const tight = { ...own, text: their.text.replace(/(?<=^.)[ \t]+/, '') }
    return [own, tight, movedTo(lineEnd), movedTo(lineEnd, `\n\n${tight.text}`), undefined]
  }

  /** A comment goes where the word beside it went, as when two lines are joined. */
  #placeInEdit(their: Change, around: Change): Change['inside'] {
    const [above] = LAST_WORD.exec(this.old.slice(around.start, their.start)) ?? []
    const word = above ?? FIRST_WORD.exec(this.old.slice(their.end, around.end))?.[0]
    const edit = word && this.edits.find(({ text }) => text.includes(word))
    if (!edit) return undefined
    const place = edit.text.indexOf(word) + (above?.length ?? 0)
    // At the end of a line it stays there.
    const isLast = lineOf(this.old, their).end === their.end
    const [more] = /^.*/.exec(edit.text.slice(place))!
    return { edit, place: place + (isLast ? more.length : 0) }
  }

  /** So many edits take out whole lines. */
  get lineCount(): number {
    return this.edits.filter(edit => areLines(this.old, edit)).length
  }

  /** So many changes of theirs can stay as they are. */
  get keptCount(): number {
    return this.theirs.filter((their, index) => their === this.#ways[index]![0]).length
  }

  find(isGiving: IsGiving, isRight: (text: string) => boolean): Merged | undefined {
    const giving = [...this.theirs.keys()].filter(index => {
      const their = this.theirs[index]!
      return isGiving(this.old, their, nearest(this.edits, their))
    })
    let best: Merged & { count: number } = { count: -1, isKept: false, text: '' }
    for (const isFirst of FIRST) {
      if (best.isKept) break
      const isGood = (chosen: readonly number[]) => isRight(this.#textOf(chosen, isFirst))
      const found = firstOf(this.#choices(giving), isGood)
      if (!found) continue
      const chosen = this.#givenBack(found, giving, isGood)
      const { length } = this.theirs.filter((their, index) => their === this.#wayAt(index, chosen[index]!))
      const isKept = length === this.theirs.length
      if (length > best.count) best = { count: length, isKept, text: this.#textOf(chosen, isFirst) }
    }
    return best.count === -1 ? undefined : best
  }

  #wayAt(index: number, level: number): Change | undefined {
    const ways = this.#ways[index]!
    const isGone = level === GONE || ways[0] === undefined
    return isGone ? ways.at(-1) : (ways[level] ?? ways.findLast(way => way !== undefined))
  }

  /** At first all stays, then what can move does so, and only then something goes, as little as possible. */
  *#choices(giving: readonly number[]): Generator<readonly number[]> {
    const all = this.theirs.map(() => 0)
    const lengthOf = (part: readonly number[]) =>
      part.reduce((length, index) => length + this.theirs[index]!.text.length, 0)
    const parts = partsOf(giving).toSorted((a, b) => lengthOf(a) - lengthOf(b))
    for (const gone of [[], ...parts]) {
      for (let level = 0; level < GONE; level++) yield withLevel(withLevel(all, giving, level), gone, GONE)
    }
  }

  /** What was in nobody's way comes back: first many at once, since two may be of use only together. */
  #givenBack(
    chosen: readonly number[],
    given: readonly number[],
    isGood: (chosen: readonly number[]) => boolean,
  ): readonly number[] {
    let best = chosen
    for (const part of partsOf(given).toReversed()) {
      const most = Math.max(...part.map(place => best[place]!))
      for (let level = 0; level < most; level++) {
        const lowered = part.filter(place => best[place]! > level)
        const next = withLevel(best, lowered, level)
        if (!isGood(next)) continue
        best = next
        break
      }
    }
    return best
  }

  #textOf(chosen: readonly number[], isFirst: IsFirst): string {
    const [first, closing, last, moved] = [[], [], [], []] as [Change[], Change[], Change[], Change[]]
    const edits = new Map(this.edits.map(edit => [edit, edit]))
    for (const [index, level] of chosen.entries()) {
      const their = this.#wayAt(index, level)
      if (!their) continue
      if (their.inside) {
        const { edit, place } = their.inside
        const { text } = edits.get(edit)!
        // Of several, each stands behind those before it.
        const at = place + text.length - edit.text.length
        edits.set(edit, { ...edit, text: text.slice(0, at) + their.text + text.slice(at) })
      } else if (their.start !== this.theirs[index]!.start) (isUnseen(their) ? moved : closing).push(their)
      else {
        const edit = nearest(this.edits, their).find(({ start }) => start === their.start)
        ;(isFirst(their, edit) ? first : last).push(their)
      }
    }
    const isBelow = ({ text }: Change) => text.startsWith('\n')
    const own = [...edits.values()]
    const beside = own.filter(edit => !isBelow(edit))
    return applied(this.old, [...first, ...beside, ...closing, ...own.filter(isBelow), ...last, ...moved])
  }
}

/** Where several add something, the first stand first. */
function applied(old: string, changes: readonly Change[]): string {
  let text = ''
  let position = 0
  for (const change of changes.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
    text += old.slice(position, change.start) + change.text
    position = Math.max(position, change.end)
  }
  return (text + old.slice(position)).replace(UNSEEN_MARKS, '')
}
