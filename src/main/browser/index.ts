import { protocol } from 'electron'
import { attachToMainWindow } from '../windows/main-window-parts.ts'
import { setTaskLinkOpener } from '../windows/navigation-guard.ts'
import { activeProjectId, registerBrowserMessages } from './browser-messages.ts'
import { pageAddress } from './browser-page.ts'
import { browserSession, guardBrowserSession } from './browser-session.ts'
import {
  endAllPages,
  followWindowSize,
  hideAllPages,
  openLinkAsTask,
  prepareSpare,
  takeKeysOfMainPage,
} from './browser-views.ts'
import { serveFavicon } from './favicon-scheme.ts'
import { opensTask } from './page-links.ts'
import { installPageReading, registerPageReadingMessages } from './page-reading.ts'
import { followPresses } from './user-gestures.ts'
import { recordVisitedPages } from './visited-pages.ts'

/** Before the main window is there: the pages of browser Tasks follow its life. */
export function installBrowserViews(): void {
  followPresses()
  installPageReading()
  recordVisitedPages()
  attachToMainWindow({
    created: window => {
      followWindowSize(window)
      takeKeysOfMainPage(window)
      // A page that is loaded anew asks for its web pages again.
      window.webContents.on('did-navigate', endAllPages)
    },
    makeAhead: prepareSpare,
    errorScreenShown: hideAllPages,
    pageGone: endAllPages,
  })
  setTaskLinkOpener((url, _page, disposition) => {
    const projectId = activeProjectId()
    if (pageAddress(url) === null || projectId === undefined || !opensTask(disposition)) return false
    openLinkAsTask(url, { projectId })
    return true
  })
}

/** Once the platform is ready. */
export function serveBrowserViews(): void {
  guardBrowserSession()
  registerBrowserMessages()
  registerPageReadingMessages()
  // With the sign-ins of the pages that the icons belong to.
  protocol.handle('corvana-favicon', request => serveFavicon(request, icon => browserSession().fetch(icon)))
}
