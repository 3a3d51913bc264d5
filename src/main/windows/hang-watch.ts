import { existsSync, rmSync, writeFileSync } from 'node:fs'
import type { BrowserWindow } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { userDataPath } from '../base/app-paths.ts'
import { appState } from './app-state.ts'
import { loadAnew } from './crash-recovery.ts'
import { onQuitAccepted } from './quit.ts'
import { askInPause } from './typing-pause.ts'
import { pushToWindow, receiveMessage } from './window-messages.ts'

const ASK_MS = 2_000
/** Silence that nobody takes for work any more. */
const HANG_MS = 10_000
/** While quitting. */
const LOOK_MS = 500

/** There as long as the page hangs, and so also after whoever lost patience has ended the application. */
const marker = () => userDataPath('page-hang')

/** Whether the last page was ended while it hung. Asking clears it. */
export function takeHang(): boolean {
  const hung = existsSync(marker())
  if (hung) rmSync(marker(), { force: true })
  return hung
}

let asked = 0
let answered = 0
let answeredAt = 0
/** The window whose page is there to answer. */
let watched: BrowserWindow | undefined
/** Also while its page loads, and may already hang. */
let open: BrowserWindow | undefined

function ask(): void {
  asked += 1
  pushToWindow(watched, IPC_CHANNELS.PAGE_ASK, asked)
}

export function registerHangAnswers(from: () => BrowserWindow | undefined): void {
  receiveMessage(IPC_CHANNELS.PAGE_ANSWER, { from, payload: z.number() }, question => {
    answered = question
    answeredAt = performance.now()
  })
  let looking: NodeJS.Timeout | undefined
  onQuitAccepted(() => {
    const window = watched ?? open
    if (!window) return
    // A page that was there a moment ago may need the whole time for its last save.
    let openMs = answered === asked ? 0 : performance.now() - answeredAt
    let heard = answered
    ask()
    clearInterval(looking)
    // It may hang at any moment until it has gone. What holds us up ourselves, as a question or a sleep, doesn't count.
    looking = setInterval(() => {
      if (!appState.isQuitting || window.isDestroyed()) return clearInterval(looking)
      openMs = answered === asked || answered !== heard ? 0 : openMs + LOOK_MS
      heard = answered
      if (openMs >= HANG_MS) window.destroy()
    }, LOOK_MS).unref()
  })
}

/**
 * Asks the main window's page again and again whether it is there. What a stranger wrote may keep it busy for good; then
 * the user chooses whether it is ended, and the quit doesn't wait for it.
 */
export function watchForHang(window: BrowserWindow): void {
  open = window
  const page = window.webContents
  let question: AbortController | undefined
  let isMarked = false
  let lastTurn = performance.now()

  const begin = () => {
    watched = window
    answeredAt = performance.now()
    answered = asked
  }
  const pause = () => {
    watched = undefined
    question?.abort()
  }

  const offerToReload = async () => {
    question = new AbortController()
    const { signal } = question
    writeFileSync(marker(), '')
    isMarked = true
    const response = await askInPause(window, {
      type: 'warning',
      title: 'Corvana',
      message: "The window doesn't answer",
      detail:
        'Something that it shows keeps it busy. Reload opens it again without the Task that was shown. What was typed in the last seconds may be lost.',
      buttons: ['Wait', 'Reload'],
      defaultId: 0,
      cancelId: 0,
      signal,
    })
    question = undefined
    if (signal.aborted || window.isDestroyed()) return
    if (response === 1) {
      // The next page takes the mark.
      isMarked = false
      loadAnew(page)
    } else {
      // Another while, before the question comes again.
      answeredAt = performance.now()
    }
  }

  const turn = () => {
    const now = performance.now()
    // The machine slept, we were busy ourselves, or a developer has stopped the page: it gets its time anew.
    if (now - lastTurn > 2 * ASK_MS || page.isDevToolsOpened()) answeredAt = now
    lastTurn = now
    if (!watched) return
    if (answered === asked) {
      question?.abort()
      // It only took its time, also after the user chose to wait.
      if (isMarked) rmSync(marker(), { force: true })
      isMarked = false
      ask()
    } else if (!question && !appState.isQuitting && now - answeredAt > HANG_MS) {
      offerToReload().catch(error => console.error('The hanging page could not be asked about:', error))
    }
  }
  const timer = setInterval(turn, ASK_MS).unref()

  page.on('did-finish-load', begin)
  page.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (isMainFrame && !isSameDocument) pause()
  })
  page.on('render-process-gone', pause)

  window.once('closed', () => {
    clearInterval(timer)
    pause()
    if (open === window) open = undefined
  })
}
