import { setTimeout as sleep } from 'node:timers/promises'
import { browser } from '../browser.ts'
import { BrowserWindow } from '../browser-window.ts'
import { clipboard } from '../clipboard.ts'
import type { Told } from './messages.ts'

/** After that an older text would be pasted, which is worse than a wait. */
const PATIENCE_MS = 5000

/**
 * Three clipboards are one to the user: the desktop's, which the viewer's page reaches, the one that all pages of the
 * hidden browser share, and the main process's own.
 */
export class SharedClipboard {
  /** What the viewer has from here, or gave. The original may hold more than its text. */
  #shared = ''
  #isFollowed = false
  #granted: Promise<unknown> | undefined
  readonly #writeText = clipboard.writeText

  constructor(readonly tell: (told: Told) => void) {
    clipboard.writeText = async text => {
      await this.#writeText(text)
      await this.#inPage(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
    }
  }

  /** Tells the viewer whatever is copied from now on. */
  async follow(): Promise<void> {
    if (this.#isFollowed) return
    this.#isFollowed = true
    for (;;) {
      const text = await this.#inPage(`(${nextCopy})(${this.#shared === ''})`).catch(() => undefined)
      // There is no page yet, or it was loaded anew.
      if (typeof text !== 'string') await sleep(500, undefined, { ref: false })
      else if (text !== '' && text !== this.#shared) {
        this.#shared = text
        this.tell({ type: 'clipboard', text })
      }
    }
  }

  /** Takes over what the desktop's clipboard holds, by media type and in base64. */
  async take(parts: Record<string, string>): Promise<void> {
    const text = Buffer.from(parts['text/plain'] ?? '', 'base64').toString()
    if (text !== '' && text === this.#shared) return
    this.#shared = text
    await this.#writeText(text)
    const filled = this.#inPage(`(${fillClipboard})(${JSON.stringify(parts)})`).catch(() => {})
    // A page that hangs must not keep the user from everything else.
    await Promise.race([filled, sleep(PATIENCE_MS, undefined, { ref: false })])
  }

  /** Only a page of the application's own may touch it unasked; all others ask the user. */
  async #inPage(code: string): Promise<unknown> {
    const page = BrowserWindow.getAllWindows().find(
      window => window.webContents.session.handlers,
    )?.webContents
    if (!page) return undefined
    this.#granted ??= browser().then(({ root }) =>
      root.send('Browser.grantPermissions', {
        origin: 'http://app.localhost',
        permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts'],
      }),
    )
    await this.#granted
    return page.executeJavaScript(code, true)
  }
}

/* These run in a page, as text. */

const nextCopy = (isFirst: boolean) =>
  new Promise<string>((resolve, reject) => {
    const read = () => navigator.clipboard.readText().then(resolve, reject)
    navigator.clipboard.addEventListener('clipboardchange', read, { once: true })
    // The first copy may have come before anybody listened.
    if (isFirst) {
      navigator.clipboard.readText().then(
        text => text !== '' && resolve(text),
        () => undefined,
      )
    }
  })

async function fillClipboard(parts: Record<string, string>): Promise<void> {
  const blobs = Object.entries(parts).map(([type, content]) => {
    const bytes = Uint8Array.from(atob(content), character => character.charCodeAt(0))
    return [type, new Blob([bytes], { type })] as const
  })
  if (blobs.length > 0) await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))])
}
