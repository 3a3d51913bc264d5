import { app, type WebContents } from 'electron'

/*
 * What a page of the web may take from its user. A press in it counts for a moment, and only until he goes on to
 * something else: of all presses in the application, the last one alone.
 */

/** How long the platform itself lets a page act on a click. */
const GESTURE_MS = 5000
/** How often frames of other sites may open something: the platform doesn't tell of clicks in them. */
const FOREIGN_FRAME_PAUSE_MS = 5000
/** One button may save several files. */
const DOWNLOADS_PER_GESTURE = 10

interface Press {
  page: WebContents
  at: number
  /** A click or Enter, which lead somewhere, and no letter. */
  isDeed: boolean
  /** Nothing has been opened for it yet. */
  isOpen: boolean
  /** How many files the page may still hand over for it. */
  downloads: number
}

let latest: Press | undefined

interface Gestures {
  /** Somebody has led the page to where it isn't yet, by this press or without any. */
  lead?: { press: Press | undefined }
  /** What the user has answered to the page's refusal to go, since he last did something. */
  leaves?: boolean
  lastForeign: number
}

const gestures = new WeakMap<WebContents, Gestures>()

/** Call before the first window is made. */
export function followPresses(): void {
  app.on('web-contents-created', (_event, page) => {
    const note = (isDeed: boolean) => {
      latest = { at: performance.now(), downloads: DOWNLOADS_PER_GESTURE, isDeed, isOpen: true, page }
      const own = gestures.get(page)
      if (own) own.leaves = undefined
    }
    // Keys come with more than the platform's types know.
    page.on('input-event', (_event, input: Electron.InputEvent & { key?: string }) => {
      if (input.type === 'mouseDown') note(true)
      else if (input.type === 'rawKeyDown' || input.type === 'keyDown') note(input.key === 'Enter')
    })
    // Keys in frames of other sites are told of here alone.
    page.on('before-input-event', (_event, { key, type }) => {
      if (type === 'keyDown') note(key === 'Enter')
    })
  })
}

/** From now on the page may open one window, Task or program for each click or key press in it. */
export function followGestures(page: WebContents): void {
  const own: Gestures = { lastForeign: Number.NEGATIVE_INFINITY, lead: { press: latest }, leaves: false }
  gestures.set(page, own)
  page.on('did-navigate', () => {
    own.lead = undefined
    if (latest?.page !== page) return
    // The next page has not been clicked in. It may be there for the file alone that the click was for.
    latest.isOpen = false
    latest.downloads = Math.min(latest.downloads, 1)
  })
}

/** The user no longer looks at what he has pressed in. */
export function endGesture(page: WebContents): void {
  if (latest?.page === page) Object.assign(latest, { downloads: 0, isOpen: false })
}

/** Whether nothing has been pressed since, but in this page. */
export function staysWith(page: WebContents): () => boolean {
  const before = latest
  return () => latest === before || latest?.page === page
}

const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : '')

const isRecent = ({ at }: Press) => performance.now() - at < GESTURE_MS

/** For frames of other sites, and what the browser itself shows in a page: that the user is in it has to do. */
function spendForeign(page: WebContents, own: Gestures): boolean {
  if (!page.isFocused() || performance.now() - own.lastForeign < FOREIGN_FRAME_PAUSE_MS) return false
  own.lastForeign = performance.now()
  return true
}

/** Whether the page may open something now. It is taken for granted that it then does. */
export function spendGesture(page: WebContents, referrer = ''): boolean {
  const own = gestures.get(page)
  if (!own) return false
  if (latest?.page === page && latest.isOpen && isRecent(latest)) {
    latest.isOpen = false
    return true
  }
  const isForeignFrame = originOf(referrer) !== '' && originOf(referrer) !== originOf(page.getURL())
  return isForeignFrame && spendForeign(page, own)
}

/** The user himself leads the page somewhere, which may be a file, or ends it. */
export function noteLead(page: WebContents): void {
  const own = gestures.get(page)
  if (!own) return
  own.lead = { press: latest }
  own.leaves = undefined
}

/** Whether the page goes although it refuses to. It may try that without end, and `ask` holds up the application. */
export function overrulesRefusal(page: WebContents, ask: () => boolean): boolean {
  const own = gestures.get(page)
  if (!own) return true
  // One that would go by itself stays, rather than that its user is asked in the middle of something else.
  if (own.leaves === undefined && !own.lead && !page.isFocused()) return false
  own.leaves ??= ask()
  own.lead = undefined
  return own.leaves
}

/** Whether the page may hand over a file now: the user is asked where to put it, and what he types goes there. */
export function spendDownload(page: WebContents, origin: string, isShown: boolean): boolean {
  const own = gestures.get(page)
  if (!own) return false
  const led = own.lead?.press
  // What he has asked for himself is a file. It may be there before its Task is.
  if (led && led === latest && (isShown || (led.isDeed && isRecent(led)))) {
    own.lead = undefined
    return true
  }
  if (latest?.page === page) {
    // Some begin after a while, and are awaited.
    if (!isRecent(latest)) latest.downloads = Math.min(latest.downloads, 1)
    latest.downloads -= 1
    return latest.downloads >= 0
  }
  return origin !== originOf(page.getURL()) && spendForeign(page, own)
}
