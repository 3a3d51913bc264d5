import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsSession, Fields } from '../devtools-pipe.ts'
import { SCREEN } from '../screen.ts'
import type { WebContents } from '../web-contents.ts'
import type { Told } from './messages.ts'

/** A page that hasn't changed for so long rests. */
const REST_MS = 150
/** A look would hold up the next letter. Where nothing seems to be missing it waits until nobody types. */
const CALM_REST_MS = 300
/** One that never rests is seen in full at least this often. */
const PREVIEWS_MS = 500
/** A page that hangs gives no picture. When it goes on, the next one mustn't be far. */
const PATIENCE_MS = 2000
/** Under way to the viewer. More would only be older when they are seen. */
const MAX_UNDRAWN = 3
/** The browser leaves pictures out while so many have no receipt. */
const MAX_UNACKNOWLEDGED = 3
/** The browser may send short changes whole. What turns for minutes would keep the machine busy, so it gets fewer. */
const PICTURE_MS = 33
const BURST_MS = 500
/** Text and plain surfaces are packed faster as PNG. One that becomes larger than this is full of photographs. */
const MAX_PNG_LENGTH = 750_000
/** How the text of a JPEG begins. */
const JPEG = '/9j/'

/** Receipts for the pictures of a cut connection may still come; they mean none of the next. */
let lastNumber = 0

/**
 * Sends the viewer what one page shows. The browser sends pictures while the page changes, but leaves some out, be it
 * the last one, when it has much to do. So whenever the page rests one is taken, until that brings nothing new.
 */
export class PagePictures {
  #session: DevToolsSession | undefined
  #stopListening = () => {}
  #next: NodeJS.Timeout | undefined
  #isLooking = false
  #isLookDue = false
  #hasEnded = false
  /** What the viewer shows, and the preview that the browser has sent last, as they were packed. */
  #shown = ''
  #preview = ''
  #lastLook = 0
  /** Whether two looks have brought nothing new: what changes during one may be left out, too. */
  #isCertain = false
  readonly #undrawn = new Set<number>()
  /** The latest one that waits until the viewer has drawn those before. */
  #waiting: { data: string; isPreview: boolean } | undefined
  /** When the receipts for the latest pictures left. */
  readonly #receipts: { sentAt: number }[] = []
  #rest = REST_MS
  /** When the browser would have sent its pictures, had it done so evenly. */
  #budget = 0
  /** The application's own pages are always sharp. */
  readonly #isOurs: boolean
  /** Whether the browser packs its pictures with losses, as is faster for photographs. */
  #hasPreviews = false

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
    session.tell('Page.startScreencast', { format: 'png' })
    this.#restIn(REST_MS)
  }

  /** Lets the browser pack the next pictures as suits the one that has just come as PNG. */
  #followSize({ length }: string): void {
    const size = length / SCREEN.density ** 2
    // One that is about as large wouldn't change it each time.
    const hasPreviews = size > (this.#hasPreviews ? MAX_PNG_LENGTH / 2 : MAX_PNG_LENGTH)
    if (this.#isOurs || hasPreviews === this.#hasPreviews) return
    this.#hasPreviews = hasPreviews
    this.#session!.tell('Page.stopScreencast')
    this.#session!.tell(
      'Page.startScreencast',
      hasPreviews ? { format: 'jpeg', quality: 90 } : { format: 'png' },
    )
  }

  end(): void {
    this.#hasEnded = true
    clearTimeout(this.#next)
    this.#stopListening()
    this.#session?.tell('Page.stopScreencast')
  }

  drawn(number: number): void {
    this.#undrawn.delete(number)
    const next = this.#waiting
    this.#waiting = undefined
    if (next) this.#send(next)
    else if (this.#isLookDue) this.#restIn(0)
  }

  #changed(session: DevToolsSession, { data, sessionId, metadata }: Fields): void {
    this.#budget = Math.max(this.#budget, Date.now() - BURST_MS) + PICTURE_MS
    const receipt = { sentAt: Infinity }
    const acknowledge = () => {
      receipt.sentAt = Date.now()
      session.tell('Page.screencastFrameAck', { sessionId })
    }
    const wait = this.#budget - Date.now()
    if (wait > 0) setTimeout(acknowledge, wait)
    else acknowledge()

    this.#receipts.push(receipt)
    const oldest = this.#receipts.at(-MAX_UNACKNOWLEDGED)?.sentAt ?? 0
    this.#rest = metadata.timestamp * 1000 > oldest ? CALM_REST_MS : REST_MS
    this.#receipts.splice(0, this.#receipts.length - MAX_UNACKNOWLEDGED)

    const isPreview = data.startsWith(JPEG)
    // Taking a picture makes the browser send its own once more.
    if (data === (isPreview ? this.#preview : this.#shown)) return
    if (isPreview) this.#preview = data
    this.#show(data, isPreview)
    if (!isPreview) this.#followSize(data)
    const sinceLook = Date.now() - this.#lastLook
    this.#restIn(isPreview ? Math.max(0, Math.min(REST_MS, PREVIEWS_MS - sinceLook)) : this.#rest)
  }

  /** The user has pressed a key. Taking a picture just now would hold up the one of what it does. */
  awaitChange(): void {
    if (this.#next) this.#restIn(this.#rest)
  }

  #restIn(ms: number): void {
    clearTimeout(this.#next)
    if (this.#hasEnded) return
    this.#next = setTimeout(() => this.#look(), ms)
  }

  async #look(): Promise<void> {
    this.#next = undefined
    this.#isLookDue = this.#isLooking || this.#undrawn.size >= MAX_UNDRAWN
    if (this.#isLookDue) return
    this.#isLooking = true
    const before = this.#shown
    // Packed as the browser packs its own, so that the two can be compared.
    const options = { format: 'png', optimizeForSpeed: true }
    const taken = this.page.takePicture(options).then(
      data => this.#taken(data, before),
      () => this.#restIn(PREVIEWS_MS),
    )
    const isLate = await Promise.race([taken, sleep(PATIENCE_MS, true, { ref: false })])
    this.#isLooking = false
    this.#lastLook = Date.now()
    // It may still come. But the browser forgets some, as when one document gives way to the next.
    if (isLate || this.#isLookDue) this.#restIn(REST_MS)
  }

  #taken(data: string, before: string): void {
    if (this.#hasEnded) return
    if (data === this.#shown) {
      if (!this.#isCertain) this.#restIn(PREVIEWS_MS)
      this.#isCertain = true
      return
    }
    // What came meanwhile is newer, and as good. Only what was new then: nothing else has made sure of a further look.
    if (before !== this.#shown && !this.#hasPreviews) return
    this.#show(data, false)
    this.#followSize(data)
    this.#restIn(REST_MS)
  }

  #show(data: string, isPreview: boolean): void {
    this.#shown = data
    this.#isCertain = false
    if (this.#undrawn.size < MAX_UNDRAWN) this.#send({ data, isPreview })
    else this.#waiting = { data, isPreview }
  }

  #send({ data, isPreview }: { data: string; isPreview: boolean }): void {
    const number = ++lastNumber
    this.#undrawn.add(number)
    const kind = { number, density: SCREEN.density, isPreview, hasPreviews: isPreview || this.#hasPreviews }
    this.tell({ type: 'picture', page: this.page.id, ...kind }, data)
  }
}
