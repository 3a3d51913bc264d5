import { ipc } from '../../base/ipc.ts'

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

export function readUnsent<Value>(key: string): Value | undefined {
  try {
    dropOutdated()
    const kept = localStorage.getItem(PREFIX + key)
    return kept === null ? undefined : ((JSON.parse(kept) as Kept).value as Value)
  } catch {
    return undefined
  }
}

/** Undefined: there is nothing left to keep. */
export function writeUnsent(key: string, value: unknown): void {
  try {
    if (value === undefined) localStorage.removeItem(PREFIX + key)
    else localStorage.setItem(PREFIX + key, JSON.stringify({ at: Date.now(), value } satisfies Kept))
    ipc.client.window.flushStorage().catch(() => {
      // The page is going, and the browser writes it all the same.
    })
  } catch {
    // Storage is off or full: the words are still there for as long as the page is.
  }
}

let isTidy = false

function dropOutdated(): void {
  if (isTidy) return
  isTidy = true
  for (const key of Object.keys(localStorage)) {
    if (!key.startsWith(PREFIX)) continue
    const { at } = JSON.parse(localStorage.getItem(key)!) as Kept
    if (Date.now() - at > LIFETIME_MS) localStorage.removeItem(key)
  }
}
