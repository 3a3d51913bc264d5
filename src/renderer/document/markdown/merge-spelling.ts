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
}

/** What no block shows stands between these. Markdown's readers know neither. */
const UNSEEN_START = '\ufdee'
const UNSEEN_END = '\ufdef'
const UNSEEN_MARKS = /[\ufdee\ufdef]/g

export const asUnseen = (text: string) => UNSEEN_START + text + UNSEEN_END

const UNSEEN = /\ufdee[^\ufdef]*\ufdef/g
const HIDDEN = new RegExp(`${UNSEEN.source}|<!--[\\s\\S]*?-->|<a [^<>]*></a>`, 'g')
const TOKEN = new RegExp(`${HIDDEN.source}|[\\p{L}\\p{N}]+|[\\s\\S]`, 'gu')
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
  for (const [index, place] of [...old, before.length].entries()) {
    const word = index < old.length ? words[index] : now.length
    if (word === undefined) continue
    const next = now[word] ?? after.length
    const [from, start] = [found.length, (found.findLast(known => known !== undefined) ?? -1) + 1]
    found.push(
      ...findParts(before.slice(from, place), after.slice(start, next)).map(at =>
        at === undefined ? at : start + at,
      ),
    )
    if (index < old.length) found.push(next)
  }
  return found
}

function changesBetween(old: string, changed: string): Change[] {
  const shorter = Math.min(old.length, changed.length)
  let start = 0
  while (start < shorter && old[start] === changed[start]) start++
  while (start > 0 && WORD_CHARACTER.test(old[start - 1]!)) start--
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === changed.at(-1 - end)) end++
  while (end > 0 && WORD_CHARACTER.test(old.at(-end)!)) end--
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
function placesOf(old: string, { end, start, text }: Change): Change[] {
  const places = [{ end, start, text }]
  if (start < end && text) return places
  const isFull = () => places.length >= MOST_PLACES
  const isDeleted = start < end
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
  return places
}

const isWithin = (inner: Change, outer: Change) =>
  outer.start < outer.end &&
  outer.start <= inner.start &&
  inner.end <= outer.end &&
  !(inner.start === inner.end && (inner.start === outer.start || inner.start === outer.end))

const isOver = (one: Change, other: Change) =>
  (one.start < other.end &&
    other.start < one.end &&
    Math.max(one.start, other.start) < Math.min(one.end, other.end)) ||
  isWithin(one, other) ||
  isWithin(other, one)

const isBeside = (one: Change, other: Change) => one.start <= other.end && other.start <= one.end

/** Both make the same of it, or add the blank that waits for more at the end of a line. */
function isPartOf(their: Change, edit: Change, old: string): boolean {
  if (their.start !== edit.start || their.end !== edit.end) return false
  const isLineEnd = their.start === their.end && /^(?:\n|$)/.test(old.slice(their.end, their.end + 1))
  return (
    edit.text === their.text ||
    (isLineEnd && (edit.text.startsWith(their.text) || edit.text.endsWith(their.text)))
  )
}

/** Of what was deleted as a whole, comments within the text go along. */
const hiddenIn = (text: string, isDeleted: boolean) =>
  (text.match(isDeleted ? UNSEEN : HIDDEN) ?? []).join('')

const lineOf = (old: string, { end, start }: Change): Change => ({
  end: (old.indexOf('\n', end) + 1 || old.length + 1) - 1,
  start: old.lastIndexOf('\n', start - 1) + 1,
  text: '',
})

/** With the blank lines beside it. */
function aroundLine(old: string, edit: Change): Change {
  const { end, start, text } = lineOf(old, edit)
  return { end: end + 2, start: start - 2, text }
}

/** What is left of their way of writing, where not all of it can stay. */
type Keeping = (their: Change, edits: readonly Change[], old: string) => boolean

