import { type Fence, fenceOfLanguage } from '../blocks/block-kinds.ts'
import {
  bothVersions,
  findAlike,
  findParts,
  type Keyed,
  mergeChanges,
  stretches,
  type Versions,
} from './merge-changes.ts'

/** A line with something in it: a paragraph, a row of a table, an item, a line of code. */
interface Line extends Keyed {
  /** The line that it was written below, and what stands between them: blanks, the line end and blank lines. */
  above?: Line
  gap: string
  /** What stands between it and the next line. */
  gapBelow?: string
  /** The same line as either has it, once both are put together. */
  versions?: readonly Line[]
  /** As it stands there by now, where only its number is another one. */
  numbered?: string
  /** Of a block that is written in a way of its own, which stands here with all its lines. */
  fence?: Fence
}

const LINE = /[^\n]*(?:\n|$)/y
/** Behind the marks that begin one stand its language and more, as in "```js title=x". */
const FENCE = /^[ \t>]*(`{3,}|~{3,})([^`]*)$/

/** What Markdown has no place for stands below a text, and holds for no other one. */
const TRAILERS = /(?:<!-- corvana-document-[\w-]+:\S+ -->\s*)+$/

/** Ends every text, so that its last line end has a place, too. */
const END = 'end of the text'

/**
 * The text that comes out when two people have changed one: each line as the one who touched it left it, and of a line
 * that both have changed each word, unless `mergeLine` says otherwise. Where that can't be told both versions stay. Without
 * a base it is mine, with the lines of theirs that it has none for.
 */
export function mergeTexts(
  base: string | undefined,
  mine: string,
  theirs: string,
  mergeLine: MergeLine = mergeWords,
): string {
  if (mine === base || mine === theirs) return theirs
  if (theirs === base) return mine
  // A byte order mark belongs to the file, not to its first line.
  const [mark] = /^\ufeff?/.exec(theirs)!
  const read = (text: string) => linesOf(text.replace(/^\ufeff/, '').replace(TRAILERS, ''))
  const [ours, others] = [read(mine), read(theirs)]
  const before = base === undefined ? sharedLines(ours, others) : read(base)
  takeNumbersOf(before, ours, others)
  takeNumbersOf(before, others, ours)
  const settle = (versions: Versions<Line>) => mergeLines(versions, mergeLine)
  // How a text ends says nothing where there is none.
  const lines =
    ours.length === 1
      ? others
      : mergeChanges(before, ours, others, { keep: others.length === 1 ? undefined : keepLine, settle })
  return mark + lines.map((line, index) => gapOf(line, lines[index - 1]) + textOf(line)).join('')
}

/** Those of theirs that mine have, if only in other words, or have another line for. */
function sharedLines(mine: readonly Line[], theirs: readonly Line[]): Line[] {
  const shared: Line[] = []
  for (const { from, index, next, place } of stretches(findParts(theirs, mine), mine.length)) {
    const lines = theirs.slice(from, index)
    const alike = findAlike(lines, mine.slice(next, place), textWordsOf, isStill)
    let others = place - next - alike.filter(line => line !== undefined).length
    shared.push(...lines.filter((_, line) => alike[line] !== undefined || others-- > 0))
    shared.push(...theirs.slice(index, index + 1))
  }
  return shared.map(line => ({ ...line }))
}

function keepLine(old: Line, own: Line, other: Line): Line[] {
  const { above, gap } = own.gap === old.gap ? other : own
  return [{ ...own, above, gap, versions: [own, other] }]
}

const textOf = ({ key, numbered = key }: Line) => (key === END ? '' : numbered)

/** With what stands before it. */
const NUMBER = /^[ >]*\d+(?=[.)](?:\s|$))/

/**
 * An item has another number as soon as one comes above it. Its text is the same, and whoever has changed that has changed
 * this item.
 */
