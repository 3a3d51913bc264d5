/*
 * Registers what the main window's page may ask of the main process. Each channel goes through
 * `answerRequest`, which checks sender and payload before the handler here runs. The window is
 * passed as a function and looked up at each request, so it needn't exist yet at registration.
 * Register once: `ipcMain.handle` throws on a second handler for a channel.
 */
import path from 'node:path'
import { shell } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { recentlyClosedTasksSchema } from '../../shared/window-records.ts'
import { UserError } from '../base/user-error.ts'
import { buildAppMenu } from './app-menu.ts'
import { isFullScreen, isSimpleFullScreen, setSimpleFullScreen } from './full-screen.ts'
import { registerHangAnswers } from './hang-watch.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { setRecentlyClosedTasks } from './recently-closed.ts'
import { answerRequest } from './window-messages.ts'

const mainWindow = () => IPC_CONTEXT.mainWindow

/**
 * Whether a path is absolute depends on the platform: on Linux `/home/notes.txt` passes and
 * `notes.txt` is refused.
 */
const revealedPathSchema = z
  .string()
  .min(1)
  .max(32_768)
  .refine(file => !file.includes('\0') && path.isAbsolute(file))

/** The main window's own messages: full screen, recently closed Tasks and revealing a file. */
export function registerMainWindowMessages(): void {
  registerHangAnswers(mainWindow)
  // Without `refuse` a wrong sender would be answered undefined instead of a boolean.
  answerRequest(IPC_CHANNELS.WINDOW_GET_FULLSCREEN, { from: mainWindow, refuse: () => false }, () => {
    const window = mainWindow()
    return window !== undefined && isFullScreen(window)
  })
  answerRequest(IPC_CHANNELS.WINDOW_EXIT_FULLSCREEN, { from: mainWindow }, () => {
    const window = mainWindow()
    if (window) setSimpleFullScreen(window, false)
  })
  answerRequest(IPC_CHANNELS.WINDOW_TOGGLE_FULLSCREEN, { from: mainWindow }, () => {
    const window = mainWindow()
    if (window) setSimpleFullScreen(window, !isSimpleFullScreen(window))
  })

  answerRequest(
    IPC_CHANNELS.WORKSPACE_HISTORY_UPDATE,
    { from: mainWindow, payload: recentlyClosedTasksSchema },
    tasks => {
      // `buildAppMenu` is handed nothing, so the new list has to be stored before it runs.
      setRecentlyClosedTasks(tasks)
      buildAppMenu()
    },
  )

  answerRequest(
    IPC_CHANNELS.WORKSPACE_REVEAL_IN_FINDER,
    {
      from: mainWindow,
      payload: revealedPathSchema,
      // Throwing makes the page's call fail with this message; a returned value would look like
      // success. `answerRequest` doesn't log a `UserError`.
      refuse: reason => {
        throw new UserError(
          reason === 'sender'
            ? 'Workspace reveal request came from an untrusted sender'
            : 'Workspace reveal path is invalid',
        )
      },
    },
    file => shell.showItemInFolder(file),
  )
}
