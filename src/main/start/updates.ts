/*
 * Builds the updater for this installation, ties it to the rest of the application and starts it.
 * Its status goes to the main window's page and raises the shared quitting flag while an update is
 * being installed; a refused quit travels the other way, back to the updater. A build with an
 * update feed also gets a function that offers to move the application to the Applications folder.
 */
import { app, autoUpdater, dialog } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { productAnalytics } from '../analytics/usage-data.ts'
import { feedOfBuild, readBuildMetadata } from '../updates/update-feed.ts'
import { registerUpdater, Updater } from '../updates/updater.ts'
import { appState } from '../windows/app-state.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { onQuitRefused } from '../windows/quit.ts'
import { pushToWindow } from '../windows/window-messages.ts'

export function startUpdater(): void {
  const { arch, platform } = process
  const currentVersion = app.getVersion()
  const isPreview = !app.isPackaged && process.env.CORVANA_UPDATER_PREVIEW === '1'
  const metadata = readBuildMetadata(app.getAppPath())
  const feed = feedOfBuild({ isPackaged: app.isPackaged, metadata, platform, productName: app.getName() })
  // Spreading false or undefined adds nothing, so without a feed the updater gets neither
  // autoUpdater nor moveToApplications. In a preview, version 1.2.0 would be offered 1.2.0.1. The
  // feed is spread last, so its channel would win over 'dev'.
  const updater = new Updater({
    arch,
    currentVersion,
    platform,
    telemetry: productAnalytics,
    ...(isPreview && { channel: 'dev', preview: { version: `${currentVersion}.1` } }),
    ...(feed && { autoUpdater, channel: feed.channel, feedBaseUrl: feed.baseUrl, moveToApplications }),
  })
  registerUpdater(updater)
  // Remembers the previous status, so that the quitting flag is lowered only on the way out of
  // 'installing'. A change between two other states leaves the flag as it is, whoever raised it.
  let wasInstalling = false
  updater.subscribe(status => {
    pushToWindow(IPC_CONTEXT.mainWindow, IPC_CHANNELS.UPDATER_STATE_CHANGE, status)
    const isInstalling = status.state === 'installing'
    // One that fails or is refused leaves the application running, for later starts and links, too.
    if (isInstalling || wasInstalling) appState.isQuitting = isInstalling
    wasInstalling = isInstalling
  })
  onQuitRefused(() => updater.installationRefused())
  // Comes last, so that the subscription above misses no status change.
  updater.start()
}

/** macOS updates no application that runs from where it was downloaded to. */
async function moveToApplications(): Promise<'already-installed' | 'cancelled' | 'moved'> {
  if (app.isInApplicationsFolder()) return 'already-installed'
  const window = IPC_CONTEXT.mainWindow
  if (!window || window.isDestroyed()) return 'cancelled'
  const { response } = await dialog.showMessageBox(window, {
    type: 'question',
    message: 'Move Corvana to Applications and reopen?',
    detail:
      'Save your work first. Corvana will close and reopen from Applications. You can then try updating again.',
    buttons: ['Move and Reopen', 'Not Now'],
    defaultId: 0,
    cancelId: 1,
  })
  // Dismissing the box counts as button 1, the cancelId, so only a press of the first button goes
  // on.
  if (response !== 0) return 'cancelled'
  const hasMoved = app.moveToApplicationsFolder({
    conflictHandler(conflict) {
      // Electron drops the move when the handler returns false. The handler must return its answer
      // directly, which is why the boxes in it are the blocking kind.
      if (window.isDestroyed()) return false
      if (conflict === 'existsAndRunning') {
        dialog.showMessageBoxSync(window, {
          type: 'warning',
          message: 'Another copy is already running',
          detail: 'Quit the copy in Applications, then try moving Corvana again.',
          buttons: ['OK'],
        })
        return false
      }
      const answer = dialog.showMessageBoxSync(window, {
        type: 'warning',
        message: 'Replace the existing copy in Applications?',
        detail:
          'An app with the same name already exists. Replacing it will move the existing app to Trash and reopen this copy from Applications.',
        buttons: ['Cancel', 'Replace and Reopen'],
        defaultId: 0,
        cancelId: 0,
      })
      // Here Cancel is button 0, both the default and what dismissing gives, so only a deliberate
      // choice of button 1 replaces the other copy.
      return answer === 1
    },
  })
  return hasMoved ? 'moved' : 'cancelled'
}
