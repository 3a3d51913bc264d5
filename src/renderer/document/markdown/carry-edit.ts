import { findParts } from './merge-changes.ts'

/**
 * People write the same thing in many ways: other marks, wrapped lines, tables with their columns in line. This makes a
 * change, told in our own way of writing, in the text as they wrote it. It answers each place where the change may
 * belong, the likeliest first.
 */
export function* carryEdit(written: string, before: string, after: string): Generator<string> {
  const carried = carryLines(written, before, after)
  if (carried !== undefined) yield carried
  yield* carryWords(written, before, after)
}

/** Where both ways have the same lines, those stay that did not change. */
function carryLines(written: string, before: string, after: string): string | undefined {
  const writtenLines = written.split('\n')
  const beforeLines = before.split('\n')
  const afterLines = after.split('\n')
  if (beforeLines.length === 1 || beforeLines.length !== writtenLines.length) return undefined
  const toParts = (lines: string[]) => lines.map(key => ({ key }))
  const places = findParts(toParts(beforeLines), toParts(afterLines))
  const lines: string[] = []
  let lastKept = -1
  const addChanged = (end: number, keptLine: number) => {
    const changed = afterLines.slice(lines.length, end)
    // One line in place of one other is that line after a change.
    const isEdit = changed.length === 1 && keptLine === lastKept + 2
    const old = lastKept + 1
    const [carried] = isEdit ? carryWords(writtenLines[old]!, beforeLines[old]!, changed[0]!) : []
    if (carried !== undefined) lines.push(carried)
    else for (const line of changed) lines.push(withMarkerOf(lines.at(-1), line))
  }
  for (const [index, place] of places.entries()) {
    if (place === undefined) continue
    addChanged(place, index)
    lines.push(writtenLines[index]!)
    lastKept = index
  }
  addChanged(afterLines.length, beforeLines.length)
  return lines.join('\n')
}

/** As much text around a change as may be needed to find it. */
const MAX_CONTEXT = 32

function* carryWords(written: string, before: string, after: string): Generator<string> {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  const removed = before.slice(start, before.length - end)
  const added = after.slice(start, after.length - end)
  for (let length = MAX_CONTEXT; length >= 0; length--) {
    const left = before.slice(Math.max(0, start - length), start)
    const right = before.slice(before.length - end, before.length - end + length)
    for (const [above, below] of [
      [left, right],
      [left, ''],
      ['', right],
    ] as const) {
      const sought = above + removed + below
      if (!sought) continue
      for (const place of placesOf(sought, written)) {
        const from = place + above.length
        yield written.slice(0, from) + added + written.slice(from + removed.length)
      }
    }
  }
}

function* placesOf(sought: string, text: string): Generator<number> {
  for (let place = text.indexOf(sought); place !== -1; place = text.indexOf(sought, place + 1)) yield place
}

const MARKER = /^( *)(?:([-+*])|(\d{1,9})([.)]))(?= )/

/** An item belongs to the list above it only with the same kind of marker. */
export function withMarkerOf(model: string | undefined, text: string): string {
  const [, indent, bullet, , delimiter] = MARKER.exec(model ?? '') ?? []
  const [marker, ownIndent, ownBullet, number] = MARKER.exec(text) ?? []
  if (marker === undefined || indent !== ownIndent || !bullet !== !ownBullet) return text
  return ownIndent + (bullet ?? `${number}${delimiter}`) + text.slice(marker.length)
}
