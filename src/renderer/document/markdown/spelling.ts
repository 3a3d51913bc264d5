import { changedPart } from '../../../shared/changed-part.ts'
import { BLOCK_TAGS, decodeEntities, readHtmlTag } from './html-text.ts'
import { findAlike, findParts, mergeChanges } from './merge-changes.ts'
import { COMMENT, TAG } from './unseen-marks.ts'

/**
 * People write the same thing in many ways: other marks, wrapped lines, comments, columns in line. So what was edited is put
 * together from three texts: as we write it without the edit, as we write it with it, and as they have written it.
 */

/** Where the line of an item is wrapped. */
const WRAP = '\\n[ \\t]+(?!(?:[-+*>]|\\d+[.)])?\\s)'
const TOKEN = new RegExp(`${COMMENT}|${TAG}|&#?\\w+;|[\\p{L}\\p{N}]+|${WRAP}|[\\s\\S]`, 'giu')
/** In HTML some signs have names or numbers, and a wrap is a blank. They are the same signs, written in another way. */
const tokensOf = (text: string) =>
  (text.match(TOKEN) ?? []).map(text => ({
    key: /^\n[ \t]/.test(text) ? ' ' : decodeEntities(text),
    text,
  }))
type Token = ReturnType<typeof tokensOf>[number]
const joined = (tokens: readonly Token[]) => tokens.map(({ text }) => text).join('')

/** A mark of theirs that begins something stands before what was typed there, all others behind it. */
const isOpening = (theirs: string) => /^\s*<[a-z]/i.test(theirs)

const LONGEST_WORD = 100

/** Two words that have become one, or that have only a tag between them, are still two for them. */
function cutWords(text: string, places: readonly number[], theirs: string): string[] {
  const isWithin = (place: number) => {
    const [above] = /[\p{L}\p{N}]*$/u.exec(text.slice(Math.max(0, place - LONGEST_WORD), place))!
    const [below] = /^[\p{L}\p{N}]*/u.exec(text.slice(place, place + LONGEST_WORD))!
    return above !== '' && below !== '' && !theirs.includes(above + below)
  }
  const cuts = [0, ...places.filter(isWithin), text.length]
  return cuts.slice(1).map((end, index) => text.slice(cuts[index], end))
}

/** What makes a heading or an item of a line stands before most tags, but never before one of these. */
const isBlock = (theirs: string) => BLOCK_TAGS.has(readHtmlTag(theirs.trimStart())?.name ?? '')

/**
 * What `edited` has made of `ours`, as they have written it. Of "a b" that became "a x b" the blank may be the one before the
 * new word or the one behind it, and what both have added at one place can stand in either order. So there are several, and
 * each may say something else: it has to be read.
 */
export function* inTheirSpelling(ours: string, edited: string, theirs: string): Generator<string> {
  const { end, oldEnd, start } = changedPart(ours, edited)
  const texts = [
    cutWords(ours, [start, oldEnd], theirs).flatMap(tokensOf),
    cutWords(edited, [start, end], theirs).flatMap(tokensOf),
    tokensOf(theirs),
  ]
  for (const { isFirst, isFromEnd, staysAround } of [
    { isFirst: isOpening, isFromEnd: true },
    { isFirst: isBlock, isFromEnd: false },
    // Tags around words that go may hold others, too.
    { isFirst: isOpening, isFromEnd: true, staysAround: true },
  ]) {
    const turned = (tokens: readonly Token[]) => (isFromEnd ? tokens.toReversed() : tokens)
    const [base, mine, others] = texts.map(turned) as [Token[], Token[], Token[]]
    const merged = mergeChanges(base, mine, others, {
      keep: (old, changed, other) => [changed.text === old.text ? other : changed],
      settle({ base, mine, theirs }) {
        if (base.length > 0)
          return staysAround ? [...mine, ...theirs.filter(({ key }) => /^[<\s]/.test(key))] : mine
        return isFirst(joined(turned(theirs))) === isFromEnd ? [...mine, ...theirs] : [...theirs, ...mine]
      },
    })
    yield joined(turned(merged))
  }
}

/** Lines that were edited in our marks, and all others as they were. */
export function lineByLine(ours: string, edited: string, theirs: string): string {
  const [base, mine, others] = [ours, edited, theirs].map(text => text.split('\n').map(key => ({ key }))) as [
    Token[],
    Token[],
    Token[],
  ]
  const wordsOf = ({ key }: Token) => key.match(/[\p{L}\p{N}]+/gu) ?? []
  const alike = findAlike(
    base,
    others,
    wordsOf,
    (one, other) => wordsOf(one).length > 0 === wordsOf(other).length > 0,
  )
  const lines = [...mine]
  for (const [index, place] of findParts(base, mine).entries()) {
    const their = others[alike[index] ?? -1]
    if (place !== undefined && their) lines[place] = their
  }
  return lines.map(({ key }) => key).join('\n')
}
