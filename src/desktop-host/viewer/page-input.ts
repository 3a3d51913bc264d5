import { setTimeout as sleep } from 'node:timers/promises'
import type { Fields } from '../devtools-pipe.ts'
import type { WebContents } from '../web-contents.ts'

/** A page that hangs must not swallow what comes after its awakening. */
const PATIENCE_MS = 1000

/**
 * What one page is to feel, one thing after another: while it asks the host what to do with a key, it would miss the
 * next. Moves and turns of the wheel that wait become one.
 */
export class PageInput {
  #waiting: { method: string; params: Fields }[] = []
  #isBusy = false

  constructor(readonly page: WebContents) {}

  async send(method: string, params: Fields): Promise<void> {
    const last = this.#waiting.at(-1)?.params
    if (last && last.type === params.type && /^(mouseMoved|mouseWheel)$/.test(params.type)) {
      this.#waiting.pop()
      if (params.type === 'mouseWheel') {
        params.deltaX += last.deltaX
        params.deltaY += last.deltaY
      }
    }
    this.#waiting.push({ method, params })
    if (this.#isBusy) return
    this.#isBusy = true
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      const done = this.page.attached.then(({ session }) => session.send(next!.method, next!.params))
      await Promise.race([done.catch(() => {}), sleep(PATIENCE_MS, undefined, { ref: false })])
    }
    this.#isBusy = false
  }
}
