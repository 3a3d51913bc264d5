import { decodeEntities } from './html-text.ts'
import { findParts, type Keyed } from './merge-changes.ts'

/** A stretch of our old text, and what stands in its place. */
export interface Change {
  start: number
  end: number
  text: string
  /** It was written elsewhere, and stands behind all that was written here. */
  isMoved?: boolean
  /** It goes along with a word that stands in an edit by now. */
  inside?: { edit: Change; place: number }
}

/** Code between backticks, which may hold a few others. It ends before `end` at the latest. */
export function codeBefore(end: string): string {
  const text = `(?:(?!${end})[^\`])+`
  return `(?<!\`)(\`+)(?!\`)${text}(?:(?!\\1(?!\`))\`+${text}){0,3}(?<!\`)\\1(?!\`)`
}

/** Before a sign that no backslash takes away. Two of them are one that is shown. */
export const UNESCAPED = String.raw`(?<!(?<!\\)\\(?:\\\\)*)`

/** Of a tag, up to its end. "a <b, c > d" has none, and a ">" that begins a line begins a quote. */
export const TAG_REST =
  '(?:\\s+[a-z_:][\\w:.-]*(?:\\s*=\\s*(?:"[^"]*"|\'[^\']*\'|[^\\s"\'=<>`]+))?)*(?:\\s*/|[ \\t]*)>'
const TOKEN = new RegExp(
  `<!-- -->|</?[a-z][\\w-]*${TAG_REST}|&(?:amp|gt|lt|quot|#(?!32;)\\d{2,3});|[\\p{L}\\p{N}]+|[\\s\\S]`,
  'gu',
)

const WORD_CHARACTER = /[\p{L}\p{N}\ud800-\udfff]/u

/** First the words, then the line ends where they are as many: blanks and marks are everywhere. */
function findTokens(
  before: readonly Keyed[],
  after: readonly Keyed[],
  [sign, ...more]: readonly RegExp[] = [WORD_CHARACTER, /\n/],
): (number | undefined)[] {
  if (!sign || before.length === 0) return findParts(before, after)
  const [old, now] = [before, after].map(tokens =>
    [...tokens.keys()].filter(place => sign.test(tokens[place]!.key)),
  ) as [number[], number[]]
  if (sign !== WORD_CHARACTER && old.length !== now.length) return findParts(before, after)
  const words = besideAlike({ after, before, now, old })
  const found: (number | undefined)[] = []
  let start = 0
  for (const [index, place] of [...old, before.length].entries()) {
    const word = index < old.length ? words[index] : now.length
    if (word === undefined) continue
    const next = now[word] ?? after.length
    for (const at of findTokens(before.slice(found.length, place), after.slice(start, next), more)) {
      found.push(at === undefined ? at : start + at)
    }
    if (index < old.length) found.push(next)
    start = next + 1
  }
  return found
}

interface Words {
  after: readonly Keyed[]
  before: readonly Keyed[]
  now: readonly number[]
  old: readonly number[]
}

/** So many signs beside a word are compared. */
const MOST_BESIDE = 6

/** Where a word stands more than once, it is the one that has the same signs beside it. */
function besideAlike({ after, before, now, old }: Words): (number | undefined)[] {
  const words = findParts(
    old.map(place => before[place]!),
    now.map(place => after[place]!),
  )
  const countAlike = (place: number, next: number, step: -1 | 1) => {
    let count = 1
    while (count < MOST_BESIDE && before[place + count * step]?.key === after[next + count * step]?.key)
      count++
    return count
  }
  const alike = (index: number, word: number) =>
    countAlike(old[index]!, now[word]!, -1) + countAlike(old[index]!, now[word]!, 1)
  let below = now.length
  for (const index of [...words.keys()].toReversed()) {
    const word = words[index]
    if (word === undefined) continue
    let best = word
    for (let other = word + 1; other < below; other++) {
      const isSame = after[now[other]!]!.key === before[old[index]!]!.key
      if (isSame && alike(index, other) > alike(index, best)) best = other
    }
    words[index] = best
    below = best
  }
  return words
}

const lineStart = (text: string, place: number) => (place === 0 ? 0 : text.lastIndexOf('\n', place - 1) + 1)

