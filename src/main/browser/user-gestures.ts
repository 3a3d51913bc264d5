import type { WebContents } from 'electron'

/** How often frames of other sites may open something: the platform doesn't tell of clicks in them. */
const FOREIGN_FRAME_PAUSE_MS = 5000

interface Gestures {
  /** The user has clicked or pressed a key, and nothing has been opened for it yet. */
  isOpen: boolean
  lastForeign: number
}

const gestures = new WeakMap<WebContents, Gestures>()

/** From now on the page may open one window, Task or program for each click or key press in it. */
export function followGestures(page: WebContents): void {
  const own: Gestures = { isOpen: false, lastForeign: Number.NEGATIVE_INFINITY }
  gestures.set(page, own)
  page.on('input-event', (_event, { type }) => {
    if (type === 'mouseDown' || type === 'rawKeyDown' || type === 'keyDown') own.isOpen = true
  })
  // Keys in frames of other sites are told of here alone.
  page.on('before-input-event', (_event, { type }) => {
    if (type === 'keyDown') own.isOpen = true
  })
}

const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : '')

/** Whether the page may open something now. It is taken for granted that it then does. */
export function spendGesture(page: WebContents, referrer = ''): boolean {
  const own = gestures.get(page)
  if (!own) return false
  if (own.isOpen) {
    own.isOpen = false
    return true
  }
  const isForeignFrame = originOf(referrer) !== '' && originOf(referrer) !== originOf(page.getURL())
  if (!isForeignFrame || !page.isFocused() || performance.now() - own.lastForeign < FOREIGN_FRAME_PAUSE_MS)
    return false
  own.lastForeign = performance.now()
  return true
}
