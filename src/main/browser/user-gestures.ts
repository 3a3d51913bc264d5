import type { WebContents } from 'electron'

/** How long the platform itself lets a page act on a click. */
const GESTURE_MS = 5000
/** How often frames of other sites may open something: the platform doesn't tell of clicks in them. */
const FOREIGN_FRAME_PAUSE_MS = 5000
/** One button may save several files. */
const DOWNLOADS_PER_GESTURE = 10

interface Gestures {
  /** When the user last clicked or pressed a key in the page that is there now. */
  last: number
  /** Nothing has been opened for it yet. */
  isOpen: boolean
  /** How many files the page may hand over before the user does something in it again. */
  downloads: number
  /** What the user has answered to the page's refusal to go, since he last did something. */
  leaves?: boolean
  lastForeign: number
}

const gestures = new WeakMap<WebContents, Gestures>()

const isRecent = ({ last }: Gestures) => performance.now() - last < GESTURE_MS

/** From now on the page may open one window, Task or program for each click or key press in it. */
export function followGestures(page: WebContents): void {
  const never = Number.NEGATIVE_INFINITY
  const own: Gestures = { downloads: 1, isOpen: false, last: never, lastForeign: never, leaves: false }
  gestures.set(page, own)
  const note = () => {
    own.last = performance.now()
    own.isOpen = true
    own.downloads = DOWNLOADS_PER_GESTURE
    own.leaves = undefined
  }
  page.on('input-event', (_event, { type }) => {
    if (type === 'mouseDown' || type === 'rawKeyDown' || type === 'keyDown') note()
  })
  // Keys in frames of other sites are told of here alone.
  page.on('before-input-event', (_event, { type }) => {
    if (type === 'keyDown') note()
  })
  // The next page has not been clicked in.
  page.on('did-navigate', () => {
    own.last = never
    own.isOpen = false
  })
}

const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : '')

/** Whether the page may open something now. It is taken for granted that it then does. */
export function spendGesture(page: WebContents, referrer = ''): boolean {
  const own = gestures.get(page)
  if (!own) return false
  if (own.isOpen && isRecent(own)) {
    own.isOpen = false
    return true
  }
  const isForeignFrame = originOf(referrer) !== '' && originOf(referrer) !== originOf(page.getURL())
  if (!isForeignFrame || !page.isFocused() || performance.now() - own.lastForeign < FOREIGN_FRAME_PAUSE_MS)
    return false
  own.lastForeign = performance.now()
  return true
}

/** The user himself leads the page somewhere, which may be a file, or ends it. */
export function noteLead(page: WebContents): void {
  const own = gestures.get(page)
  if (!own) return
  own.downloads = Math.max(own.downloads, 1)
  own.leaves = undefined
}

/** Whether the page goes although it refuses to. It may try that without end, and `ask` holds up the application. */
export function overrulesRefusal(page: WebContents, ask: () => boolean): boolean {
  const own = gestures.get(page)
  if (!own) return true
  own.leaves ??= ask()
  return own.leaves
}

/** Whether the page may hand over a file now: it asks the user each time where to put it, and could do so without end. */
export function spendDownload(page: WebContents): boolean {
  const own = gestures.get(page)
  if (!own) return false
  if (!isRecent(own)) own.downloads = Math.min(own.downloads, 1)
  if (own.downloads === 0) return false
  own.downloads -= 1
  return true
}
