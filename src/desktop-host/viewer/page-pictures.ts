import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsSession, Fields } from '../devtools-pipe.ts'
import { SCREEN } from '../screen.ts'
import type { WebContents } from '../web-contents.ts'
import type { Told } from './messages.ts'

/** A page that hasn't changed for so long rests. */
const REST_MS = 150
/** One that never rests is seen in full at least this often. */
const PREVIEWS_MS = 500
/** A page that hangs gives no picture. */
const PATIENCE_MS = 5000
/** Under way to the viewer. More would only be older when they are seen. */
const MAX_UNDRAWN = 2

/** The viewer's page outlives a cut connection, and leaves out what is older than what it shows. */
let lastNumber = 0

/**
 * Sends the viewer what one page shows. The browser sends pictures while the page changes, but leaves some out, be it
 * the last one, when it has much to do, and knows no screen of high density. So whenever the page rests one is taken,
 * until that brings nothing new.
 */
export class PagePictures {
  #session: DevToolsSession | undefined
  #stopListening = () => {}
  #next: NodeJS.Timeout | undefined
  #isLooking = false
  #isLookDue = false
  #hasEnded = false
  /** What the viewer shows, and what the browser has sent last, as they were packed. */
  #shown = ''
  #sent = ''
  #lastLook = 0
  readonly #undrawn = new Map<number, () => void>()
  /** Plain surfaces and text stay sharp and are packed faster as PNG; the pages of the web are full of photographs. */
  readonly #isOurs: boolean

  constructor(
    readonly page: WebContents,
    readonly tell: (told: Told, picture?: string) => void,
  ) {
    this.#isOurs = page.session.handlers !== undefined
    page.attached.then(
      ({ session }) => this.#start(session),
      () => {},
    )
  }

  #start(session: DevToolsSession): void {
    if (this.#hasEnded) return
    this.#session = session
    this.#stopListening = session.on('Page.screencastFrame', frame => this.#changed(session, frame))
    session.tell('Page.startScreencast', this.#isOurs ? { format: 'png' } : { format: 'jpeg', quality: 90 })
    this.#restIn(REST_MS)
  }

  end(): void {
    this.#hasEnded = true
    clearTimeout(this.#next)
    this.#stopListening()
    this.#session?.tell('Page.stopScreencast')
  }

  drawn(number: number): void {
    this.#undrawn.get(number)?.()
    this.#undrawn.delete(number)
    if (this.#isLookDue) this.#restIn(0)
  }

  #changed(session: DevToolsSession, { data, sessionId }: Fields): void {
    const acknowledge = () => session.tell('Page.screencastFrameAck', { sessionId })
    const isPreview = !this.#isOurs || SCREEN.density !== 1
    // Taking a picture makes the browser send its own once more.
    const isKnown = data === (isPreview ? this.#sent : this.#shown)
    this.#sent = data
    if (isKnown) {
      acknowledge()
      return
    }
    this.#show(data, { density: 1, isPreview }, acknowledge)
    const sinceLook = Date.now() - this.#lastLook
    this.#restIn(isPreview ? Math.max(0, Math.min(REST_MS, PREVIEWS_MS - sinceLook)) : REST_MS)
  }

  #restIn(ms: number): void {
    clearTimeout(this.#next)
    this.#next = setTimeout(() => this.#look(), ms)
  }

  async #look(): Promise<void> {
    this.#isLookDue = this.#isLooking || this.#undrawn.size >= MAX_UNDRAWN
    if (this.#isLookDue) return
    this.#isLooking = true
    const { density } = SCREEN
    const before = this.#sent
    // Packed as the browser packs its own, so that the two can be compared.
    const options = { format: 'png', optimizeForSpeed: true }
    const taken = await Promise.race([
      this.#session!.send('Page.captureScreenshot', options).catch(() => undefined),
      sleep(PATIENCE_MS, undefined, { ref: false }),
    ])
    this.#isLooking = false
    this.#lastLook = Date.now()
    if (this.#isLookDue) this.#restIn(0)
    if (this.#hasEnded || !taken || taken.data === this.#shown) return
    // What came meanwhile is newer, and as good.
    if (before !== this.#sent && this.#isOurs && density === 1) return
    this.#show(taken.data, { density, isPreview: false })
    this.#restIn(REST_MS)
  }

  #show(data: string, kind: { density: number; isPreview: boolean }, onDrawn = () => {}): void {
    this.#shown = data
    const number = ++lastNumber
    this.#undrawn.set(number, onDrawn)
    this.tell({ type: 'picture', page: this.page.id, number, ...kind }, data)
  }
}
