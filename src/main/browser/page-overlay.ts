/*
 * Shows the find bar and the zoom percentage in one shared small window over a web page's upper
 * right corner. An opening waits in `readyFor` for the window and for its page's ready message,
 * then records itself in `shown`, pushes the content and shows the window. Each opening takes a
 * new number from `latest`, so of several that overlap only the newest goes on. Keys pressed in
 * the window and requests from its page come back here and act on the page in `shown`.
 * `registerOverlayMessages` has to run before an opening can finish, as it receives the ready
 * message.
 */
import type { BrowserWindow, Input } from 'electron'
import { z } from 'zod'
import type { BrowserOverlayShow } from '../../shared/browser-records.ts'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { shortcutKey } from '../../shared/shortcut-key.ts'
import { FLOATING, mainWindow, OverlayWindow } from '../windows/overlays/overlay-window.ts'
import { PageSignal } from '../windows/overlays/page-answers.ts'
import { answerRequest, receiveMessage } from '../windows/window-messages.ts'
import type { BrowserPage } from './browser-page.ts'
import { isPlainPrimaryKey } from './page-links.ts'
import { cornerOver, FIND_BAR, ZOOM_BADGE } from './page-place.ts'
import { type ZoomChange, zoomedBy } from './zoom-steps.ts'

/**
 * Web pages lie over everything that the main window draws. So the find bar and the zoom percentage have a small window
 * of their own, over the page's corner.
 */

const BADGE_MS = 3000

/**
 * Set only once the window is ready, so an opening that still waits can't be seen here.
 */
let shown: { mode: 'find' | 'zoom'; page: BrowserPage } | undefined
let openings = 0
/** Whoever waits for the window's page looks whether something newer was asked for meanwhile. */
let latest = 0
let badgeTimer: NodeJS.Timeout | undefined

/**
 * Given by the overlay's own page when it listens. `gone` resets it, because a new window's page
 * has to report again before anything is pushed to it.
 */
const contentReady = new PageSignal()
const overlay: OverlayWindow = new OverlayWindow({
  view: 'native-browser-overlay',
  look: () => ({ ...FLOATING, closable: false, hasShadow: false, movable: false }),
  created: window => {
    // The platform gives the keyboard to whatever the user has turned to.
    window.on('blur', () => closeFind({ returnsFocus: false }))
    // While the find bar has the keyboard, the web page doesn't get these keys, so find and zoom
    // are handled here too. Escape during composition belongs to the input method. Only handled
    // keys reach `preventDefault`; the rest go on to the text field.
    window.webContents.on('before-input-event', (event, input) => {
      if (shown?.mode !== 'find') return
      const zoom = zoomChangeFor(input)
      if (input.type === 'keyDown' && input.key === 'Escape' && !input.isComposing) closeFind()
      else if (zoom) zoomPage(shown.page, zoom)
      else if (isFindKey(input)) overlay.push(IPC_CHANNELS.BROWSER_FIND_FOCUS)
      else return
      event.preventDefault()
    })
  },
  gone: () => {
    contentReady.reset()
    closeFind({ returnsFocus: false })
    hideBadge()
  },
})

export const isFindKey = (input: Input): boolean => isPlainPrimaryKey(input) && shortcutKey(input) === 'f'

const ZOOM_KEYS: Record<string, ZoomChange> = { '+': 'in', '=': 'in', '-': 'out', '0': 'reset' }

/** On most keyboards "+" needs Shift. */
export function zoomChangeFor(input: Input): ZoomChange | undefined {
  // With Shift held only the typed character counts: Ctrl+Shift and "=" on a US keyboard arrives
  // as "+" and zooms in, while "_" from the minus key gives nothing.
  if (input.type !== 'keyDown' || !(input.control || input.meta) || input.alt) return undefined
  return ZOOM_KEYS[input.key] ?? (input.shift ? undefined : ZOOM_KEYS[shortcutKey(input)])
}

/** Makes the window ahead, so that the first find opens at once. */
export function prepareOverlay(): void {
  setImmediate(() => overlay.prepare())
}

export const destroyOverlay = (): void => {
  // An opening that still waits finds its number outdated and gives up, instead of using the
  // destroyed window.
  latest += 1
  overlay.destroy()
}

/** The window with its page listening; nothing when something newer was asked for, or the page is gone. */
async function readyFor(page: BrowserPage, size: typeof FIND_BAR): Promise<BrowserWindow | undefined> {
  // A find that takes number 5 and then waits gives up if a zoom takes 6 meanwhile, because 5 is
  // no longer `latest`. The window and the page are checked after the waits too, since either can
  // go away during them.
  latest += 1
  const own = latest
  const window = await overlay.ready()
  if (!window || !(await contentReady.given())) return undefined
  if (own !== latest || window.isDestroyed() || !page.isShown) return undefined
  placeOver(window, page, size)
  return window
}

