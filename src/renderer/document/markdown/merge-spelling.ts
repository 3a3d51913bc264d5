import { BLOCK_TAGS, readHtmlTag } from './html-text.ts'
import {
  applied,
  areLines,
  aroundLine,
  type Change,
  changesBetween,
  codeBefore,
  isBeside,
  isLineGone,
  isOver,
  isWithin,
  lineOf,
  nearest,
  placesOf,
  TAG_REST,
  UNESCAPED,
} from './text-changes.ts'
import { isUnseen, theirChanges, UNSEEN_BLOCK, UNSEEN_MARKS, UNSEEN_WORDS } from './their-changes.ts'

/**
 * People write the same thing in many ways: other marks, wrapped lines, comments, columns in line. How their text differs
 * from ours and what was edited are two changes of one text: ours, as it was before the edit. Both are made in it.
 */

const TAGS = new RegExp(
  `${UNESCAPED}<(/?)(?!(?:br|hr|img|input|source|wbr)\\b)([a-z][\\w-]*)${TAG_REST}`,
  'g',
)

/** A closing tag, or the line below a heading. */
const LINE_END = /^\s*<\/|^\n(?:=+|-+)$/

const TAG_ALONE = /^.\s*<\/?[a-z][\w-]*(?:\s[^<>]*)?>\s*.$/

const FENCES = /^([ \t>]*)(`{3,}(?![^\n]*`)|~{3,})([^\n]*)/gm

/** What is added begins what it holds. */
const isOpening = ({ text }: Change) => text.search(TAGS) === 0 && !text.startsWith('</')

/** Both make the same of it, or add the blanks that wait for more at the end of a line. */
function isPartOf(their: Change, edit: Change, old: string): boolean {
  const isAt = ({ end, start, text }: Change) =>
    start === edit.start && end === edit.end && text === edit.text
  if (placesOf(old, their).some(isAt)) return true
  if (their.start !== edit.start || their.end !== edit.end) return false
  const isLineEnd = their.start === their.end && /^(?:\n|$)/.test(old.slice(their.end, their.end + 1))
  const isWaiting = isLineEnd && /^[ \t]+$/.test(their.text) && /^\s/.test(edit.text)
  return isWaiting || (isLineEnd && edit.text.endsWith(their.text))
}

/** Words that are the label of their own address need one beside them once they are others. */
function labelBefore(old: string, { end, start, text }: Change): string | undefined {
  const isOwnLabel = (text === '' || text === '[]') && /^\(.+\)$/.test(old.slice(start, end))
  return isOwnLabel ? old.slice(old.lastIndexOf('[', start), start) : undefined
}

/** In a list or a quote a line may be wrapped, where each is a block it may not. */
function unwrapped(their: Change, old: string): Change {
  const text = their.text.replace(/[ \t]*\n[ \t>]*/g, ' ')
  return { ...their, text: old[their.end] === ' ' ? text.trimEnd() : text }
}

/** The break at the end of a text shows only once something stands behind it. */
function withoutTheirBreak(edit: Change, theirs: readonly Change[]): Change {
  const isThere = theirs.some(
    ({ end, start, text }) => start === edit.start && start === end && /^\n?<br ?\/?>$/.test(text),
  )
  return isThere && edit.start === edit.end
    ? { ...edit, text: edit.text.replace(/^(?:\\\n(?:> |[ ]+)?|<br>)/, '') }
    : edit
}

/** A comment that never ends takes in all that is left, or every one would be looked for to the end of the text. */
const CODE_OR_COMMENT = new RegExp(`${codeBefore('\\n[ \\t]*\\n')}|${UNESCAPED}<!--[\\s\\S]*?(?:-->|$)`, 'g')

/** Fences are text there. */
const HTML_BLOCKS = new RegExp(
  `^ {0,3}</?(?:(?:${[...BLOCK_TAGS].join('|')})\\b.*|[a-z][^<>\\n]*>[ \\t]*$)(?:\\n.+)*`,
  'gim',
)

/** Tags that begin or end something. */
export const tagsOf = (text: string) =>
  [...text.replace(CODE_OR_COMMENT, '').matchAll(TAGS)].filter(([tag]) => !tag.endsWith('/>'))

