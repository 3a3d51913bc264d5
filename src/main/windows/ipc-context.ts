import { os } from '@orpc/server'
import type { BrowserWindow } from 'electron'

/** Every procedure starts here. Ports are served with an empty context: no procedure knows which window calls. */
export const rpcProcedureBuilder = os

const mainWindowContext = rpcProcedureBuilder.middleware(({ next }) => {
  const window = IPC_CONTEXT.mainWindow
  if (!window) throw new Error('Main window is not set in IPC context.')
  return next({ context: { window } })
})

/** Procedures that need a window act on the main one, also when an overlay window's page calls them. */
export const IPC_CONTEXT: {
  mainWindow: BrowserWindow | undefined
  setMainWindow(window: BrowserWindow | undefined): void
  mainWindowContext: typeof mainWindowContext
} = {
  mainWindow: undefined,
  setMainWindow(window) {
    this.mainWindow = window
  },
  mainWindowContext,
}
