import { app } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { pushToWindow } from './window-messages.ts'

/**
 * The main window's page can't tell a web page or a small window, for which its user leaves what he was writing, from
 * another program, from which he comes back to it. Call before the first window is made.
 */
export function tellWhenKeyboardGoes(): void {
  app.on('web-contents-created', (_event, page) => {
    page.on('focus', () => {
      const { mainWindow } = IPC_CONTEXT
      if (page !== mainWindow?.webContents) pushToWindow(mainWindow, IPC_CHANNELS.WINDOW_KEYBOARD_GONE)
    })
  })
}