function takeNumbersOf(old: readonly Line[], changed: readonly Line[], others: readonly Line[]): void {
  const places = findParts(old.map(itemText), changed.map(itemText))
  const numbers = new Map<string, number[]>()
  for (const [place, { key }] of others.entries()) {
    const [number] = NUMBER.exec(key) ?? []
    const known = numbers.get(number ?? '')
    if (known) known.push(place)
    else if (number) numbers.set(number, [place])
  }
  for (const [index, { key }] of old.entries()) {
    const line = changed[places[index] ?? -1]
    if (!line || line.key === key) continue
    const [before, now] = [key, line.key].map(text => NUMBER.exec(text)![0])
    line.numbered = line.key
    line.key = key
    const distanceOf = (place: number) => Math.abs(place - index)
    const [same] = (numbers.get(before!) ?? []).toSorted((one, other) => distanceOf(one) - distanceOf(other))
    const theirs = others[same ?? -1]
    if (theirs && theirs.key !== key) theirs.numbered = now + theirs.key.slice(before!.length)
  }
}

/** Below another line than the one that it was written below, it stands as far apart as both of them did. */
function gapOf({ above, gap, key }: Line, now: Line | undefined): string {
  if (key === END || now?.key === above?.key || now?.versions?.includes(above!)) return gap
  if (!now) return gap.slice(gap.lastIndexOf('\n') + 1)
  const gaps = [above && gap, now.gapBelow].filter(known => known !== undefined)
  return gaps.toSorted((one, other) => other.length - one.length)[0] ?? '\n\n'
}

function linesOf(text: string): Line[] {
  const lines: Line[] = []
  let gap = ''
  let code: { fence: Fence | undefined; marks: string } | undefined
  for (LINE.lastIndex = 0; LINE.lastIndex < text.length; ) {
    const [whole] = LINE.exec(text)!
    const line = whole.trimEnd()
    const end = whole.slice(line.length)
    const last = lines.at(-1)
    const [, marks, info = ''] = FENCE.exec(line) ?? []
    const isEnd = code !== undefined && info === '' && marks?.startsWith(code.marks)
    if (code?.fence && last) {
      last.key += gap + line
    } else if (line === '') {
      gap += end
      continue
    } else {
      if (!code && marks) code = { fence: fenceOfLanguage(info.trim().split(/\s/)[0]!), marks }
      lines.push({ above: last, fence: code?.fence, gap, key: line })
      if (last) last.gapBelow = gap
    }
    if (isEnd) code = undefined
    gap = end
  }
  return [...lines, { gap, key: END }]
}

/** What becomes of lines that both have changed: of those that both still have, each word is looked at. */
function mergeLines(versions: Versions<Line>, mergeLine: MergeLine): readonly Line[] {
  const { base, mine, theirs } = versions
  const lines = [...base, ...mine, ...theirs]
  if (lines.length === 3 && lines.every(({ fence }) => fence))
    return mergeFences(versions) ?? bothVersions(versions)
  if (lines.some(({ fence, key }) => fence || key === END)) return bothVersions(versions)
  // Who has only divided or joined lines has written nothing that could be lost.
  if (base.length !== mine.length && hasSameWords(base, mine)) return theirs
  if (base.length !== theirs.length && hasSameWords(base, theirs)) return mine
  const [own, others] = [mine, theirs].map(changed => findAlike(base, changed, textWordsOf, isStill))
  const named = (changed: readonly Line[], places: readonly (number | undefined)[]): NamedLine[] => {
    const shared = places.map((place, index) =>
      own![index] === undefined || others![index] === undefined ? undefined : place,
    )
    const names = new Map(shared.map((place, index) => [place, `line ${index}`]))
    return changed.map((line, place) => ({ ...line, key: names.get(place) ?? line.key, line }))
  }
  const isMine = new Set(mine)
  const merged = mergeChanges(named(base, [...base.keys()]), named(mine, own!), named(theirs, others!), {
    keep: ({ line: old }, { line: one }, { line: other }) =>
      (isMine.has(one) ? mergeLine(old, one, other) : mergeLine(old, other, one)).map(line => ({
        ...line,
        line,
      })),
    settle: mergeLine === keepMine ? inPlace : bothVersions,
  })
  return merged.map(({ line }) => line)
}

/** Both versions, each of my lines where it stands in mine: below a title that is another one by now. */
function inPlace(versions: Versions<NamedLine>): NamedLine[] {
  const { mine, theirs } = versions
  const own = new Set(mine)
  const both = bothVersions(versions)
  const lines = both.filter(line => !own.has(line))
  for (const line of both.filter(line => own.has(line))) lines.splice(mine.indexOf(line), 0, line)
  return theirs.length > 1 ? lines : both
}

