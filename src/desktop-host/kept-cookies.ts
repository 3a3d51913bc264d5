import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { DevToolsPipe, Fields } from './devtools-pipe.ts'

const SAVE_DELAY_MS = 1000

/**
 * The browser keeps a group of pages apart in memory alone. So that a sign-in outlives the run, as it does on Electron,
 * their lasting cookies are written down.
 */
export class KeptCookies {
  #timer: NodeJS.Timeout | undefined
  #written = ''

  constructor(
    readonly file: string,
    readonly pipe: DevToolsPipe,
    readonly browserContextId: string,
  ) {}

  async restore(): Promise<void> {
    if (!existsSync(this.file)) return
    try {
      const cookies: Fields[] = JSON.parse(readFileSync(this.file, 'utf8'))
      const now = Date.now() / 1000
      const lasting = cookies.filter(({ expires }) => expires > now).map(settable)
      const { browserContextId } = this
      if (lasting.length > 0)
        await this.pipe.root.send('Storage.setCookies', { browserContextId, cookies: lasting })
    } catch (error) {
      console.warn('The cookies of the last run could not be restored:', error)
    }
  }

  /** Pages load in bursts. */
  saveSoon(): void {
    this.#timer ??= setTimeout(() => void this.save(), SAVE_DELAY_MS).unref()
  }

  async save(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const { browserContextId, file, pipe } = this
    try {
      const { cookies } = await pipe.root.send('Storage.getCookies', { browserContextId })
      const lasting = JSON.stringify((cookies as Fields[]).filter(({ session }) => !session))
      if (lasting === this.#written) return
      mkdirSync(path.dirname(file), { recursive: true })
      writeFileSync(`${file}.tmp`, lasting, { mode: 0o600 })
      renameSync(`${file}.tmp`, file)
      this.#written = lasting
    } catch (error) {
      console.warn('Cookies could not be kept for the next run:', error)
    }
  }
}

/** A cookie for one host alone is known by its address; with a domain the browser would give it to all hosts below. */
function settable({ domain, session, size, ...cookie }: Fields): Fields {
  if (domain.startsWith('.')) return { ...cookie, domain }
  return { ...cookie, url: `${cookie.secure ? 'https' : 'http'}://${domain}${cookie.path}` }
}