export function changesBetween(old: string, changed: string): Change[] {
  const shorter = Math.min(old.length, changed.length)
  let start = 0
  while (start < shorter && old[start] === changed[start]) start++
  start = lineStart(old, start)
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === changed.at(-1 - end)) end++
  while (end > 0 && old.at(-end) !== '\n') end--
  const tokensOf = (text: string) =>
    (text.slice(start, text.length - end).match(TOKEN) ?? []).map(text => ({
      // In HTML some signs have names or numbers. They are the same signs, written in another way.
      key: decodeEntities(text),
      text,
    }))
  const [before, after] = [tokensOf(old), tokensOf(changed)]
  const changes: Change[] = []
  let [offset, from, next] = [start, start, 0]
  for (const [index, place] of [...findTokens(before, after), after.length].entries()) {
    const { length } = before[index]?.text ?? ''
    if (place !== undefined) {
      const text = after
        .slice(next, place)
        .map(({ text }) => text)
        .join('')
      if (offset > from || text) changes.push(smallest(old, { end: offset, start: from, text }))
      from = offset + length
      next = place + 1
      const now = after[place]?.text ?? ''
      if (now !== old.slice(offset, from)) changes.push({ end: from, start: offset, text: now })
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
  const change = { end: end - last, start: start + first, text: text.slice(first, text.length - last) }
  // Half a tag beside other words tells nothing.
  const isCut = [old.slice(change.start, change.end), change.text].some(part => /[^<]<[^<>]*$/.test(part))
  return isCut ? { end, start, text } : change
}

const MOST_PLACES = 8

const isWithinWord = (text: string, place: number) =>
  WORD_CHARACTER.test(text[place - 1] ?? '') && WORD_CHARACTER.test(text[place] ?? '')

/** "a b" becomes "a x b": the blank may be the one before the new word or the one after it. */
export function placesOf(old: string, change: Change): Change[] {
  const { end, start, text } = change
  if (start < end && text) return [change]
  // What a word goes on with stands behind it, also where "ma" becomes "mama".
  if (start === end && isWithinWord((old[start - 1] ?? ' ') + text[0], 1)) return [change]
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
  return places.filter(
    place => place === change || !(isWithinWord(old, place.start) || isWithinWord(old, place.end)),
  )
}

/** Lines go as a whole. */
export const areLines = (old: string, { end, start, text }: Change) =>
  start < end && !text && start === lineStart(old, start) && end === lineStart(old, end)

/** All that stands in a line. */
export const isLineGone = (old: string, edit: Change) => {
  const { end, start } = lineOf(old, edit)
  return start < end && start === edit.start && end === edit.end && !edit.text
}

export const isWithin = (inner: Change, outer: Change) =>
  outer.start < outer.end &&
  outer.start <= inner.start &&
  inner.end <= outer.end &&
  !(inner.start === inner.end && (inner.start === outer.start || inner.start === outer.end))

export const isOver = (one: Change, other: Change) =>
  Math.max(one.start, other.start) < Math.min(one.end, other.end) ||
  isWithin(one, other) ||
  isWithin(other, one)

export const isBeside = (one: Change, other: Change) => one.start <= other.end && other.start <= one.end

/** Of the edits, which stand in their order, those that one of theirs touches, and the next on either side. */
export function nearest(edits: readonly Change[], their: Change): readonly Change[] {
  let [low, high] = [0, edits.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (edits[middle]!.end < their.start) low = middle + 1
    else high = middle
  }
  while (high < edits.length && edits[high]!.start <= their.end) high++
  return edits.slice(Math.max(0, low - 1), high + 1)
}

export const lineOf = (old: string, { end, start }: Change): Change => ({
  end: (old.indexOf('\n', end) + 1 || old.length + 1) - 1,
  start: lineStart(old, start),
  text: '',
})

/** With the blank lines beside it. */
export function aroundLine(old: string, edit: Change): Change {
  const { end, start, text } = lineOf(old, edit)
  return { end: end + 2, start: start - 2, text }
}

/** Where several add something, the first stand first. */
export function applied(old: string, changes: readonly Change[]): string {
  let text = ''
  let position = 0
  for (const change of changes.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
    text += old.slice(position, change.start) + change.text
    position = Math.max(position, change.end)
  }
  return text + old.slice(position)
}
