import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'

/** A line of the journal. Without a value the key was removed, without a key everything was. */
type Change = [key?: string, value?: string]

/** How much the journal may hold that has been overtaken before it is written anew. */
const OVERTAKEN_BYTES = 4_000_000

/**
 * The browser writes down what pages have stored when it ends, or many seconds later, and can't be asked to do it sooner.
 * So every change also goes into a journal at once. It goes when the browser has ended in order; after a crash the next
 * start takes what is missing from there.
 */
export class KeptStorage {
  readonly #file: string
  /** Stays open: the application's process does nothing else while it writes, and closing takes the longest. */
  #journal: number | undefined
  readonly #pages = new Set<DevToolsSession>()
  #teller: DevToolsSession | undefined
  #isCleared = false
  #values = new Map<string, string | undefined>()
  #overtaken = 0

  constructor(file: string) {
    this.#file = file
    if (!existsSync(file)) return
    for (const line of readFileSync(file, 'utf8').split('\n')) {
      try {
        this.#take(JSON.parse(line))
      } catch {
        // The end of the file, where the crash may have cut a change short.
      }
    }
    this.#writeAnew()
  }

  /** Whether the last run left changes that the browser may not have written. */
  get hasChanges(): boolean {
    return this.#isCleared || this.#values.size > 0
  }

  /** Brings a page's storage up to date, in that page. */
  restoreScript(): string {
    const restore = (isCleared: boolean, changes: Change[]) => {
      if (isCleared) localStorage.clear()
      for (const [key, value] of changes) if (value === undefined) localStorage.removeItem(key!)
      for (const [key, value] of changes) if (value !== undefined) localStorage.setItem(key!, value)
    }
    return `(${restore})(${this.#isCleared}, ${JSON.stringify([...this.#values].map(changeOf))})`
  }

  /** Listens while the page is there. All pages share the storage, so one of them tells of all changes. */
  follow(page: DevToolsSession): void {
    this.#pages.add(page)
    const tell = (change: (params: Fields) => Change) => (params: Fields) => {
      if (params.storageId.isLocalStorage) this.#write(change(params))
    }
    page.on(
      'DOMStorage.domStorageItemAdded',
      tell(({ key, newValue }) => [key, newValue]),
    )
    page.on(
      'DOMStorage.domStorageItemUpdated',
      tell(({ key, newValue }) => [key, newValue]),
    )
    page.on(
      'DOMStorage.domStorageItemRemoved',
      tell(({ key }) => [key]),
    )
    page.on(
      'DOMStorage.domStorageItemsCleared',
      tell(() => []),
    )
    page.on('detached', () => {
      this.#pages.delete(page)
      if (page === this.#teller) this.#listenTo([...this.#pages][0])
    })
    if (!this.#teller) this.#listenTo(page)
  }

  #listenTo(page: DevToolsSession | undefined): void {
    this.#teller = page
    page?.tell('DOMStorage.enable')
  }

  /** The browser has written everything itself. */
  end(): void {
    this.#closeJournal()
    rmSync(this.#file, { force: true })
  }

  #write(change: Change): void {
    this.#take(change)
    try {
      if (this.#overtaken > OVERTAKEN_BYTES) this.#writeAnew()
      else {
        this.#journal ??= openSync(this.#file, 'a', 0o600)
        writeFileSync(this.#journal, lineOf(change))
      }
    } catch (error) {
      console.warn('What a page has stored could not be kept for the case of a crash:', error)
    }
  }

  #take([key, value]: Change): void {
    if (key === undefined) {
      this.#isCleared = true
      this.#values.clear()
      this.#overtaken = Number.POSITIVE_INFINITY
      return
    }
    this.#overtaken += this.#values.get(key)?.length ?? 0
    this.#values.set(key, value)
  }

  #closeJournal(): void {
    if (this.#journal !== undefined) closeSync(this.#journal)
    this.#journal = undefined
  }

  #writeAnew(): void {
    this.#closeJournal()
    const changes: Change[] = [...this.#values].map(changeOf)
    if (this.#isCleared) changes.unshift([])
    mkdirSync(path.dirname(this.#file), { recursive: true })
    writeFileSync(`${this.#file}.tmp`, changes.map(lineOf).join(''), { mode: 0o600 })
    renameSync(`${this.#file}.tmp`, this.#file)
    this.#overtaken = 0
  }
}

const changeOf = ([key, value]: [string, string | undefined]): Change =>
  value === undefined ? [key] : [key, value]
const lineOf = (change: Change): string => `${JSON.stringify(change)}\n`
