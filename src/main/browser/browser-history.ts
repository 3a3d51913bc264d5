/*
 * Keeps the visited web pages in one JSON file, one entry for each address, the latest visit in
 * front. Nothing is cached between calls: an operation waits its turn in the queue, reads the
 * file, and writes the whole list back if it has changed. The queue thus keeps two overlapping
 * calls from each starting from the same old list and losing the other's change. Addresses are
 * checked both when they come in and when they are read back.
 */
import { readFile } from 'node:fs/promises'
import type { BrowserHistoryEntry } from '../../shared/browser-records.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'

export const HISTORY_URL_MAX_LENGTH = 2048
const HISTORY_TITLE_MAX_LENGTH = 200
export const HISTORY_ENTRY_LIMIT = 500

/** The address stays as it was visited: with another fragment it is another page. */
function isVisitable(url: unknown): url is string {
  // `canParse` has to come before `new URL`, which throws on a malformed address.
  if (typeof url !== 'string' || url.length > HISTORY_URL_MAX_LENGTH || !URL.canParse(url)) return false
  return /^https?:$/.test(new URL(url).protocol)
}

/**
 * The second `trim` is for a cut that falls just behind a space: 199 letters, a space and another
 * word would otherwise end in that space.
 */
const titleOf = (title: string): string =>
  title.replace(/\s+/g, ' ').trim().slice(0, HISTORY_TITLE_MAX_LENGTH).trim()

/**
 * Applied to each entry by itself, so a bad one is dropped and its neighbours stay. A count of 0
 * or 1.5 is refused, while the time may be any string, even an empty one.
 */
function isEntry(value: unknown): value is BrowserHistoryEntry {
  if (typeof value !== 'object' || value === null) return false
  const { title, url, visitCount, visitedAt } = value as Record<string, unknown>
  const isCounted = Number.isInteger(visitCount) && (visitCount as number) > 0
  return typeof title === 'string' && isVisitable(url) && typeof visitedAt === 'string' && isCounted
}

/** The web pages that the user has visited, in all projects, the last one first. */
export class BrowserHistoryStore {
  /**
   * Belongs to this one store. Code that changes the same file at the same time has to share the
   * store.
   */
  readonly #queue = new SerialQueue()

  constructor(
    readonly file: string,
    readonly now: () => Date = () => new Date(),
  ) {}

  async recordVisit({ title, url }: { title: string; url: string }): Promise<void> {
    if (!isVisitable(url)) return
    await this.#change(entries => {
      const earlier = entries.find(entry => entry.url === url)
      // A visit often starts without a title, so an empty one keeps what is known from before.
      const visit: BrowserHistoryEntry = {
        title: titleOf(title) || earlier?.title || '',
        url,
        visitCount: (earlier?.visitCount ?? 0) + 1,
        visitedAt: this.now().toISOString(),
      }
      // The earlier entry is left out and the new one put in front, which keeps addresses unique
      // and the list in order of visits. Cutting comes last, so a full list of 500 loses its
      // oldest entry only when the address is new.
      return [visit, ...entries.filter(entry => entry !== earlier)].slice(0, HISTORY_ENTRY_LIMIT)
    })
  }

  async updateTitle({ title, url }: { title: string; url: string }): Promise<void> {
    const next = titleOf(title)
    if (!isVisitable(url) || next === '') return
    await this.#change(entries => {
      const known = entries.find(entry => entry.url === url)
      // Handing back the same array tells `#change` that there is nothing to write.
      if (!known || known.title === next) return entries
      return entries.map(entry => (entry === known ? { ...entry, title: next } : entry))
    })
  }

  list({ limit, query = '' }: { limit?: number; query?: string } = {}): Promise<BrowserHistoryEntry[]> {
    // Reading waits in the queue too, so it sees the changes that were asked for before it.
    return this.#queue.run(async () => {
      const words = query.trim().toLowerCase()
      // The query is looked for as one piece, not word by word, and an empty one matches
      // everything. The line break keeps a match from running from the title into the address.
      const found = (await this.#read()).filter(({ title, url }) =>
        `${title}\n${url}`.toLowerCase().includes(words),
      )
      // A limit of 0 means no limit, just as a missing one does.
      return limit ? found.slice(0, limit) : found
    })
  }

  async removeEntry(url: string): Promise<void> {
    if (!isVisitable(url)) return
    await this.#change(entries =>
      entries.some(entry => entry.url === url) ? entries.filter(entry => entry.url !== url) : entries,
    )
  }

  clear(): Promise<void> {
    return this.#queue.run(() => this.#write([]))
  }

  /** Writes only what has changed. */
  #change(change: (entries: BrowserHistoryEntry[]) => BrowserHistoryEntry[]): Promise<void> {
    return this.#queue.run(async () => {
      const entries = await this.#read()
      const changed = change(entries)
      if (changed !== entries) await this.#write(changed)
    })
  }

  /** A damaged file counts as empty. One that can't be read stays, and fails whoever needs it. */
  async #read(): Promise<BrowserHistoryEntry[]> {
    let text: string
    try {
      text = await readFile(this.file, 'utf8')
    } catch (error) {
      if (isNotFound(error)) return []
      throw error
    }
    try {
      // A top-level `null` makes this line throw, which also ends in an empty list.
      const { entries } = JSON.parse(text)
      return Array.isArray(entries) ? entries.filter(isEntry) : []
    } catch {
      return []
    }
  }

  async #write(entries: BrowserHistoryEntry[]): Promise<void> {
    const content = JSON.stringify({ entries, schemaVersion: 1 }, null, 2)
    // The list tells what the user has read, so the mode lets only the file's owner read and write
    // it.
    await writeFileAtomically(this.file, content, { createFolder: true, mode: 0o600 })
  }
}
