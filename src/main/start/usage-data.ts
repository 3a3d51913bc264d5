import { app } from 'electron'
import { authSessionStore } from '../account/cloud-account.ts'
import { onCloudUserChanged } from '../account/cloud-user-changes.ts'
import {
  createUserFollower,
  markCleanExit,
  previousExitState,
  readTelemetryIdentity,
} from '../analytics/telemetry-identity.ts'
import { allowAnalytics, isCollectionWanted, productAnalytics } from '../analytics/usage-data.ts'
import { projectServices } from '../project/project-services.ts'
import { attachToMainWindow } from '../windows/main-window-parts.ts'
import { onQuitAccepted } from '../windows/quit.ts'
import { deepLinkIn } from './deep-links.ts'

const startedAt = performance.timeOrigin

/** Joins what the application counts with the client that sends it. Before the first window, which it listens to. */
export function installUsageData(): void {
  allowAnalytics(app.isPackaged)
  projectServices.analytics = productAnalytics
  const firstLoad = new Promise<void>(resolve => {
    attachToMainWindow({
      created: ({ webContents: page }) => {
        page.once('did-finish-load', () => resolve())
        page.once('did-fail-load', () => resolve())
      },
    })
  })
  app.on('render-process-gone', (_event, page, { reason }) => {
    if (reason !== 'clean-exit')
      productAnalytics.track('Renderer Crashed', { reason, surface: page.getType() })
  })
  // When nothing can refuse the end any more. A mark that was set earlier would make a later crash look like one.
  app.on('will-quit', markCleanExit)
  onQuitAccepted(() => void productAnalytics.flush())
  reportLaunch(firstLoad).catch(error => console.warn('Usage data could not be prepared:', error))
}

async function reportLaunch(firstLoad: Promise<void>): Promise<void> {
  const { deviceId, installId, isFirstLaunch } = await readTelemetryIdentity()
  const previousExit = previousExitState(isFirstLaunch)
  // Before the device has a name nothing is taken, so no event can slip out ahead of the user's choice.
  productAnalytics.setCollectionEnabled(await isCollectionWanted())
  productAnalytics.configure({
    appVersion: app.getVersion(),
    deviceId,
    installId,
    platform: process.platform,
  })
  const followUser = createUserFollower(productAnalytics)
  onCloudUserChanged(userId => void followUser(userId))
  await followUser((await authSessionStore().get())?.user.id)
  await firstLoad
  productAnalytics.track('App Launched', {
    is_first_launch: isFirstLaunch,
    launch_source: deepLinkIn(process.argv) ? 'deep_link' : 'normal',
    previous_exit: previousExit,
    ready_ms: Math.round(Date.now() - startedAt),
  })
  productAnalytics.noteActivity('launch')
}
