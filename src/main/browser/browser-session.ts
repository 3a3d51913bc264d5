import { type Session, session, type WebContents } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'
import { openExternalLink } from '../windows/external-links.ts'
import { followDownloads } from './downloads.ts'
import { spendGesture } from './user-gestures.ts'

/** All web pages share their sign-ins, and nothing with the application's own pages. */
const BROWSER_SESSION_PARTITION = 'persist:browser'

export const browserSession = (): Session => session.fromPartition(BROWSER_SESSION_PARTITION)

/** What any page may do. Everything else it has to do without: devices, places, the local network. */
const GRANTED = new Set(['clipboard-sanitized-write', 'fullscreen', 'pointerLock'])

export function guardBrowserSession(): void {
  const pages = browserSession()
  pages.setPermissionCheckHandler((_page, permission) => GRANTED.has(permission))
  pages.setPermissionRequestHandler((page, permission, answer, details) => {
    // All of it takes something from whatever its user has gone on to.
    answer(GRANTED.has(permission) && page.isFocused())
    // The platform asks for some links only here.
    if (permission === 'openExternal' && 'externalURL' in details)
      leaveForProgram(page, details.externalURL ?? '')
  })
  pages.setDevicePermissionHandler(() => false)
  followDownloads(pages)
}

/** A mail or phone link leads to the program for it, once for each click. */
export function leaveForProgram(page: WebContents, url: string): void {
  if (isExternalLink(url) && spendGesture(page)) openExternalLink(url)
}

/** What web pages run with, also those in windows of their own. */
export function webPagePreferences() {
  return {
    contextIsolation: true,
    // A page that loads beside must not take the keyboard.
    focusOnNavigation: false,
    nodeIntegration: false,
    nodeIntegrationInSubFrames: false,
    partition: BROWSER_SESSION_PARTITION,
    // The only one left is the browser's own PDF viewer.
    plugins: true,
    // A page that goes on and on with its messages would hold the whole window. From the second one on they can be refused.
    safeDialogs: true,
    sandbox: true,
    scrollBounce: process.platform === 'darwin',
  }
}
