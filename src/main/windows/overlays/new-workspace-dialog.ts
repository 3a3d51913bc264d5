/*
 * Runs the dialog in which a workspace is made: it opens for the main window, lets the user pick a
 * folder and hands the result back. Its page reports when it is busy, and until that ends the
 * dialog refuses to close. The window is reused, so closing resets the page and hides it.
 */
import { z } from 'zod'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import { dialogHeightSchema, newWorkspaceDialogResultSchema } from '../../../shared/window-records.ts'
import { chooseProjectFolder } from '../../files/choose-folder.ts'
import { answerRequest, pushToWindow, receiveMessage } from '../window-messages.ts'
import { fitHeight, mainWindow, OverlayWindow } from './overlay-window.ts'
import { PageSignal } from './page-answers.ts'

/**
 * Also the starting height, until the page asks for its own.
 */
const WIDTH = 520
const LEAST_HEIGHT = 200
const FIRST_RESIZE_LIMIT_MS = 1_000

/** The workspace is being made; closing now would leave the user without its result. */
let busy = false
const firstResize = new PageSignal()

export const newWorkspaceDialog: OverlayWindow = new OverlayWindow({
  view: 'native-new-workspace-dialog',
  look: () => ({
    title: 'New Workspace',
    width: WIDTH,
    height: WIDTH,
    backgroundColor: '#ffffff',
    // The one overlay with a frame: without these it would carry the application's menu and a minimise button.
    autoHideMenuBar: true,
    minimizable: false,
    // A modal window would take the focus from whoever works beside a test run.
    modal: process.env.CORVANA_E2E_BACKGROUND !== '1',
  }),
  cancel: () => close(),
  gone: () => {
    // A page that crashed while busy can't report the end of it, and the next window could then
    // not be closed.
    busy = false
    firstResize.reset()
  },
})

function close(): void {
  // The window's own close has been prevented before `cancel` runs, so returning here leaves the
  // dialog open as it is.
  if (busy) return
  newWorkspaceDialog.push(IPC_CHANNELS.NEW_WORKSPACE_DIALOG_RESET)
  newWorkspaceDialog.hide()
}

export function registerNewWorkspaceDialogMessages(): void {
  const fromDialog = newWorkspaceDialog.current
  answerRequest(IPC_CHANNELS.NEW_WORKSPACE_DIALOG_OPEN, { from: mainWindow }, async () => {
    const window = await newWorkspaceDialog.ready()
    if (!window) return
    // Waits for the page's first height, so the dialog doesn't change size before the user's eyes.
    // After a second it is shown anyway.
    await firstResize.given(FIRST_RESIZE_LIMIT_MS)
    if (!window.isDestroyed()) newWorkspaceDialog.showCentred()
  })
  answerRequest(
    IPC_CHANNELS.NEW_WORKSPACE_DIALOG_PICK_FOLDER,
    { from: fromDialog, refuse: () => null },
    () => {
      const window = fromDialog()
      // The folder chooser belongs to this dialog's window; without one the answer is the same as
      // for no folder.
      return window ? chooseProjectFolder(window) : null
    },
  )
  answerRequest(
    IPC_CHANNELS.NEW_WORKSPACE_DIALOG_COMPLETE,
    { from: fromDialog, payload: newWorkspaceDialogResultSchema },
    result => {
      // The page may still count as busy, and close() would then do nothing.
      busy = false
      close()
      pushToWindow(mainWindow(), IPC_CHANNELS.NEW_WORKSPACE_DIALOG_COMPLETE, result)
    },
  )
  receiveMessage(IPC_CHANNELS.NEW_WORKSPACE_DIALOG_BUSY, { from: fromDialog, payload: z.boolean() }, now => {
    busy = now
  })
  answerRequest(
    IPC_CHANNELS.NEW_WORKSPACE_DIALOG_RESIZE,
    { from: fromDialog, payload: dialogHeightSchema },
    height => {
      const window = fromDialog()
      if (window) fitHeight(window, height, LEAST_HEIGHT)
      // Given after the fitting, so that an opening that waits for it centres the window at its
      // new height.
      firstResize.give()
    },
  )
  answerRequest(IPC_CHANNELS.NEW_WORKSPACE_DIALOG_CLOSE, { from: fromDialog }, close)
}
