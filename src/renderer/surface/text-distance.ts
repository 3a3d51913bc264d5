import { changedPart } from '../../shared/changed-part.ts'
import { isRecord } from '../../shared/unknown-values.ts'
import type { StoredText } from './stored-text.ts'

/** How a text is compared: by its lines or records, and those that differ by the words or values in them. */
interface Kind {
  partsOf: (text: string) => readonly string[]
  /** What tells of a part where the next one stands. */
  endOf: (part: string) => string
  itemsOf: (end: string, part: string) => readonly string[]
}

/** The parts of the texts that were compared last. Most of them are compared again at the next change, a second later. */
export interface ComparedTexts {
  kind?: Kind
  parts: ReadonlyMap<string, readonly string[]>
}

/**
 * How far each of some texts is from another one: so many words, or values of a table, are others there. They are given
 * from the newest back. What others have changed from one to the next doesn't count: it is as if all of them had that.
 *
 * Nobody writes by chance what somebody else has written. Where most of the words that it adds to a text stand in another
 * one of them, that one was read, and the first is infinitely far. Values of a table do come again.
 *
 * From each text to the next little changes, and only that is looked at: many long ones take hardly longer than one.
 */
export function distancesTo(text: string, texts: readonly StoredText[], compared: ComparedTexts): number[] {
  const tree = parsedJson(text)
  const kind = tree === undefined ? WORDS : VALUES
  const known = new Map([[text, tree === undefined ? WORDS.partsOf(text) : recordsOf(tree)]])
  const former = compared.kind === kind ? compared.parts : undefined
  Object.assign(compared, { kind, parts: known })
  const partsOf = (one: string) => {
    const parts = known.get(one) ?? former?.get(one) ?? kind.partsOf(one)
    known.set(one, parts)
    return parts
  }
  /** How many more of each part the other one has. */
  const surplus = new Map<string, number>()
  const addParts = (parts: readonly string[], start: number, end: number, times: -1 | 1) => {
    // Of the one behind them another one stands before it.
    for (let place = start; place <= end && place < parts.length; place++)
      add(surplus, `${place > 0 ? kind.endOf(parts[place - 1]!) : EDGE}\n${parts[place]}`, times)
  }
  let last = partsOf(text)
  const differences = texts.map(({ madeFrom, text: other = '' }) => {
    const parts = partsOf(other)
    const { end, oldEnd, start } = changedPart(last, parts)
    addParts(last, start, oldEnd, -1)
    addParts(parts, start, end, 1)
    last = madeFrom === undefined ? parts : partsOf(madeFrom)
    return countItems(surplus, kind)
  })
  const fewest = Math.min(...differences.map(({ added }) => added))
  const isUnread = (added: number) => kind === WORDS && added > 2 * fewest
  return differences.map(({ added, all }) => (isUnread(added) ? Number.POSITIVE_INFINITY : all))
}

const EDGE = '¶'

/**
 * Begins what is no word. Formatters write all of a text with other marks, or wrap it anew, so that these decide only
 * between texts that have the same words.
 */
const MARK = '\t'
const WORD_WEIGHT = 1_000_000

function add(counts: Map<string, number>, name: string, times: number): void {
  const sum = (counts.get(name) ?? 0) + times
  if (sum === 0) counts.delete(name)
  else counts.set(name, sum)
}

/** `added` are the words that the text has and the other one hasn't. */
function countItems(surplus: ReadonlyMap<string, number>, { itemsOf }: Kind): { added: number; all: number } {
  const items = new Map<string, number>()
  for (const [name, times] of surplus) {
    const end = name.indexOf('\n')
    for (const item of itemsOf(name.slice(0, end), name.slice(end + 1))) add(items, item, times)
  }
  let added = 0
  let all = 0
  for (const [item, times] of items) {
    const isWord = !item.startsWith(MARK)
    all += Math.abs(times) * (isWord ? WORD_WEIGHT : 1)
    if (isWord && times < 0) added -= times
  }
  return { added, all }
}

/** A very long one is known by its end. */
const MAX_WORD = 40
const WORD = /[\p{L}\p{N}]+/gu
/** The numbers of items follow from their places. */
const NUMBER = /^[\s>]*\d+[.)](?=\s)/

/** Each word is taken with the one before it, since alone it may stand anywhere. */
const WORDS: Kind = {
  partsOf: text => text.split('\n').filter(line => line.trim() !== ''),
  endOf: line => line.slice(-MAX_WORD).match(WORD)?.at(-1) ?? '',
  itemsOf(end, line) {
    const words = line.replace(NUMBER, '').match(WORD) ?? []
    const pairs = words.map((word, place) => `${words[place - 1] ?? end} ${word}`)
    const signs = line.match(/[\p{L}\p{N}]+|\S/gu)!
    // Lines may be wrapped anew: their ends count beside their words, and not in between.
    const marks = [EDGE, ...signs, EDGE]
      .map((sign, place, all) => `${MARK}${all[place - 1]} ${sign}`)
      .slice(1)
    return [...pairs, ...marks]
  },
}

/** Written in JSON nothing has a tab in it. */
const TAB = '\t'

/** A record is known by its id, wherever it stands. That it has moved counts, too. */
const VALUES: Kind = {
  partsOf: text => recordsOf(parsedJson(text) ?? text),
  endOf: record => record.slice(0, record.indexOf(TAB)),
  itemsOf(end, record) {
    const way = VALUES.endOf(record)
    return valuesOf(JSON.parse(record.slice(way.length)), way, [`${end} ${way}`])
  },
}

/** Nothing of another text, and of one that is damaged. */
export function parsedJson(text: string): unknown {
  if (!/^\s*[[{]/.test(text)) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function recordsOf(value: unknown, way = '', records: string[] = []): readonly string[] {
  if (isRecord(value))
    for (const key in value) recordsOf(value[key], `${way}/${JSON.stringify(key)}`, records)
  else if (Array.isArray(value))
    for (const [place, item] of value.entries()) {
      const name = isRecord(item) ? item.id : undefined
      records.push(`${way}/${JSON.stringify(name ?? place)}${TAB}${JSON.stringify(item)}`)
    }
  else records.push(`${way}${TAB}${JSON.stringify(value)}`)
  return records
}

function valuesOf(value: unknown, way: string, values: string[]): readonly string[] {
  if (typeof value === 'object' && value !== null)
    for (const [key, member] of Object.entries(value)) valuesOf(member, `${way}/${key}`, values)
  else values.push(`${way} ${value}`)
  return values
}
