import type { BrowserWindow, IpcMainEvent, IpcMainInvokeEvent, WebContents, WebFrameMain } from 'electron'
import { isSameAppPage, trustedRendererUrl } from './app-page.ts'

/** The pages of windows that the application made to show its own page. */
const appPages = new WeakSet<WebContents>()

/** Those among them that may hold an RPC port; the agent set-up window works with window messages alone. */
export const appWebContents = new Set<WebContents>()

/** Call before the window loads anything: messages of a page that isn't registered are dropped. */
export function registerAppWindow(window: BrowserWindow, options: { rpc: boolean }): void {
  // After `closed` the window no longer answers for its page, so it is read once here.
  const page = window.webContents
  appPages.add(page)
  if (options.rpc) appWebContents.add(page)
  window.once('closed', () => {
    appPages.delete(page)
    appWebContents.delete(page)
  })
}

export interface SenderFrame {
  isTopLevel: boolean
  isTrustedPage: boolean
}

/** What is known of the frame that a message came from. A frame that is gone by now is neither. */
export function describeSenderFrame(sender: {
  senderFrame: Pick<WebFrameMain, 'url'> | null | undefined
  trustedRendererUrl: string
  trustedSender: { mainFrame: unknown } | undefined
}): SenderFrame {
  const { senderFrame, trustedSender } = sender
  if (!senderFrame) return { isTopLevel: false, isTrustedPage: false }
  return {
    isTopLevel: trustedSender !== undefined && trustedSender.mainFrame === senderFrame,
    isTrustedPage: isSameAppPage(senderFrame.url, sender.trustedRendererUrl),
  }
}

/** The one check for every window message: the top frame of a window that we made, showing our page. */
export function isFromAppPage(event: IpcMainEvent | IpcMainInvokeEvent): boolean {
  if (!appPages.has(event.sender)) return false
  const frame = describeSenderFrame({
    senderFrame: event.senderFrame,
    trustedRendererUrl: trustedRendererUrl(),
    trustedSender: event.sender,
  })
  return frame.isTopLevel && frame.isTrustedPage
}
