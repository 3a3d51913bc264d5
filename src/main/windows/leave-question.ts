import { app, type BrowserWindow, dialog } from 'electron'
import { LAST_SAVES_PATIENCE_MS } from '../../shared/last-saves.ts'
import { appState } from './app-state.ts'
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

/** The page waits for its last saves, and then has to say so. */
const PATIENCE_MS = LAST_SAVES_PATIENCE_MS + 2_000

let endSaving: ((canGo: boolean) => void) | undefined

/** To be called when the page that refused to go has saved what it can. `canGo`: nothing is left that would be lost. */
export const pageHasSaved = (canGo: boolean): void => endSaving?.(canGo)

/**
 * The application's own page refuses to go while it holds something that isn't saved. It is given the time to do that, and
 * goes then by itself; the user is asked only about what can't be saved.
 */
export function askBeforeLeavingPage(window: BrowserWindow): void {
  const page = window.webContents
  let isClosing = false
  /** Nothing is left that could still be saved. What the page has changed since comes with its last messages. */
  let letGoAt = Number.NEGATIVE_INFINITY
  let late: ReturnType<typeof setTimeout> | undefined
  window.on('close', () => {
    isClosing = true
  })
  page.on('did-finish-load', () => {
    letGoAt = Number.NEGATIVE_INFINITY
  })
  page.on('will-prevent-unload', event => {
    // Preventing the event overrules the page.
    if (performance.now() - letGoAt < PATIENCE_MS) return event.preventDefault()
    const leave = appState.isQuitting
      ? () => app.quit()
      : isClosing
        ? () => window.close()
        : () => page.reload()
    isClosing = false
    clearTimeout(late)
    late = setTimeout(() => endSaving?.(false), PATIENCE_MS)
    endSaving = canGo => {
      endSaving = undefined
      clearTimeout(late)
      if (window.isDestroyed()) return
      if (!canGo && !askToGiveUp(window)) return refuseQuit()
      letGoAt = performance.now()
      leave()
    }
  })
}

export const askToGiveUp = (window: BrowserWindow) =>
  askBeforeLeaving(window, {
    message: 'Leave without saving?',
    detail: 'Something in this window could not be saved yet. If you leave now, that change is lost.',
  })
