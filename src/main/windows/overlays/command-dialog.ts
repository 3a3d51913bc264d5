/*
 * Shows a floating command dialog over the main window and passes the kind chosen in it back
 * there. Each opening has a number: the page gets the options with it and reports its content's
 * height under the same number. Only then, or when the time limit has passed, is the window placed
 * and shown.
 */
import type { BrowserWindow } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import { commandDialogOptionsSchema } from '../../../shared/window-records.ts'
import { workspaceShortcutForInput } from '../../../shared/workspace-shortcuts.ts'
import { answerRequest, pushToWindow, receiveMessage } from '../window-messages.ts'
import { FLOATING, followMainWindow, mainWindow, OverlayWindow, workAreaOf } from './overlay-window.ts'
import { PageAnswers } from './page-answers.ts'
import { COMMAND_DIALOG_WIDTH, commandDialogBounds } from './placement.ts'

const LEAST_HEIGHT = 220
const MOST_HEIGHT = 500
const CONTENT_LIMIT_MS = 1_000

/**
 * Kept between openings: it stands in when the page reports no height in time, and serves again
 * whenever the main window moves.
 */
let height = 340
let lastRequest = 0
const heights = new PageAnswers<number>()

export const commandDialog: OverlayWindow = new OverlayWindow({
  view: 'native-command-dialog',
  query: { options: '[]' },
  look: () => ({
    ...FLOATING,
    width: COMMAND_DIALOG_WIDTH,
    height,
    movable: false,
    closable: true,
    ...(process.platform === 'darwin' ? { vibrancy: 'popover', visualEffectState: 'active' } : {}),
  }),
  created: window => {
    window.on('blur', () => commandDialog.hide())
    window.webContents.on('before-input-event', (event, input) => {
      // The workspace behind the dialog must not act on keys that were meant for the dialog.
      const shortcut = workspaceShortcutForInput(input, process.platform)
      if (!shortcut) return
      event.preventDefault()
      if (shortcut === 'close-active-tab') commandDialog.hide()
    })
    followMainWindow(window, owner => place(window, owner))
  },
  // An opening that still waits for its height can go on, finds its window destroyed and stops.
  gone: () => heights.release(),
})

function place(window: BrowserWindow, owner: BrowserWindow): void {
  window.setBounds(commandDialogBounds(owner.getBounds(), height, workAreaOf(owner)))
}

export function registerCommandDialogMessages(): void {
  answerRequest(IPC_CHANNELS.COMMAND_DIALOG_OPEN, { payload: commandDialogOptionsSchema }, async options => {
    const window = await commandDialog.ready()
    if (!window) return
    const requestId = ++lastRequest
    // Waiting starts before the push, so that even a quick report finds its request.
    const reported = heights.for(requestId, CONTENT_LIMIT_MS)
    commandDialog.push(IPC_CHANNELS.COMMAND_DIALOG_OPEN, { options, requestId })
    const wanted = await reported
    const owner = mainWindow()
    // When two openings overlap, only the later one places and shows the window.
    if (requestId !== lastRequest || window.isDestroyed() || !owner) return
    // Rounded up, then held between the limits: 340.2 gives 341, 180 gives 220 and 900 gives 500.
    if (wanted !== undefined) height = Math.max(LEAST_HEIGHT, Math.min(Math.ceil(wanted), MOST_HEIGHT))
    place(window, owner)
    commandDialog.show()
  })
  receiveMessage(
    IPC_CHANNELS.COMMAND_DIALOG_CONTENT_READY,
    { payload: z.object({ height: z.number().min(0).max(1_000), requestId: z.int() }) },
    report => heights.answer(report.requestId, report.height),
  )
  answerRequest(IPC_CHANNELS.COMMAND_DIALOG_SELECT, { payload: z.string().max(100) }, kind => {
    // Sent before hiding, so the main window knows the choice before it gets the keyboard back.
    pushToWindow(mainWindow(), IPC_CHANNELS.COMMAND_DIALOG_SELECT, kind)
    commandDialog.hide()
  })
  answerRequest(IPC_CHANNELS.COMMAND_DIALOG_CLOSE, {}, () => commandDialog.hide())
}
