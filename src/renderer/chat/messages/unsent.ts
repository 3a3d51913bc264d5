import { keptKeys, keptValue } from '../../base/kept-value.ts'

/**
 * What was written in a chat and hasn't been sent: drafts, and what waits for the end of a turn. This machine keeps it,
 * because no crash, no update and no look into another project may cost anybody their words.
 */

/** The number goes up when what is kept changes its form. */
const PREFIX = 'corvana:unsent-1:'
/** What belongs to a Task that was deleted for good doesn't stay for ever. */
const LIFETIME_MS = 90 * 24 * 60 * 60 * 1000

interface Kept {
  at: number
  value: unknown
}

const keptAt = (key: string) => keptValue<Kept | undefined>(key, stored => stored as Kept, undefined)

export function readUnsent<Value>(key: string): Value | undefined {
  dropOutdated()
  return keptAt(PREFIX + key).read()?.value as Value | undefined
}

/** Undefined: there is nothing left to keep. */
export function writeUnsent(key: string, value: unknown): void {
  // Without storage the words are still there for as long as the page is.
  keptAt(PREFIX + key).write(value === undefined ? undefined : { at: Date.now(), value })
}

let isTidy = false

function dropOutdated(): void {
  if (isTidy) return
  isTidy = true
  for (const key of keptKeys(PREFIX)) {
    const kept = keptAt(key)
    if (Date.now() - (kept.read()?.at ?? 0) > LIFETIME_MS) kept.write(undefined)
  }
}