/** Tags and fences that a text opens and doesn't close, or the other way round. Both fences of code have the same indent. */
export function unpairedMarks(text: string): string[] {
  // Of what stands below a comment that never ends, other programs show nothing.
  const last = text.match(CODE_OR_COMMENT)?.at(-1) ?? ''
  const marks = last.startsWith('<!--') && !last.endsWith('-->') ? ['<!--'] : []
  for (const [, isClosing, name] of tagsOf(text)) {
    if (isClosing && marks.at(-1) === name) marks.pop()
    else marks.push(`${isClosing}${name}`)
  }
  let open: { indent: string; signs: string } | undefined
  for (const [, indent = '', signs = '', info = ''] of text.replace(HTML_BLOCKS, '').matchAll(FENCES)) {
    if (!open) open = { indent, signs }
    else if (signs.startsWith(open.signs) && !info.trim()) {
      if (indent !== open.indent) marks.push(indent + signs)
      open = undefined
    }
  }
  if (open) marks.push(open.indent + open.signs)
  const counts = new Map<string, number>()
  return marks.map(mark => {
    counts.set(mark, (counts.get(mark) ?? 0) + 1)
    return `${mark} ${counts.get(mark)}`
  })
}

interface TextCheck {
  /** Whether a text says what it has to. */
  isRight: (text: string) => boolean
  /** Whatever keeps most will do. */
  isLast: boolean
  /** Enough was tried. */
  isTired: () => boolean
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
  check: TextCheck,
): Merged | undefined {
  const theirs = [...theirChanges(old, written)]
  const ways = waysToEdit(old, edited, theirs)
    .flatMap(edits => withTheirWords(old, edits, theirs))
    .map(edits => new Merging(old, edits, theirs, check.isLast))
    .toSorted((a, b) => b.lineCount - a.lineCount || b.keptCount - a.keptCount)
  // Where an edit can be told in several ways, a comment may seem to go in some of them.
  const lostCount = Math.min(...ways.map(way => way.lostCount))
  for (const isLosing of [false, true]) {
    for (const giving of GIVING) {
      for (const way of ways) {
        const merged = way.lostCount > lostCount === isLosing ? way.find(giving, check) : undefined
        // What is typed behind a blank takes its place.
        if (merged) return { ...merged, isKept: merged.isKept && !way.edits.some(isWaitingBlank) }
      }
    }
  }
  return undefined
}

const isWaitingBlank = ({ text }: Change) => /^(?:&#32;)+$/.test(text)

/**
 * An address that they have by its label has it also where an edit adds it once more, as when a link is divided. So have
 * the marks of a style, and lines that an edit has moved.
 */
function withTheirWords(old: string, edits: Change[], theirs: readonly Change[]): Change[][] {
  const isLabel = ({ end, start, text }: Change) => {
    const ours = old.slice(start, end)
    return (
      (/^\[.+\]$/.test(text) && /^\(.+\)$/.test(ours)) || [text, ours].every(mark => /^[*_]+$/.test(mark))
    )
  }
  const labels = theirs.filter(isLabel)
  const moved = new Map(movedLines(old, edits, theirs))
  const withLabels = (line: string) =>
    labels.reduce((text, { end, start, text: label }) => text.replaceAll(old.slice(start, end), label), line)
  // A blank before their line end would be cut off, or the lines joined for it.
  const isAtTheirEnd = (edit: Change) =>
    /^[ \t]+$/.test(edit.text) && theirs.some(({ start, text }) => start === edit.end && /^\n/.test(text))
  const worded = edits.map(edit => ({
    ...edit,
    text: (isAtTheirEnd(edit) ? '&#32;'.repeat(edit.text.length) : edit.text)
      .split('\n')
      .map((line, index) => {
        const ours = line.replace(MARKS, '').trimEnd()
        const their = moved.get(ours)
        if (!their) return withLabels(line)
        const above = index === 0 ? old.slice(lineOf(old, edit).start, edit.start) : ''
        return line.replace(ours, () => wrappedBelow(above + line, their))
      })
      .join('\n'),
  }))
  return worded.some(({ text }, index) => text !== edits[index]!.text) ? [worded, edits] : [edits]
}

const MARKS = /^[\s>]*/

interface MovedLine {
  marks: string
  text: string
}

/** The lines into which they have wrapped it begin as the first one does. */
function wrappedBelow(line: string, { marks, text }: MovedLine): string {
  const [now, marker] = /^[\s>]*((?:[-+*]|\d+[.)]) +)?/.exec(line)!
  if (marks === MARKS.exec(line)![0]) return text
  return text.replace(/\n[\s>]*/g, `\n${now.replace(marker ?? '', blanks => ' '.repeat(blanks.length))}`)
}

