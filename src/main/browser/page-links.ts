import type { BrowserWindow, HandlerDetails, WebContents, WindowOpenHandlerResponse } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'
import { installEditContextMenu } from '../windows/edit-context-menu.ts'
import { openExternalLink } from '../windows/external-links.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { askBeforeLeaving } from '../windows/leave-question.ts'
import { refuseQuit } from '../windows/quit.ts'
import { pageAddress } from './browser-page.ts'
import { leaveForProgram, webPagePreferences } from './browser-session.ts'
import { holdDialogs } from './page-dialogs.ts'
import {
  followGestures,
  inheritPress,
  isAwaited,
  noteLead,
  overrulesRefusal,
  spendGesture,
} from './user-gestures.ts'

const POPUP_SIZE = { width: 520, height: 760 }
/** A page that is there sooner comes up whole, without a white window before it. */
const SLOW_POPUP_MS = 1000

/** Frames are also made of what the page itself has written. */
const MADE_BY_PAGE = /^(?:about|blob|data):/i
/** Chromium shows a PDF by an extension of its own, in a frame. */
const PDF_VIEWER = 'chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/'

export const opensTask = (disposition: string): boolean => /^(?:back|fore)ground-tab$/.test(disposition)

/** Opens an address as a Task, for a page that asks for a new tab. */
export type OpenLinkAsTask = (url: string, opener: WebContents, isBackground: boolean) => void

/** Keeps a web page to the web, and decides about the windows that it wants. */
export function guardPageLinks(page: WebContents, openAsTask: OpenLinkAsTask): void {
  followGestures(page)
  const keepToWeb = (event: { isMainFrame: boolean; preventDefault(): void; url: string }) => {
    const { isMainFrame, url } = event
    const isFrameContent = !isMainFrame && (MADE_BY_PAGE.test(url) || url.startsWith(PDF_VIEWER))
    if (pageAddress(url) !== null || url === 'about:blank' || isFrameContent) return
    event.preventDefault()
    leaveForProgram(page, url)
  }
  page.on('will-frame-navigate', keepToWeb)
  page.on('will-redirect', keepToWeb)
  page.setWindowOpenHandler(details => answerWindowOpen(page, details, openAsTask))
  page.on('did-create-window', window => showPopup(window, page, openAsTask))
}

/** `stayed` hears that the user doesn't leave after all. */
export function askBeforeLeavingWebPage(page: WebContents, stayed: () => void): void {
  page.on('will-prevent-unload', event => {
    const window = IPC_CONTEXT.mainWindow
    const words = {
      message: 'Leave this page?',
      detail: 'The page says that changes you made may not be saved.',
    }
    const leaves = !window || overrulesRefusal(page, () => askBeforeLeaving(window, words))
    if (leaves) event.preventDefault()
    else stayed()
  })
}

function answerWindowOpen(
  page: WebContents,
  { disposition, url }: HandlerDetails,
  openAsTask: OpenLinkAsTask,
): WindowOpenHandlerResponse {
  const deny = { action: 'deny' } as const
  const address = pageAddress(url)
  const isOwn = url === '' || url === 'about:blank'
  if (address === null && !isOwn && !isExternalLink(url)) return deny
  if (!spendGesture(page)) return deny
  if (address !== null && opensTask(disposition)) {
    openAsTask(url, page, disposition === 'background-tab')
    return deny
  }
  if (address === null && !isOwn) {
    openExternalLink(url)
    return deny
  }
  return {
    action: 'allow',
    // Some lead to the next one, and close themselves.
    outlivesOpener: true,
    overrideBrowserWindowOptions: {
      ...POPUP_SIZE,
      autoHideMenuBar: true,
      backgroundColor: '#ffffff',
      parent: IPC_CONTEXT.mainWindow,
      show: false,
      titleBarStyle: 'default',
      webPreferences: webPagePreferences(),
    },
  }
}

/**
 * A window that a page has opened, such as one to sign in. It may speak with its page, and close. A user who has gone on
 * to something else before it is there keeps the keyboard.
 */
function showPopup(window: BrowserWindow, opener: WebContents, openAsTask: OpenLinkAsTask): void {
  const page = window.webContents
  holdDialogs(page)
  installEditContextMenu(window, page)
  guardPageLinks(page, openAsTask)
  inheritPress(page, opener)
  // The platform asks it also when the application is to quit, which then goes on.
  askBeforeLeavingWebPage(page, refuseQuit)
  const show = () => {
    if (window.isDestroyed() || window.isVisible()) return
    if (!isAwaited(opener)) return window.showInactive()
    window.show()
    window.focus()
  }
  window.once('ready-to-show', show)
  page.once('did-finish-load', show)
  page.once('did-fail-load', show)
  // Whoever sees nothing of a slow site presses the button again.
  const late = setTimeout(show, SLOW_POPUP_MS)
  window.once('closed', () => clearTimeout(late))
  // By the user: a page that closes itself is told of nowhere.
  window.on('close', () => noteLead(page))
  page.on('before-input-event', (event, input) => {
    if (!isPlainPrimaryKey(input) || input.key.toLowerCase() !== 'r') return
    event.preventDefault()
    page.reload()
  })
}

/** Command on macOS, Control elsewhere, and no other key held with it. */
export function isPlainPrimaryKey({
  alt,
  control,
  isComposing,
  meta,
  shift,
  type,
}: Pick<Electron.Input, 'alt' | 'control' | 'isComposing' | 'meta' | 'shift' | 'type'>): boolean {
  const primary = process.platform === 'darwin' ? meta : control
  return type === 'keyDown' && primary && !isComposing && !alt && !shift
}
