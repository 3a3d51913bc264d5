import { type Change, changesBetween, codeBefore, UNESCAPED } from './text-changes.ts'

/** What nobody sees stands between these: blocks of their own, or comments and anchors within a line. No text has them. */
export const [UNSEEN_BLOCK, UNSEEN_WORDS, UNSEEN_END] = ['\ufded', '\ufdee', '\ufdef']

const UNSEEN = /[\ufded\ufdee][^\ufdef]*\ufdef/g

export const UNSEEN_MARKS = /[\ufded-\ufdef]/g

export const asUnseen = (text: string) => UNSEEN_BLOCK + text + UNSEEN_END

export const unseenIn = (text: string) => (text.match(UNSEEN) ?? []).join('').replace(UNSEEN_MARKS, '')

const ANCHOR = '<a [^<>]*></a>'
const ANCHOR_OR_COMMENT = `(?:${UNESCAPED}<!--(?:(?!-->)[\\s\\S])*-->|${ANCHOR})`

/** In code they are words. */
const CODE = codeBefore('\\n')

/**
 * At the end of a line the blanks before it are unseen, too, and behind its marks those that follow it. Only where a tag
 * begins is it worth to look back for these.
 */
const withBlanks = (unseen: string) =>
  new RegExp(
    `${CODE}|(?:[ \\t]*${unseen})+(?=[ \\t]*(?:\\n|$))|(?=<)(?<=^[^\\p{L}<\\n]*)${unseen}[ \\t]*|${unseen}`,
    'gmu',
  )
const [WORDS_UNSEEN, ANCHORS_UNSEEN] = [withBlanks(ANCHOR_OR_COMMENT), withBlanks(ANCHOR)]

export function withUnseenMarked(text: string): string {
  // Below the last comment that ends, each one would be looked for to the end of the text.
  const last = text.lastIndexOf('-->')
  const end = last === -1 ? 0 : text.indexOf('\n', last) + 1 || text.length
  const marked = (words: string, code?: string) => (code ? words : UNSEEN_WORDS + words + UNSEEN_END)
  return text.slice(0, end).replace(WORDS_UNSEEN, marked) + text.slice(end).replace(ANCHORS_UNSEEN, marked)
}

export const isUnseen = ({ text }: Change) => text.startsWith(UNSEEN_BLOCK) || text.startsWith(UNSEEN_WORDS)

/** Also the marks of a quote's lines. In HTML theirs is a sign like others, which we write as "&gt;". */
const blanksAround = (text: string, isSign = false) =>
  [(isSign ? /^\s*/ : /^(?:\s|>(?!\S))*/).exec(text)![0], /(?<!\s)(?:\s|(?<=\n)>)*$/.exec(text)![0]] as const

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
  const [aboveNow, belowNow] = blanksAround(text, marks.startsWith('&gt;'))
  const [from, to] = [start + above.length, end - below.length]
  if (above && above !== aboveNow) yield { end: from, start, text: aboveNow }
  // One that only they have belongs to what it sets apart, such as the title of a link.
  yield { end: to, start: from, text: text.slice(above ? aboveNow.length : 0, text.length - belowNow.length) }
  if (below !== belowNow) yield { end, start: to, text: belowNow }
}

const ROW_END = /(?<=\S)(?:[ \t]*(?<!\\)\|)+[ \t]*$/

/** The end of a row that they leave out is no part of the word before it, and a backslash belongs to the sign behind it. */
function* withSignsApart(old: string, { end, start, text }: Change): Generator<Change> {
  const isEscaping = start < end && /(?<!\\)\\$/.test(text) && /^[!-/:-@[-`{-~]/.test(old.slice(end, end + 1))
  const words = isEscaping ? text.slice(0, -1) : text
  const ours = old.slice(start, end)
  const rowEnd = (words || ours[0] === '\\') && !words.includes('|') ? ROW_END.exec(ours) : null
  const wordEnd = rowEnd ? start + rowEnd.index : end
  yield { end: wordEnd, start, text: words }
  if (wordEnd < end) yield { end, start: wordEnd, text: '' }
  if (isEscaping) yield { end, start: end, text: '\\' }
}

const TAG_AT_END = /^([^<>]*)(<[a-z][^<>]*>)$/i
const TAG_AT_START = /^(<\/[a-z][^<>]*>)([^<>]*)$/i
/** What a tag alone stands in place of says the same: another one, or the marks of a style. */
const isInPlaceOfTag = (ours: string, besideTag: string | undefined) =>
  ours.includes('<') || (!besideTag && /^[*_~`]+$/.test(ours))

/** A tag beside a blank that they have in place of ours stands whatever becomes of the blank. */
function* withTagsApart(old: string, change: Change): Generator<Change> {
  const { end, start, text } = change
  const ours = old.slice(start, end)
  const [, above = ours, opening = ''] = TAG_AT_END.exec(ours) ?? []
  const [, words, theirOpening] = TAG_AT_END.exec(text) ?? []
  if (theirOpening && above && !isInPlaceOfTag(above, words)) {
    const place = end - opening.length
    yield { end: place, start, text: words! }
    yield { end, start: place, text: theirOpening }
    return
  }
  const [, closing = '', below = ours] = TAG_AT_START.exec(ours) ?? []
  const [, theirClosing, others] = TAG_AT_START.exec(text) ?? []
  if (theirClosing && below && !isInPlaceOfTag(below, others)) {
    const place = start + closing.length
    yield { end: place, start, text: theirClosing }
    yield { end, start: place, text: others! }
    return
  }
  yield change
}

/** A closing tag or a break belongs to the line above it, not to the line ends behind that. */
function closingAbove(old: string, change: Change): Change {
  let { end, start, text } = change
  if (start !== end || !/^<(?:\/|br\b)/.test(text)) return change
  while (/\s/.test(old[start - 1] ?? '') && old[start - 1] === text.at(-1)) {
    text = text.at(-1) + text.slice(0, -1)
    end = --start
  }
  return { end, start, text }
}

/** Of "# #1" it is the first sign that they do without: it makes a heading of the line. */
function fromLineStart(old: string, change: Change): Change {
  let { end, start } = change
  if (change.text) return change
  while (start > 0 && old[start - 1] !== '\n' && old[start - 1] === old[end - 1]) {
    start--
    end--
  }
  return start === 0 || old[start - 1] === '\n' ? { ...change, end, start } : change
}

/** How their text differs from the old one, in its order: what is seen of it, and what isn't. */
export function* theirChanges(old: string, written: string): Generator<Change> {
  const seen = changesBetween(old, written.replace(UNSEEN, ''))
    .map(change => fromLineStart(old, closingAbove(old, change)))
    .flatMap(change => [...withTagsApart(old, change)])
    .flatMap(change => [...withSignsApart(old, change)])
    .flatMap(change => [...withBlanksApart(old, change)])
  /** How much longer theirs is up to here, and how much of it isn't seen. */
  let [shift, length] = [0, 0]
  let next = seen.shift()
  for (const { 0: text, index } of written.matchAll(UNSEEN)) {
    const offset = index - length
    length += text.length
    let place = offset - shift
    // Below code that they have without fences, the fence that we write stands above it.
    const isAbove = ({ end, start, text: added }: Change) =>
      start + shift < offset ||
      (start + shift === offset &&
        !added &&
        text.startsWith(UNSEEN_BLOCK) &&
        /^\s*(?:`{3}|~{3})/.test(old.slice(start, end)))
    while (next && isAbove(next)) {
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