/** Lines that go from where they stood and are added elsewhere, as we write them and as they do. */
function* movedLines(
  old: string,
  edits: readonly Change[],
  theirs: readonly Change[],
): Generator<[string, MovedLine]> {
  const own = theirs.filter(their => !isUnseen(their))
  for (const { end, start } of edits) {
    for (let from = start; from < end; from = old.indexOf('\n', from) + 1 || end) {
      const { end: to } = lineOf(old, { end: from, start: from, text: '' })
      from += MARKS.exec(old.slice(from, to))![0].length
      const ours = old.slice(from, to).trim()
      if (!FIRST_WORD.test(ours) || !edits.some(({ text }) => text.includes(ours))) continue
      const within = own
        .filter(their => their.start >= from && their.end <= to)
        .map(({ end, start, text }) => ({ end: end - from, start: start - from, text }))
      const marks = old.slice(lineOf(old, { end: from, start: from, text: '' }).start, from)
      yield [ours, { marks, text: applied(old.slice(from, to), within).trim() }]
    }
  }
}

function waysToEdit(old: string, edited: string, theirs: readonly Change[]): Change[][] {
  const edits = changesBetween(old, edited).map(edit => withoutTheirBreak(edit, theirs))
  const places = edits.map(edit => placesOf(old, edit))
  return edits.length === 1
    ? places[0]!.map(edit => [edit])
    : [
        places.map(all => all.find(edit => areLines(old, edit)) ?? all[0]!),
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

type IsFirst = (their: Change, edit: Change, old: string) => boolean

const isInline = ({ text }: Change) => !BLOCK_TAGS.has(readHtmlTag(text)?.name ?? '')

/** What makes an item, a heading or a quote of a line stands before all that it holds. */
const LINE_BEGIN = /^(?:#{1,6}|>|[-+*](?: \[[ xX]\])?|\d+[.)])[ \t]+$/

/** An anchor or a comment that begins a line goes on doing so. */
const isAnchorOf = (their: Change, old: string) =>
  their.text.startsWith(UNSEEN_WORDS) && !FIRST_WORD.test(old.slice(lineOf(old, their).start, their.start))

/** A tag that shows nothing, such as that of a tooltip, ends where it did when a word is added behind it. */
const isEndOfNothing = ({ end, start, text }: Change) => start === end && /^<\/[a-z]/i.test(text)

const beginsFirst: IsFirst = (their, edit, old) =>
  (isAnchorOf(their, old) && !edit.text.startsWith('\n')) ||
  (isOpening(their) && !(LINE_BEGIN.test(edit.text) && isInline(their))) ||
  (edit.text.startsWith('\n') && !their.text.startsWith(UNSEEN_BLOCK))

/** What of theirs stands before an edit at the same place: what begins what it holds or ends the line above, what is seen, all. */
const FIRST: IsFirst[] = [
  (their, edit, old) =>
    (isEndOfNothing(their) && isInline(their) && /^[ \t]/.test(edit.text)) || beginsFirst(their, edit, old),
  beginsFirst,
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
const NEAREST = 6

function firstOf<Value>(
  values: Iterable<Value>,
  isWanted: (value: Value) => boolean,
  isTired: () => boolean,
): Value | undefined {
  for (const value of values) {
    if (isWanted(value)) return value
    if (isTired()) return undefined
  }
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
  readonly #tried = new Set<string>()

  constructor(
    readonly old: string,
    readonly edits: readonly Change[],
    readonly theirs: readonly Change[],
    readonly isLast: boolean,
  ) {
    const lineEnd = lineOf(old, edits.at(-1) ?? { end: 0, start: 0, text: '' }).end
    this.#ways = theirs.map(their => this.#waysOf(their, lineEnd))
  }

  #waysOf(their: Change, lineEnd: number): (Change | undefined)[] {
    const { edits, old } = this
    const near = nearest(edits, their)
    if (near.some(edit => isPartOf(their, edit, old))) return [undefined]
    const around = near.find(edit => isWithin(their, edit))
    const movedTo = (place: number, text = their.text) => ({ end: place, isMoved: true, start: place, text })
    if (!isUnseen(their)) {
      // What they do without can be less than it was.
      const isLess = ({ end, start, text }: Change) =>
        !text && !their.text && start >= their.start && end <= their.end
      if (around || near.some(edit => isOver(their, edit) && !isLess(edit))) return [undefined]
      // What closes a line, such as a tag, stands behind what is joined to it, and above what is divided from it.
      if (LINE_END.test(their.text)) {
        const line = lineOf(old, their)
        const isJoined =
          old[their.start - 1] !== '\n' &&
          near.some(edit => edit.start === their.end && edit.end > edit.start)
        const division = near.find(
          ({ start, text }) => text.startsWith('\n') && start > line.start && start < their.start,
        )
        const place = isJoined ? lineEnd : division?.start
        if (place !== undefined) return [their, movedTo(place), undefined]
      }
      const label = labelBefore(old, their)
      if (label) return [their, { ...their, text: label }, undefined]
      return their.text.includes('\n') ? [their, unwrapped(their, old), undefined] : [their, undefined]
    }
    if (their.text.startsWith(UNSEEN_BLOCK)) {
      const text = /^.\s*\n/.test(their.text) ? their.text : `\n\n${their.text}`
      const isFirst =
        their === this.theirs.find(isUnseen) &&
        near.some(edit => edit.start === 0 && edit.end >= their.start && !edit.text.trim())
      // Where the line end below it went with the line above, it brings one of its own.
      const isBesideText = around !== undefined && !/^(?:\n|$)/.test(old.slice(around.end, around.end + 1))
      const own = isBesideText ? { ...their, text: `${their.text}\n` } : their
      // Far from what was edited it keeps nothing apart, unless nothing else does.
      const isNear = near.some(edit => isBeside(their, aroundLine(old, edit)))
      if (!isNear && !this.isLast && !TAG_ALONE.test(their.text)) return [own]
      const moved = [
        isFirst ? { ...own, text: own.text.replace(/(?<=^.)\s+/, '') } : own,
        movedTo(lineEnd, text),
        movedTo(lineEnd, text.replace('\n\n', '\n')),
        movedTo(old.trimEnd().length, text),
      ]
      // One tag goes with the other. Without it, a line of its own holds the empty paragraph above it at the end of a text.
      const isBelowEmpty = old[their.start - 1] === '\n' && !old.slice(their.end).trim()
      return TAG_ALONE.test(their.text)
        ? [...moved, isBelowEmpty ? { ...their, text: '\n' } : undefined]
        : moved
    }
    const goneLine = near.find(edit => isLineGone(old, edit) && edit.end === their.start)
    // What stands in the lines below a comment tells nothing of it.
    const beside = around && old.slice(around.start, Math.min(around.end, lineOf(old, their).end))
    const gone = goneLine ?? (beside && /\p{L}/u.test(beside) ? around : undefined)
    const inside = gone && this.#placeInEdit(their, gone)
    // Of what was deleted as a whole, comments within the text go along.
    if (gone && !inside) return [undefined]
    const line = lineOf(old, their)
    // In a line that wasn't edited it is in nobody's way, and no means to keep others apart.
    if (!near.some(edit => isBeside(edit, line))) return [their]
    const own = inside ? { ...their, inside } : their
    const tight = { ...own, text: their.text.replace(/(?<=^.)[ \t]+|[ \t]+(?=.$)/g, '') }
    const end = old.indexOf('\n\n', lineEnd)
    const isBelowBlock = old[lineEnd - 1] === '\n'
    const blockEnd = isBelowBlock ? lineEnd : end === -1 ? Math.max(lineEnd, old.trimEnd().length) : end
    // At the end of its line nothing stands between the two but a blank.
    const behind = their.text.replace(/^(.)\s*/, '$1 ').replace(/\s+(?=.$)/, '')
    const isBelow = near.some(edit => edit.start > line.end)
    return [
      own,
      tight,
      movedTo(isBelow ? line.end : lineEnd, behind),
      movedTo(blockEnd, isBelowBlock ? `\n${tight.text}\n` : `\n\n${tight.text}`),
      undefined,
    ]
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

  /** So much that nobody sees goes with the edits. */
  get lostCount(): number {
    return this.theirs.filter((their, index) => isUnseen(their) && !this.#ways[index]![0]).length
  }

  find(isGiving: IsGiving, { isRight, isTired }: TextCheck): Merged | undefined {
    const giving = [...this.theirs.keys()].filter(index => {
      const their = this.theirs[index]!
      return isGiving(this.old, their, nearest(this.edits, their))
    })
    // What may give way was tried before.
    if (this.#tried.has(giving.join())) return undefined
    this.#tried.add(giving.join())
    let best: Merged & { count: number } = { count: -1, isKept: false, text: '' }
    for (const isFirst of FIRST) {
      if (best.isKept) break
      const isGood = (chosen: readonly number[]) =>
        this.#isInOrder(chosen) && isRight(this.#textOf(chosen, isFirst))
      const near = this.#nearest(giving)
      const close = firstOf(this.#choices(near), isGood, isTired)
      const found = close ?? (near === giving ? undefined : firstOf(this.#choices(giving), isGood, isTired))
      if (!found) continue
      const chosen = this.#givenBack(found, close ? near : giving, isGood)
      const count = this.#countKept(chosen)
      const isKept = count === this.theirs.length
      if (count > best.count) best = { count, isKept, text: this.#textOf(chosen, isFirst) }
    }
    return best.count === -1 ? undefined : best
  }

  /** A tag that ends something stands below the one that begins it, wherever both go. */
  #isInOrder(chosen: readonly number[]): boolean {
    const blocks = chosen.flatMap((level, index) =>
      this.theirs[index]!.text.startsWith(UNSEEN_BLOCK) ? (this.#wayAt(index, level) ?? []) : [],
    )
    return blocks.every((block, index) => {
      const above = blocks[index - 1]
      if (!above || above.start < block.start) return true
      return above.start === block.start && (!above.isMoved || block.isMoved === true)
    })
  }

  #countKept(chosen: readonly number[]): number {
    return this.theirs.filter((their, index) => their === this.#wayAt(index, chosen[index]!)).length
  }

  /** Of many only those beside the edits, which are in the way most often. */
  #nearest(giving: readonly number[]): readonly number[] {
    if (giving.length <= MOST_PARTS) return giving
    const distanceOf = (index: number) => {
      const { end, start } = this.theirs[index]!
      const edits = nearest(this.edits, this.theirs[index]!)
      return Math.min(...edits.map(edit => Math.max(0, edit.start - end, start - edit.end)))
    }
    const near = giving.toSorted((a, b) => distanceOf(a) - distanceOf(b)).slice(0, NEAREST)
    return near.toSorted((a, b) => a - b)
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
    const isOther = (level: number) =>
      giving.some(index => this.#wayAt(index, level) !== this.#wayAt(index, level - 1))
    const levels = Array.from({ length: GONE }, (_, level) => level).filter(
      level => level === 0 || isOther(level),
    )
    for (const gone of [[], ...parts]) {
      for (const level of levels) yield withLevel(withLevel(all, giving, level), gone, GONE)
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
      } else if (their.isMoved) (isUnseen(this.theirs[index]!) ? moved : closing).push(their)
      else {
        const edit = nearest(this.edits, their).find(({ start }) => start === their.start)
        // What they have in place of ours, such as the end of a row, can stand before what is added there.
        if (edit && isFirst(their, edit, this.old)) {
          first.push({ ...their, end: their.start }, { ...their, text: '' })
        } else (edit ? last : first).push(their)
      }
    }
    const isBelow = ({ text }: Change) => text.startsWith('\n')
    const own = [...edits.values()]
    const beside = own.filter(edit => !isBelow(edit))
    // What closes a line stands above what closes those around it.
    const isBehind = ({ start, text }: Change) =>
      (text.startsWith(UNSEEN_BLOCK) || /^\s+<\//.test(text)) && closing.some(their => their.start === start)
    const [above, behind] = [first.filter(their => !isBehind(their)), first.filter(isBehind)]
    const all = [...above, ...beside, ...closing, ...behind, ...own.filter(isBelow), ...last, ...moved]
    return applied(this.old, all).replace(UNSEEN_MARKS, '')
  }
}
