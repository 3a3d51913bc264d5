import { ORPCError } from '@orpc/client'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { StoredText, TextStore } from './stored-text.ts'
import { parsedJson } from './text-distance.ts'

const LOOK_MS = 100
/** Who writes a file anew empties it first, and may fill it in pieces. */
export const REST_MS = 1500
/** Some put a new file in place of the old one. */
export const MISSING_MS = 500
/** One that never comes to rest is shown all the same. */
const MAX_WAIT_MS = 5000

/**
 * Reads a text that others may be writing, once they have written it. Nothing where the file is gone. `expected` is known
 * to be written, and `earlierTo` answers the texts that somebody may have read who has written another one.
 */
export async function readAtRest(
  store: TextStore,
  tab: WorkspaceTab,
  known: StoredText | undefined,
  {
    earlierTo,
    expected,
  }: { earlierTo: (theirs: StoredText) => readonly StoredText[]; expected: string | undefined },
): Promise<StoredText | undefined> {
  const read = (last: StoredText | undefined) =>
    store.read(tab, last).catch(error => {
      if (error instanceof ORPCError && error.code === 'NOT_FOUND') return undefined
      throw error
    })
  let stored = await read(known)
  if (!tab.filePath || !known) return stored
  const started = performance.now()
  let changedAt = started
  const isWritten = () =>
    stored?.text === expected || (stored && isWhole(stored.text, [known, ...earlierTo(stored)]))
  while (stored !== known && !isWritten()) {
    const now = performance.now()
    if (now - changedAt >= (stored ? REST_MS : MISSING_MS) || now - started >= MAX_WAIT_MS) break
    await new Promise(resolve => setTimeout(resolve, LOOK_MS))
    const next = await read(stored ?? known)
    if (next?.text !== stored?.text) changedAt = performance.now()
    stored = next
  }
  return stored
}

/**
 * Who is still writing has written a beginning. Of JSON that can't be read. Any other text has all that it was made from
 * once the end of that stands in it. What somebody adds there still is never lost: it comes behind whatever is saved.
 */
function isWhole(text: string | undefined, madeFrom: readonly StoredText[]): boolean {
  if (text === undefined) return false
  if (parsedJson(text) !== undefined) return true
  return madeFrom.some(({ text: old = '' }) => {
    const isCutOff = old.endsWith('\n') && !text.endsWith('\n')
    return !isCutOff && text.includes(ownEndOf(old))
  })
}

/** The last line, and as much above it as it takes to stand nowhere else in that text. */
function ownEndOf(text: string): string {
  const end = text.trimEnd()
  let length = end.length - end.lastIndexOf('\n') - 1
  while (end.indexOf(end.slice(-length)) < end.length - length) length *= 2
  return end.slice(-length)
}
