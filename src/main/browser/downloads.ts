import path from 'node:path'
import type { Session, WebContents } from 'electron'
import type { BrowserDownload } from '../../shared/browser-records.ts'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { pushToWindow } from '../windows/window-messages.ts'
import { spendDownload } from './user-gestures.ts'

/** The platform asks the user where to put a file. What became of it he hears from us. */
export function followDownloads(pages: Session, isShown: (page: WebContents) => boolean): void {
  const tell = (download: BrowserDownload) =>
    pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.BROWSER_DOWNLOAD, download)
  pages.on('will-download', (event, item, page) => {
    const name = item.getFilename()
    const isSeen = isShown(page)
    if (!spendDownload(page, item.getInitiatorOrigin(), isSeen)) {
      event.preventDefault()
      // He can only click in a page that he sees.
      if (isSeen) tell({ name, state: 'refused' })
      return
    }
    item.once('done', (_event, state) => {
      if (state === 'cancelled') return
      const savedName = path.basename(item.getSavePath())
      tell({ name: savedName || name, state: state === 'completed' ? 'saved' : 'failed' })
    })
  })
}
