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
  Math.max(one.start, other.start) < Math.min(one.end, other.end) ||
  isWithin(one, other) ||
  isWithin(other, one)

const FIRST_WORD = /[\p{L}\p{N}]+/u
const LAST_WORD = /[\p{L}\p{N}]+(?=[^\p{L}\p{N}]*$)/u

/** A comment goes where the word beside it went, as when two lines are joined. */
function withUnseenCarried(old: string, theirs: readonly Change[], edits: readonly Change[]): Change[] {
  const carried = [...edits]
  for (const their of theirs) {
    const around = their.text.startsWith(UNSEEN_WORDS) && edits.find(edit => isWithin(their, edit))
    if (!around) continue
    const [above] = LAST_WORD.exec(old.slice(around.start, their.start)) ?? []
    const [word] = above ? [above] : (FIRST_WORD.exec(old.slice(their.end, around.end)) ?? [])
    const index = word ? carried.findIndex(({ text }) => text.includes(word)) : -1
    if (index === -1) continue
    const { text } = carried[index]!
    const place = text.indexOf(word!) + (above?.length ?? 0)
    carried[index] = { ...carried[index]!, text: text.slice(0, place) + their.text + text.slice(place) }
  }
  return carried
}

const TAGS = /<(\/?)(?!(?:br|hr|img|input|source|wbr)\b)[a-z][\w-]*(?:\s[^<>]*)?>/g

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

/** Both make the same of it, or add the blank that waits for more at the end of a line. */
function isPartOf(their: Change, edit: Change, old: string): boolean {
  if (their.start !== edit.start || their.end !== edit.end) return false
  const isLineEnd = their.start === their.end && /^(?:\n|$)/.test(old.slice(their.end, their.end + 1))
  return (
    edit.text === their.text ||
    (isLineEnd && (edit.text.startsWith(their.text) || edit.text.endsWith(their.text)))
  )
}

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
type Keeping = (their: Change, edits: readonly Change[], old: string) => Change | undefined

