import { type BrowserWindow, dialog } from 'electron'
import { appState } from './app-state.ts'

/**
 * A page refuses to go while it holds something that it can't save. Without a question the window would simply not
 * close, and the user would not learn why.
 */
export function askBeforeLeavingPage(window: BrowserWindow): void {
  window.webContents.on('will-prevent-unload', event => {
    const answer = dialog.showMessageBoxSync(window, {
      type: 'question',
      title: 'Corvana',
      message: 'Leave without saving?',
      detail: 'Something in this window could not be saved yet. If you leave now, that change is lost.',
      buttons: ['Stay', 'Leave'],
      defaultId: 0,
      cancelId: 0,
    })
    // Preventing the event overrules the page.
    if (answer === 1) event.preventDefault()
    else appState.isQuitting = false
  })
}
