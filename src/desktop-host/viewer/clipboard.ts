import { setTimeout as sleep } from 'node:timers/promises'
import { browser } from '../browser.ts'
import { BrowserWindow } from '../browser-window.ts'
import { clipboard } from '../clipboard.ts'
import type { Told } from './messages.ts'

/** After that an older text would be pasted, which is worse than a wait. */
const PATIENCE_MS = 5000

/** What was copied, by media type and in base64. */
type Parts = Record<string, string>

/**
 * Three clipboards are one to the user: the desktop's, which the viewer's page reaches, the one that all pages of the
 * hidden browser share, and the main process's own.
 */
export class SharedClipboard {
  /** What the viewer has from here, or gave. The original may hold more formats. */
  #shared = ''
  #isFollowed = false
  #granted: Promise<unknown> | undefined
  readonly #writeText = clipboard.writeText

  constructor(readonly tell: (told: Told) => void) {
    const { write } = clipboard
    clipboard.writeText = async text => {
      await this.#writeText(text)
      await this.#fill({ 'text/plain': Buffer.from(text).toString('base64') })
    }
    clipboard.write = async items => {
      await write(items)
      const parts: Parts = {}
      for (const item of items) {
        for (const type of item.types) {
          parts[type] = Buffer.from(await (await item.getType(type)).arrayBuffer()).toString('base64')
        }
      }
      await this.#fill(parts)
    }
  }

  /** Tells the viewer whatever is copied from now on. */
  async follow(): Promise<void> {
    if (this.#isFollowed) return
    this.#isFollowed = true
    for (;;) {
      const copied = (await this.#inPage(`(${nextCopy})(${this.#shared === ''})`).catch(() => undefined)) as
        | Parts
        | undefined
      // There is no page yet, or it was loaded anew.
      if (!copied) await sleep(500, undefined, { ref: false })
      else if (nameOf(copied) !== '' && nameOf(copied) !== this.#shared) {
        this.#shared = nameOf(copied)
        this.tell({ type: 'clipboard', parts: copied })
      }
    }
  }

  /** Takes over what the desktop's clipboard holds. */
  async take(parts: Parts): Promise<void> {
    if (nameOf(parts) === this.#shared && this.#shared !== '') return
    this.#shared = nameOf(parts)
    await this.#writeText(textOf(parts))
    // What the browser doesn't take, such as an enormous picture, isn't there to paste, nor is what was copied before.
    const filled = this.#fill(parts).catch(() => this.#fill({ 'text/plain': '' }).catch(() => {}))
    // A page that hangs must not keep the user from everything else.
    await Promise.race([filled, sleep(PATIENCE_MS, undefined, { ref: false })])
  }

  #fill = (parts: Parts): Promise<unknown> => this.#inPage(`(${fillClipboard})(${JSON.stringify(parts)})`)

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

const textOf = (parts: Parts) => Buffer.from(parts['text/plain'] ?? '', 'base64').toString()
/** The same text in other formats is the same copy. */
const nameOf = (parts: Parts) => textOf(parts) || (parts['image/png'] ?? '')

/* These run in a page, as text. */

interface Copies {
  latest?: Parts
  take?: (copied: Parts) => void
}

/** The listener stays: one copy may follow another while somebody is still being told of the first. */
function nextCopy(isFirst: boolean): Promise<Parts> {
  const clipboard = navigator.clipboard as Clipboard & { copies?: Copies }
  const read = async () => {
    const parts: Parts = {}
    for (const item of await clipboard.read()) {
      for (const type of item.types) {
        const bytes = new Uint8Array(await (await item.getType(type)).arrayBuffer())
        parts[type] = (bytes as unknown as { toBase64(): string }).toBase64()
      }
    }
    return parts
  }
  const listen = () => {
    const copies: Copies = {}
    let changes = 0
    const tell = async () => {
      const number = ++changes
      // It can't be read at any moment, as when something new is just being copied.
      for (let attempt = 0; attempt < 10; attempt++) {
        const parts = await read().catch(() => undefined)
        if (number !== changes) return
        if (parts) {
          if (copies.take) copies.take(parts)
          else copies.latest = parts
          copies.take = undefined
          return
        }
        await new Promise(resolve => setTimeout(resolve, 50))
      }
    }
    clipboard.addEventListener('clipboardchange', tell)
    // The first copy may have come before anybody listened.
    if (isFirst) void tell()
    return copies
  }
  clipboard.copies ??= listen()
  const { copies } = clipboard
  return new Promise(resolve => {
    if (copies.latest) resolve(copies.latest)
    else copies.take = resolve
    copies.latest = undefined
  })
}

async function fillClipboard(parts: Record<string, string>): Promise<void> {
  const blobs = Object.entries(parts).map(([type, content]) => {
    const bytes = Uint8Array.from(atob(content), character => character.charCodeAt(0))
    return [type, new Blob([bytes], { type })] as const
  })
  if (blobs.length > 0) await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))])
}