/** Ours and theirs: backslashes and blanks, fences and indents, numbers, the two ways to mark a heading. */
const FRAMES = [
  /^(?:[ \t\\]|&(?:#32|#9|nbsp);)*\|[ \t\\]*$/,
  /^\n?`{3,}\n?\|\s*$/,
  /^\d+\|\d+$/,
  /^#+ \|$/,
  /^\|\n(?:=+|-+)$/,
]

/** Where a text has come to stand, what frames it may say something else. */
const isPlain: Keeping = ({ end, start, text }, _, old) =>
  !FRAMES.some(frame => frame.test(`${old.slice(start, end)}|${text}`))
/** Underscores are no marks beside a letter. */
const isNoMark: Keeping = ({ end, start, text }, _, old) => !/^[*_]+$/.test(text + old.slice(start, end))
/** In a list or a quote a line may be wrapped, where each is a block it may not. */
const isLine: Keeping = ({ text }) => !text.includes('\n')

const KEEPINGS: Keeping[] = [
  () => true,
  isPlain,
  (...their) => isPlain(...their) && isNoMark(...their),
  (...their) => isPlain(...their) && isLine(...their),
  (their, edits) => !edits.some(edit => isBeside(their, edit)),
  (their, edits, old) => !edits.some(edit => isBeside(their, lineOf(old, edit))),
  () => false,
  // Code has no comments.
  () => false,
]

/** What no block shows, where it stands in the old text. */
function* unseenIn(written: string, seen: readonly Change[]): Generator<Change> {
  let length = 0
  for (const { 0: text, index } of written.matchAll(UNSEEN)) {
    const offset = index - length
    let place = offset
    for (const change of seen) {
      if (change.start >= place) break
      place = Math.max(change.end, place + change.end - change.start - change.text.length)
    }
    yield { end: place, start: place, text }
    length += text.length
  }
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

/**
 * The edited text as they would have written it, in ways of which each keeps less of theirs. The last is our own. With each
 * comes whether all of theirs is kept.
 */
export function* mergeSpelling(
  old: string,
  written: string,
  edited: string,
): Generator<{ isKept: boolean; text: string }> {
  const seen = changesBetween(old, written.replace(UNSEEN, ''))
  const theirs = [
    ...seen.map(change => (hiddenIn(change.text, false) ? placesOf(old, change)[0]! : change)),
    ...unseenIn(written, seen),
  ]
  const edits = changesBetween(old, edited).map(edit => withoutTheirBreak(edit, theirs))
  const places = edits.map(edit => placesOf(old, edit))
  const ways =
    edits.length === 1
      ? places[0]!.map(edit => [edit])
      : [edits, places.map(([first]) => first!), places.map(all => all.at(-1)!)]
  const isBesideEdit = (their: Change) => edits.some(edit => isBeside(their, aroundLine(old, edit)))
  const lineEnd = lineOf(old, edits.at(-1) ?? { end: 0, start: 0, text: '' }).end
  // What can't stand between two lines that were joined stands behind them.
  const goals = theirs.some(their => hiddenIn(their.text, false) && isBesideEdit(their))
    ? [undefined, lineEnd, old.trimEnd().length]
    : [undefined]
  for (const [level, keeps] of KEEPINGS.entries()) {
    for (const goal of goals) {
      const tries = ways.map(edits => {
        let count = 0
        const kept = theirs.flatMap(their => {
          if (edits.some(edit => isPartOf(their, edit, old))) return []
          const isUnseen = their.text.startsWith(UNSEEN_START)
          const around = edits.find(edit => isWithin(their, edit))
          const isGone = around !== undefined && /\S/.test(old.slice(around.start, around.end))
          const isFree = !around && !edits.some(edit => isOver(their, edit))
          // A comment within a line stays with that.
          const near = isUnseen ? goal : goal && lineEnd
          const place = (isBesideEdit(their) ? near : undefined) ?? their.end
          if (isFree && (isUnseen ? place === their.end : keeps(their, edits, old))) {
            count++
            return [their]
          }
          const text = hiddenIn(their.text, isGone || level === KEEPINGS.length - 1)
          return text ? [{ end: place, start: place, text }] : []
        })
        return { count, edits, kept }
      })
      for (const { count, edits, kept } of tries.toSorted((a, b) => b.count - a.count)) {
        const isKept = count === theirs.length
        yield { isKept, text: applied(old, edits, kept) }
        yield { isKept, text: applied(old, kept, edits) }
      }
    }
  }
  yield { isKept: false, text: edited }
}

/** Where both add something, the first stand first. */
function applied(old: string, first: readonly Change[], second: readonly Change[]): string {
  const changes = [...first, ...second].toSorted((a, b) => a.start - b.start || a.end - b.end)
  let text = ''
  let position = 0
  for (const change of changes) {
    text += old.slice(position, change.start) + change.text
    position = Math.max(position, change.end)
  }
  return (text + old.slice(position)).replace(UNSEEN_MARKS, '')
}
