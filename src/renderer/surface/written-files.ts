import { ORPCError } from '@orpc/client'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { StoredText, TextStore } from './stored-text.ts'

/** Files that other programs write while they are open here. */

const LOOK_MS = 100
/** Who writes a file anew empties it first, and may fill it in pieces. */
export const REST_MS = 1500
/** Some put a new file in place of the old one. */
export const MISSING_MS = 500
/** One that never comes to rest is shown all the same. */
const MAX_WAIT_MS = 5000

/**
 * Reads a text that others may be writing, once they have written it. Nothing where the file is gone. `expected` are other
 * texts than the known one that may stand there again.
 */
export async function readAtRest(
  store: TextStore,
  tab: WorkspaceTab,
  known: StoredText | undefined,
  expected: readonly StoredText[],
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
  while (stored !== known && ![known, ...expected].some(text => isWhole(stored?.text, text.text))) {
    const now = performance.now()
    if (now - changedAt >= (stored ? REST_MS : MISSING_MS) || now - started >= MAX_WAIT_MS) break
    await new Promise(resolve => setTimeout(resolve, LOOK_MS))
    const next = await read(stored ?? known)
    if (next?.text !== stored?.text) changedAt = performance.now()
    stored = next
  }
  return stored
}

/** Less may well stand further up, too. */
const END_LENGTH = 12
/** To read a longer text takes a while. */
const MAX_READ_LENGTH = 1_000_000

/** What ends as it did before has been written to its end, but for a word that is another one now. */
function isWhole(text: string | undefined, known: string | undefined): boolean {
  if (text === undefined || known === undefined) return false
  if (!text.trim() || !known.trim()) return text.trim() === known.trim() || !known.trim()
  if (/^[[{]/.test(known)) return isJson(text)
  if (text.includes(known.trimEnd().slice(-END_LENGTH))) return true
  const words = wordsOf(lastLineOf(known))
  const kept = new Set(wordsOf(lastLineOf(text)))
  return text.length >= known.length && words.filter(word => kept.has(word)).length * 2 >= words.length
}

const lastLineOf = (text: string) => /[^\n]*$/.exec(text.trimEnd())![0].trim()
const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+|\S/gu) ?? []

function isJson(text: string): boolean {
  try {
    if (text.length < MAX_READ_LENGTH) JSON.parse(text)
    else if (!/[\]}]\s*$/.test(text.slice(-10))) return false
    return true
  } catch {
    return false
  }
}

/** So long may another program take between reading a file and writing it. */
const MAX_AGE_MS = 5000
/** Only a program that was already at it writes sooner after a save. */
const UNREAD_MS = 1000

/**
 * What stood in a file before it was saved here. Another program may have read that, and write it back with what it has
 * added: then it has changed that text, and taken nothing out of the newer one, which it doesn't know.
 */
export class ReplacedTexts {
  #texts: { stored: StoredText; time: number }[] = []
  /** The last one that was not written here, however long ago. */
  ofOthers = ''

  add(stored: StoredText | undefined): void {
    if (stored) this.#texts = [{ stored, time: performance.now() }, ...this.#recent()]
  }

  get texts(): StoredText[] {
    this.#texts = this.#recent()
    return this.#texts.map(({ stored }) => stored)
  }

  /**
   * What somebody had read who has written this text: the one that it differs least from. But who adds nothing has taken
   * words out, or brought an old text back, as `git checkout` does. He means the newest one, unless it was only just saved.
   */
  baseOf(text: string, newest: StoredText, noticed: number): StoredText {
    const { texts } = this
    if (texts.length === 0) return newest
    const changes = [newest, ...texts].map(stored => ({ stored, ...changeOf(stored.text ?? '', text) }))
    const { stored: nearest } = changes.reduce((least, change) =>
      change.added + change.removed < least.added + least.removed ? change : least,
    )
    const isNew = [changeOf(this.ofOthers, text), ...changes].every(({ added }) => added > 0)
    if (nearest === newest || isNew) return nearest
    if (noticed - this.#texts[0]!.time < UNREAD_MS) return text === this.ofOthers ? { text } : nearest
    // What comes next, with `git stash pop` perhaps, was made from this one.
    this.#texts = []
    return newest
  }

  #recent() {
    const now = performance.now()
    return this.#texts.filter(({ time }) => now - time < MAX_AGE_MS)
  }
}

/** How many words and signs stand in one of two texts alone. They are looked for only in the lines that differ. */
function changeOf(old: string, text: string): { added: number; removed: number } {
  const lines = new Map<string, number>()
  for (const line of text.split('\n')) lines.set(line, (lines.get(line) ?? 0) + 1)
  for (const line of old.split('\n')) lines.set(line, (lines.get(line) ?? 0) - 1)
  const words = new Map<string, number>()
  for (const [line, count] of lines) {
    if (count !== 0) for (const word of wordsOf(line)) words.set(word, (words.get(word) ?? 0) + count)
  }
  let [added, removed] = [0, 0]
  for (const count of words.values()) {
    if (count > 0) added += count
    else removed -= count
  }
  return { added, removed }
}