function placeOver(window: BrowserWindow, page: BrowserPage, size: typeof FIND_BAR): void {
  const owner = mainWindow()
  // With the window's content at x 100, a page at x 300 that is 900 wide and the 360 wide bar, the
  // bar starts at 100 + 300 + 900 - 360 - 8 = 932.
  if (owner) window.setBounds(cornerOver(owner.getContentBounds(), page.view.getBounds(), size))
}

export function followPlace(): void {
  const window = overlay.current()
  if (shown && window) placeOver(window, shown.page, shown.mode === 'find' ? FIND_BAR : ZOOM_BADGE)
}

export async function openFind(page: BrowserPage): Promise<void> {
  if (!page.isShown) return
  // A find on another page ends first, which clears the matches marked there. The same page keeps
  // its find, and the bar is shown again.
  if (shown && shown.page !== page) closeFind({ returnsFocus: false })
  hideBadge()
  const window = await readyFor(page, FIND_BAR)
  if (!window) return
  shown = { mode: 'find', page }
  openings += 1
  // The badge leaves the window unable to take the keyboard, and the find bar needs it for typing.
  window.setFocusable(true)
  overlay.push(IPC_CHANNELS.BROWSER_OVERLAY_SHOW, {
    mode: 'find',
    requestId: openings,
  } satisfies BrowserOverlayShow)
  overlay.show()
}

export function closeFind({ returnsFocus = true } = {}): void {
  if (shown?.mode !== 'find') return
  const { page } = shown
  // Cleared before hiding, because a window that hides can lose the keyboard, and its `blur` calls
  // this method again. That second call then ends at the first line.
  shown = undefined
  overlay.hide()
  overlay.current()?.setFocusable(false)
  if (page.isGone) return
  page.contents.stopFindInPage('clearSelection')
  if (returnsFocus) page.contents.focus()
}

export function zoomPage(page: BrowserPage, change: ZoomChange): void {
  page.zoomFactor = zoomedBy(page.zoomFactor, change)
  page.applyZoom()
  void showBadge(page)
}

async function showBadge(page: BrowserPage): Promise<void> {
  if (!page.isShown) return
  // Both share one window, so zooming ends a find and gives the keyboard back to the page.
  closeFind()
  const window = await readyFor(page, ZOOM_BADGE)
  if (!window) return
  shown = { mode: 'zoom', page }
  window.setFocusable(false)
  // The factor is read after the wait, so the percentage is the current one. Rounding turns 1.1 *
  // 100, which is 110.00000000000001, into 110.
  overlay.push(IPC_CHANNELS.BROWSER_OVERLAY_SHOW, {
    mode: 'zoom',
    zoomPercent: Math.round(page.zoomFactor * 100),
  } satisfies BrowserOverlayShow)
  // Zooming again starts the three seconds anew, so an earlier timer can't hide the newer badge.
  clearTimeout(badgeTimer)
  badgeTimer = setTimeout(hideBadge, BADGE_MS)
  overlay.show({ takesFocus: false })
}

function hideBadge(): void {
  clearTimeout(badgeTimer)
  if (shown?.mode !== 'zoom') return
  shown = undefined
  overlay.hide()
}

/** The page is hidden, gone, or as large as the window. */
export function leavePage(page: BrowserPage): void {
  if (shown?.page !== page) return
  closeFind({ returnsFocus: false })
  hideBadge()
}

/** The matches that a page has found. */
export function tellMatches(page: BrowserPage, activeMatchOrdinal: number, matches: number): void {
  // Results can come in after the find was closed or moved to another page; those are dropped.
  if (shown?.mode !== 'find' || shown.page !== page) return
  overlay.push(IPC_CHANNELS.BROWSER_FIND_RESULT, { activeMatchOrdinal, matches })
}

const findQuerySchema = z.object({ query: z.string().max(500), findNext: z.boolean(), forward: z.boolean() })

export function registerOverlayMessages(): void {
  const from = overlay.current
  receiveMessage(IPC_CHANNELS.BROWSER_OVERLAY_CONTENT_READY, { from }, () => contentReady.give())
  answerRequest(IPC_CHANNELS.BROWSER_FIND_CLOSE, { from }, () => closeFind())
  answerRequest(
    IPC_CHANNELS.BROWSER_FIND_QUERY,
    { from, payload: findQuerySchema },
    ({ query, ...options }) => {
      if (shown?.mode !== 'find' || shown.page.isGone) return
      // `findInPage` needs some text. An emptied field therefore clears the marks, and the count
      // of 0 of 0 is sent from here, as no search will report one.
      if (query !== '') {
        shown.page.contents.findInPage(query, options)
        return
      }
      shown.page.contents.stopFindInPage('clearSelection')
      tellMatches(shown.page, 0, 0)
    },
  )
}
