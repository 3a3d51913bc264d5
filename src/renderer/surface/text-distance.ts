import { changedPart } from '../../shared/changed-part.ts'
import { isRecord } from '../../shared/unknown-values.ts'

/** How far each of some texts is from another one: so many words, or values of a table, are others there. */
export function distancesTo(text: string, others: readonly string[]): number[] {
  const tree = parsed(text)
  return tree === undefined
    ? distancesInWords(text, others)
    : others.map(other => countOtherValues(tree, parsed(other)))
}

/**
 * Each word is taken with the one before it, since alone it may stand anywhere. From each text to the next little changes,
 * and only that is looked at: many long ones take hardly longer than one.
 */
function distancesInWords(text: string, others: readonly string[]): number[] {
  /** How many more of each line the other one has. */
  const surplus = new Map<string, number>()
  const count = (lines: readonly string[], start: number, end: number, by: -1 | 1) => {
    for (let place = start; place <= end && place < lines.length; place++) {
      const line = `${lastWordOf(lines[place - 1] ?? LINE_END)} ${lines[place]}`
      const known = surplus.get(line) ?? 0
      if (known + by === 0) surplus.delete(line)
      else surplus.set(line, known + by)
    }
  }
  let former = linesOf(text)
  return others.map(other => {
    const lines = linesOf(other)
    const { end, oldEnd, start } = changedPart(former, lines)
    count(former, start, oldEnd, -1)
    count(lines, start, end, 1)
    former = lines
    return countOtherWords(surplus)
  })
}

const linesOf = (text: string) => text.split('\n').filter(line => line.trim() !== '')
const LINE_END = '¶'
const MAX_WORD = 40
/** Or its end, where that is very long. */
const lastWordOf = (line: string) => /(?:[\p{L}\p{N}]+|\S)$/u.exec(line.trimEnd().slice(-MAX_WORD))![0]

function countOtherWords(surplus: ReadonlyMap<string, number>): number {
  const pairs = new Map<string, number>()
  const add = (one: string, other: string, times: number) => {
    const pair = `${one} ${other}`
    pairs.set(pair, (pairs.get(pair) ?? 0) + times)
  }
  for (const [line, times] of surplus) {
    const words = line.match(/[\p{L}\p{N}]+|\S/gu)!
    for (const [place, word] of words.entries()) if (place > 0) add(words[place - 1]!, word, times)
    // Lines may be wrapped anew: their ends count beside their words, and not in between.
    add(LINE_END, words[1]!, times)
    add(words.at(-1)!, LINE_END, times)
  }
  return [...pairs.values()].reduce((sum, times) => sum + Math.abs(times), 0)
}

function parsed(text: string): unknown {
  if (!/^\s*[[{]/.test(text)) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function countOtherValues(one: unknown, other: unknown): number {
  if (one === other) return 0
  if (Array.isArray(one) && Array.isArray(other)) return countOtherItems(one, other)
  const [members, others] = [one, other].map(value =>
    isRecord(value) || Array.isArray(value) ? value : undefined,
  )
  if (!members && !others) return 1
  let count = 0
  for (const key in members) count += countOtherValues(memberOf(members, key), memberOf(others, key))
  for (const key in others)
    if (memberOf(members, key) === undefined) count += countOtherValues(undefined, memberOf(others, key))
  return count
}

/** A row of a table is known by its id, wherever it stands. That it has moved counts, too. */
function countOtherItems(items: readonly unknown[], others: readonly unknown[]): number {
  const keyOf = (item: unknown, place: number) => (isRecord(item) ? item.id : undefined) ?? place
  const rest = new Map(others.map((item, place) => [keyOf(item, place), place]))
  let count = 0
  let last = -1
  for (const [index, item] of items.entries()) {
    const key = keyOf(item, index)
    const place = rest.get(key) ?? -1
    count += countOtherValues(item, others[place])
    if (place === -1) continue
    if (place < last) count++
    last = place
    rest.delete(key)
  }
  for (const place of rest.values()) count += countOtherValues(undefined, others[place])
  return count
}

const memberOf = (value: object | undefined, key: string): unknown => value?.[key as keyof typeof value]