interface NamedLine extends Line {
  line: Line
}

/** Stands for the blank between two words that different people have written in one place. */
const JOINT = '\ufdd0'
/** An address has no room for two. */
const ADDRESS_WITH_JOINT = /(?:\]\([^)]*|\]:\s*\S*|:\/\/\S*|<[^>]*)\ufdd0/

/** Who has written on from what the other has there, has that already. */
const goesOn = (long: readonly Keyed[], short: readonly Keyed[]) =>
  long
    .map(({ key }) => key)
    .join('')
    .startsWith(short.map(({ key }) => key).join(''))

/** What comes out of a line that both may have changed. */
type MergeLine = (old: Line, own: Line, other: Line) => Line[]

/** For agents, which can be told: a line in which its user has written since is as he has it. */
export const keepMine: MergeLine = (old, own, other) => [
  own.key === old.key ? other : { ...own, versions: [own, other] },
]

/** Whether a text says no more and no less than what somebody has written. */
export function hasSameLines(text: string, written: string): boolean {
  const [lines, others] = [text, written].map(linesOf)
  return lines!.length === others!.length && lines!.every(({ key }, place) => key === others![place]!.key)
}

function mergeWords(old: Line, own: Line, other: Line): Line[] {
  let isClear = true
  const [base, mine, theirs] = [old, own, other].map(partsOf)
  const parts = mergeChanges(base!, mine!, theirs!, {
    settle(added) {
      if (goesOn(added.mine, added.theirs)) return added.mine
      if (goesOn(added.theirs, added.mine)) return added.theirs
      if (added.base.length > 1) isClear = false
      return [...added.mine, ...added.theirs]
    },
  })
  const isJoint = (index: number) => index > 0 && [parts[index - 1]!, parts[index]!].every(isWord)
  const key = parts.map((part, index) => (isJoint(index) ? JOINT : '') + part.key).join('')
  if (!isClear || ADDRESS_WITH_JOINT.test(key)) return [own, other]
  return [{ ...own, key: key.replaceAll(JOINT, ' '), numbered: undefined, versions: [own, other] }]
}

function mergeFences({ base, mine, theirs }: Versions<Line>): readonly Line[] | undefined {
  const [old, own, other] = [base, mine, theirs].map(([line]) =>
    /^([^\n]*\n)(.*)(\n[^\n]*)$/s.exec(line!.key),
  )
  const { fence } = mine[0]!
  if (!old || !own || !other || theirs[0]!.fence !== fence) return undefined
  const text = fence?.merge?.({ base: old[2]!, mine: own[2]!, theirs: other[2]! })
  return text === undefined ? undefined : [{ ...mine[0]!, key: own[1]! + text.trimEnd() + own[3]! }]
}

const isWord = ({ key }: Keyed) => /^[\p{L}\p{N}]/u.test(key)
const partsOf = ({ key }: Line): Keyed[] => (key.match(/[\p{L}\p{N}]+|\s+|./gu) ?? []).map(key => ({ key }))
const wordsOf = ({ key }: Line): string[] => key.replace(/&#?\w+;/g, ' ').match(/[\p{L}\p{N}]+/gu) ?? []
/** An item is known by its text: its number follows from the items above it. */
const itemText = ({ key }: Line): Keyed => ({ key: key.replace(NUMBER, number => number.replace(/\d+/, '')) })
const textWordsOf = (line: Line) => wordsOf({ ...line, ...itemText(line) })

const hasSameWords = (some: readonly Line[], others: readonly Line[]) =>
  some.flatMap(wordsOf).join(' ') === others.flatMap(wordsOf).join(' ')

/** Most words stand there still, if only in one that goes on. Else it is another text, in which the old one has no place. */
function isStill(old: Line, changed: Line): boolean {
  // An item that is empty, and no other one.
  if (textWordsOf(old).length === 0) return textWordsOf(changed).length === 0
  if (changed.key.startsWith(old.key)) return true
  const [words, others] = [old, changed].map(line => wordsOf(line).map(key => ({ key })))
  const found = findParts(words!, others!).filter(place => place !== undefined)
  return found.length > 0 && found.length * 2 >= words!.length
}
