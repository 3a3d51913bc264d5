import { type Session, session, type WebContents } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'
import { openExternalLink } from '../windows/external-links.ts'
import { followDownloads } from './downloads.ts'
import { isPermitted, permit } from './page-permissions.ts'
import { spendGesture } from './user-gestures.ts'

/** All web pages share their sign-ins, and nothing with the application's own pages. */
const BROWSER_SESSION_PARTITION = 'persist:browser'

export const browserSession = (): Session => session.fromPartition(BROWSER_SESSION_PARTITION)

/** `isHidden` tells of a page that nobody looks at now. */
export function guardBrowserSession(isHidden: (page: WebContents) => boolean): void {
  const pages = browserSession()
  pages.setPermissionCheckHandler((_page, permission, url, { mediaType }) =>
    isPermitted({ media: mediaType && [mediaType], permission, url }),
  )
  pages.setPermissionRequestHandler((page, permission, answer, details) => {
    const media = 'mediaTypes' in details ? details.mediaTypes : undefined
    void permit({ media, permission, url: details.requestingUrl }, !isHidden(page)).then(answer, () =>
      answer(false),
    )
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
    sandbox: true,
    scrollBounce: process.platform === 'darwin',
  }
}
