import { ORPCError } from '@orpc/client'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { StoredText, TextStore } from './stored-text.ts'

const LOOK_MS = 100
/** Who writes a file anew empties it first, and may fill it in pieces. */
export const REST_MS = 1500
/** Some put a new file in place of the old one. */
export const MISSING_MS = 500
/** One that never comes to rest is shown all the same. */
const MAX_WAIT_MS = 5000

/**
 * Reads a text that others may be writing, once they have written it. Nothing where the file is gone. `expected` is known
 * to be written.
 */
export async function readAtRest(
  store: TextStore,
  tab: WorkspaceTab,
  known: StoredText | undefined,
  expected: string | undefined,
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
  while (stored !== known && !isWhole(stored?.text, known.text) && stored?.text !== expected) {
    const now = performance.now()
    if (now - changedAt >= (stored ? REST_MS : MISSING_MS) || now - started >= MAX_WAIT_MS) break
    await new Promise(resolve => setTimeout(resolve, LOOK_MS))
    const next = await read(stored ?? known)
    if (next?.text !== stored?.text) changedAt = performance.now()
    stored = next
  }
  return stored
}

const JSON_START = /^[[{]/
/** Less may well stand further up, too. */
const END_LENGTH = 12

/** What ends as it did before has been written to its end, but for a word that is another one now. So has closed JSON. */
function isWhole(text: string | undefined, known: string | undefined): boolean {
  if (text === undefined || known === undefined) return false
  if (JSON_START.test(text) && /[\]}]\s*$/.test(text.slice(-10))) return true
  if (known.endsWith('\n') && !text.endsWith('\n')) return false
  if (text.includes(known.trimEnd().slice(-END_LENGTH))) return true
  const words = wordsOf(lastLineOf(known))
  const kept = new Set(wordsOf(lastLineOf(text)))
  return text.length >= known.length && words.filter(word => kept.has(word)).length * 2 >= words.length
}

const lastLineOf = (text: string) => /[^\n]*$/.exec(text.trimEnd())![0].trim()
const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+|\S/gu) ?? []
