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

/** Who comes back after such a pause may have had the file changed by others, who have read what he had written. */
const PAUSE_MS = 10_000
/** Only a program that was already at it writes sooner after a save. */
const UNREAD_MS = 1000
/** So much is compared at most, in characters. All texts of a file are about as long. */
const MAX_LENGTH = 5_000_000

/**
 * What stood in a file before it was saved here, since its user last paused. Another program may have read that, and write
 * it back with what it has changed: it has taken nothing out of the newer text, which it doesn't know.
 */
export class ReplacedTexts {
  #texts: readonly StoredText[] = []
  #savedAt = 0
  /** The last one that was not written here, however long ago. */
  ofOthers = ''

  /** To be called after a save, with what it has replaced. */
  add(stored: StoredText): void {
    const now = performance.now()
    const length = (stored.pieces ?? [stored.text ?? '']).reduce((sum, piece) => sum + piece.length, 0)
    this.#texts = [stored, ...this.at(now)].slice(0, 1 + MAX_LENGTH / (length + 1))
    this.#savedAt = now
  }

  /** Those that somebody may still have read last who writes at this time. */
  at(time: number): readonly StoredText[] {
    return time - this.#savedAt < PAUSE_MS ? this.#texts : []
  }

  /**
   * What somebody had read who has written this text at this time: the newest of which it has something that never stood
   * there before. But who brings back a text that stood there, as `git checkout` does, wants that in place of what is there.
   */
  baseOf(text: string, newest: StoredText, time: number): StoredText {
    const texts = [newest, ...this.at(time)]
    const isOld = text === this.ofOthers || texts.some(stored => stored.text === text)
    if (texts.length === 1 || (isOld && time - this.#savedAt >= UNREAD_MS)) {
      // What comes next, with `git stash pop` perhaps, was made from this one.
      this.#texts = []
      return newest
    }
    const words = ` ${wordsWithEnds(text).join(' ')} `
    const formerRuns = new Set<string>()
    let former = texts.pop()!
    let base = former
    for (const stored of texts.toReversed()) {
      const old = former.text ?? ''
      const { added, pairs, removed } = changedRuns(old, stored.text ?? '')
      const isKept = (run: string) => !formerRuns.has(run) && words.includes(` ${run} `)
      if (added.some(isKept) || pairs.some(pair => isKept(pair) && isNew(pair, old))) base = stored
      for (const run of removed) formerRuns.add(run)
      former = stored
    }
    // Others may have written it in another way since.
    const hasSameWords = ({ text: other = '' }: StoredText) => {
      const { added, removed } = changedRuns(base.text ?? '', other)
      return added.length + removed.length === 0
    }
    return texts.find(hasSameWords) ?? base
  }
}

/** So many words in a row stand in two texts only if one was made from the other. Of new words two are enough. */
const RUN_LENGTH = 4
/** Their neighbours stand within so many characters. */
const AROUND = 100

const ENDS = Array.from({ length: RUN_LENGTH - 1 }, () => '|')
/** Git puts its marks around any lines in which it has met a conflict, and the number of an item follows from those above. */
const NOBODYS_WORDS = /^(?:(?:<{7}|>{7}) .*$|[ >]*\d+(?=[.)]\s))/gm
const wordsWithEnds = (text: string) => [
  ...ENDS,
  ...(text.replace(NOBODYS_WORDS, '').match(/[\p{L}\p{N}]+/gu) ?? []),
  ...ENDS,
]

/** The words that only one of two texts has, with their neighbours. */
function changedRuns(old: string, text: string) {
  const shorter = Math.min(old.length, text.length)
  let start = 0
  while (start < shorter && old[start] === text[start]) start++
  let end = 0
  while (end < shorter - start && old[old.length - 1 - end] === text[text.length - 1 - end]) end++
  const [before, after] = [old, text].map(whole =>
    wordsWithEnds(whole.slice(Math.max(0, start - AROUND), whole.length - end + AROUND)),
  ) as [string[], string[]]
  const [added, removed] = [newRuns(before, after), newRuns(after, before)]
  const pairs = after.slice(1).map((word, index) => `${after[index]} ${word}`)
  // The words around a new one stand everywhere there.
  return JSON_START.test(text)
    ? {
        added: added.filter(run => hasNew(run, old)),
        pairs,
        removed: removed.filter(run => hasNew(run, text)),
      }
    : { added, pairs, removed }
}

const hasNew = (run: string, text: string) =>
  run.split(' ').some(word => word !== '|' && !text.includes(word))

/** One that has just been begun may stand within others. */
const isNew = (run: string, text: string) =>
  !run.includes('|') &&
  run.split(' ').every(word => !new RegExp(`(?<![\\p{L}\\p{N}])${word}(?![\\p{L}\\p{N}])`, 'u').test(text))

function newRuns(old: readonly string[], words: readonly string[]): string[] {
  const runsOf = (all: readonly string[]) =>
    all.slice(ENDS.length).map((_, index) => all.slice(index, index + RUN_LENGTH).join(' '))
  const known = new Set(runsOf(old))
  return runsOf(words).filter(run => !known.has(run))
}