/** Ours and theirs: backslashes and blanks, fences and indents, numbers, the marks of a heading, tags around lines, the colon of a footnote. */
const FRAMES = [
  /^(?:[ \t\\]|&(?:#32|#9|nbsp);)*\|[ \t\\]*$/,
  /^\n?`{3,}\n?\|\s*$/,
  /^\d+\|\d+$/,
  /^#+ \|$/,
  /^\|\n?(?:=+|-+)\n?$/,
  /^\|<\/?(?:details|div|h[1-6]|p|section|summary)\b[^>]*>$/,
  /^\|:$/,
]

/** Where a text has come to stand, what frames it may say something else. */
const isFrame = ({ end, start, text }: Change, old: string) =>
  FRAMES.some(frame => frame.test(`${old.slice(start, end)}|${text}`))
/** Underscores are no marks beside a letter. */
const isMark = ({ end, start, text }: Change, old: string) => /^[*_]+$/.test(text + old.slice(start, end))
/** In a list or a quote a line may be wrapped, where each is a block it may not. */
function unwrapped(their: Change, old: string): Change {
  const text = their.text.replace(/[ \t]*\n[ \t>]*/g, ' ')
  return { ...their, text: old[their.end] === ' ' ? text.trimEnd() : text }
}

const KEEPINGS: Keeping[] = [
  their => their,
  (their, _, old) => (isFrame(their, old) ? undefined : their),
  (their, _, old) => (isFrame(their, old) || isMark(their, old) ? undefined : their),
  (their, _, old) => (isFrame(their, old) ? undefined : unwrapped(their, old)),
  (their, edits) => (edits.some(edit => isBeside(their, edit)) ? undefined : their),
  (their, edits, old) => (edits.some(edit => isBeside(their, lineOf(old, edit))) ? undefined : their),
  () => undefined,
  // Code has no comments.
  () => undefined,
]

const blanksAround = (text: string) => [/^[ \t]*/.exec(text)![0], /(?<![ \t])[ \t]*$/.exec(text)![0]] as const

/** Blanks beside a mark are no part of it: a word may have come between them. */
function* withBlanksApart(old: string, { end, start, text }: Change): Generator<Change> {
  const [marks, marksNow] = [old.slice(start, end).trim(), text.trim()]
  if (!marks || !marksNow) {
    yield { end, start, text }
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

/** How their text differs from the old one, in its order: what is seen of it, and what isn't. */
function* theirChanges(old: string, written: string): Generator<Change> {
  const seen = changesBetween(old, written.replace(UNSEEN, '')).flatMap(change => [
    ...withBlanksApart(old, change),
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

/** Where what nobody sees goes, if it can't stay. */
interface Goal {
  block?: number
  /** Without the blank before it. */
  isTight?: boolean
  words?: number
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

/** How many tags a text leaves open. */
function openTags(text: string): number {
  let count = 0
  for (const [tag, isClosing] of text.matchAll(TAGS)) if (!tag.endsWith('/>')) count += isClosing ? -1 : 1
  return count
}

interface Merged {
  isKept: boolean
  text: string
}

/**
 * The edited text as they would have written it, in ways of which each keeps less of theirs. The last is our own. With each
 * comes whether all of theirs is kept.
 */
export function* mergeSpelling(old: string, written: string, edited: string): Generator<Merged> {
  const count = openTags(written)
  const others: Merged[] = []
  for (const merged of waysToMerge(old, written, edited)) {
    if (openTags(merged.text) === count) yield merged
    else others.push(merged)
  }
  // Readers bear half of a pair of tags, so that comes last.
  yield* others
  yield { isKept: false, text: edited }
}

function* waysToMerge(old: string, written: string, edited: string): Generator<Merged> {
  const theirs = [...theirChanges(old, written)]
  const edits = changesBetween(old, edited).map(edit => withoutTheirBreak(edit, theirs))
  const places = edits.map(edit => placesOf(old, edit))
  const plainWays =
    edits.length === 1
      ? places[0]!.map(edit => [edit])
      : [edits, places.map(([first]) => first!), places.map(all => all.at(-1)!)]
  const ways = plainWays.map(way => withUnseenCarried(old, theirs, way))
  const isBesideEdit = (their: Change) =>
    nearest(edits, their).some(edit => isBeside(their, aroundLine(old, edit)))
  const lineEnd = lineOf(old, edits.at(-1) ?? { end: 0, start: 0, text: '' }).end
  // What can't stand between two lines that were joined stands behind them.
  const end = old.trimEnd().length
  const isInWay = theirs.some(their => isUnseen(their) && isBesideEdit(their))
  const goals: Goal[] = [{}]
  if (isInWay)
    goals.push({ isTight: true }, { block: lineEnd }, { block: end, isTight: true }, { words: lineEnd })
  for (const [level, keeps] of KEEPINGS.entries()) {
    const isCode = level === KEEPINGS.length - 1
    for (const goal of goals) {
      const tries = (isCode ? plainWays : ways).map(way => {
        let count = 0
        const moved: Change[] = []
        const kept = theirs.flatMap(their => {
          const edits = nearest(way, their)
          if (edits.some(edit => isPartOf(their, edit, old))) return []
          const around = edits.find(edit => isWithin(their, edit))
          const isFree = !around && !edits.some(edit => isOver(their, edit))
          if (!isUnseen(their)) {
            const left = isFree && keeps(their, edits, old)
            if (left && left.text === their.text) count++
            return left ? [left] : []
          }
          const isBlock = their.text.startsWith(UNSEEN_BLOCK)
          // Of what was deleted as a whole, comments within the text go along. Code has none.
          const isGone = around && /\p{L}/u.test(old.slice(around.start, around.end))
          if (!isBlock && (isGone || isCode)) return []
          const place = (isBesideEdit(their) ? goal[isBlock ? 'block' : 'words'] : undefined) ?? their.end
          if (place === their.end) {
            count++
            const isTight = goal.isTight && !isBlock
            return [isTight ? { ...their, text: their.text.replace(/(?<=^.)[ \t]+/, '') } : their]
          }
          const isApart = !isBlock || /^.\s*\n/.test(their.text)
          moved.push({ end: place, start: place, text: isApart ? their.text : `\n\n${their.text}` })
          return []
        })
        return { count, edits: way, kept: [...kept, ...moved] }
      })
      for (const { count, edits, kept } of tries.toSorted((a, b) => b.count - a.count)) {
        const isKept = count === theirs.length
        const opening = kept.filter(isOpening)
        const others = kept.filter(their => !isOpening(their))
        yield { isKept, text: applied(old, [...opening, ...edits, ...others]) }
        yield { isKept, text: applied(old, [...kept, ...edits]) }
      }
    }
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
