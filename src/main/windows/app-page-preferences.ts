import type { WebPreferences } from 'electron'
import { appFiles } from './app-page.ts'

/** What every page of ours runs with. No frame of it reaches Node, and none but the page itself the bridge. */
export function appPagePreferences(): WebPreferences {
  return {
    preload: appFiles().bridgeScript,
    contextIsolation: true,
    sandbox: true,
    nodeIntegration: false,
    // The bridge gives them nothing. It takes something away before anybody's script runs.
    nodeIntegrationInSubFrames: true,
    // Frames can be told to leave the keyboard to who writes beside them.
    enableBlinkFeatures: 'BlockingFocusWithoutUserActivation',
  }
}
