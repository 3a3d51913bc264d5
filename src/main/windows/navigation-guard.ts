import type { BrowserWindow, WebContents } from 'electron'
import { isSameAppPage } from './app-page.ts'
import { installEditContextMenu } from './edit-context-menu.ts'
import { openExternalLink } from './external-links.ts'

/** Opens a link of the main window's page as a browser Task; false when it doesn't belong in one. */
type OpenTaskLink = (url: string, page: WebContents, disposition: string) => boolean
let openTaskLink: OpenTaskLink | undefined

/** The browser views take the links that belong in a Task; without them all go to the system's browser. */
export function setTaskLinkOpener(opener: OpenTaskLink): void {
  openTaskLink = opener
}

/** Keeps a window on the application's page, since whatever it showed would have the bridge script's reach. */
export function installNavigationGuard(
  window: BrowserWindow,
  trustedPage: string,
  linksOpenTasks: boolean,
): void {
  const page = window.webContents
  installEditContextMenu(window, page)
  page.on('will-navigate', details => {
    if (!isSameAppPage(details.url, trustedPage)) details.preventDefault()
  })
  page.setWindowOpenHandler(({ url, disposition }) => {
    if (!(linksOpenTasks && openTaskLink?.(url, page, disposition))) openExternalLink(url)
    return { action: 'deny' }
  })
}
