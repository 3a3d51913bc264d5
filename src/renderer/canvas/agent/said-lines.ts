import { isPlaceholderDocumentTitle } from '../../../shared/document/index.ts'
import type { Versions } from '../../../shared/merge-lists.ts'

/** What a shape says, line by line: its paragraphs, its topics. */
export type Lines = readonly string[]

/** An item says the same when it gets another number, or is ticked. */
const BEGINNING = /^[\s>]*(?:#+ |[-*+] |\d+[.)] )?\s*(?:\[[ x]\] )?/

export const linesIn = (text: string): Lines =>
  text
    .split('\n')
    .map(line => line.replace(BEGINNING, '').trimEnd())
    .filter(line => !isPlaceholderDocumentTitle(line))

/** Those of the lines that the others haven't got, or not as often. */
function without(lines: Lines, others: Lines): Lines {
  const counts = new Map<string, number>()
  for (const line of others) counts.set(line, (counts.get(line) ?? 0) + 1)
  return lines.filter(line => {
    const count = counts.get(line) ?? 0
    counts.set(line, count - 1)
    return count <= 0
  })
}

/** Mine, with what was changed elsewhere. */
export const mergeLines = ({ base, mine, theirs }: Versions<Lines>): Lines => [
  ...without(mine, without(base, theirs)),
  ...without(theirs, base),
]

/** Whether theirs have all that was written here since, and bring nothing back that was taken away here. */
export function respectsMine({ base, mine, theirs }: Versions<Lines>): boolean {
  const taken = without(base, mine)
  const isKept = without(without(mine, base), theirs).length === 0
  return isKept && without(theirs, mine).every(line => !taken.includes(line))
}
