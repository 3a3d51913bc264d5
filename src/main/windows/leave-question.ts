import { type BrowserWindow, dialog } from 'electron'
import { refuseQuit } from './quit.ts'

/** Whether the user leaves a page that doesn't want to go. Without a question nothing would happen, and he would not learn why. */
export function askBeforeLeaving(window: BrowserWindow, words: { message: string; detail: string }): boolean {
  const answer = dialog.showMessageBoxSync(window, {
    type: 'question',
    title: 'Corvana',
    ...words,
    buttons: ['Stay', 'Leave'],
    defaultId: 0,
    cancelId: 0,
  })
  return answer === 1
}

/** The application's own page refuses to go while it holds something that it can't save. */
export function askBeforeLeavingPage(window: BrowserWindow): void {
  window.webContents.on('will-prevent-unload', event => {
    const leaves = askBeforeLeaving(window, {
      message: 'Leave without saving?',
      detail: 'Something in this window could not be saved yet. If you leave now, that change is lost.',
    })
    // Preventing the event overrules the page.
    if (leaves) event.preventDefault()
    else refuseQuit()
  })
}
