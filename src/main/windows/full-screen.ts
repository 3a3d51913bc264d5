import type { BrowserWindow } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { startHoverEmulation } from './hover-emulation.ts'
import { pushToWindow } from './window-messages.ts'

/** Simple full screen is the macOS kind without a space of its own; other platforms have only the native one. */
export const isSimpleFullScreen = (window: BrowserWindow): boolean =>
  process.platform === 'darwin' && window.isSimpleFullScreen()

export const isFullScreen = (window: BrowserWindow): boolean =>
  window.isFullScreen() || isSimpleFullScreen(window)

export function setSimpleFullScreen(window: BrowserWindow, wanted: boolean): void {
  if (process.platform !== 'darwin') return
  if (window.isFullScreen() && !window.isSimpleFullScreen()) return
  const pageHadFocus = window.webContents.isFocused()
  window.setSimpleFullScreen(wanted)
  if (pageHadFocus) window.webContents.focus()
  startHoverEmulation(window)
  window.setMovable(!wanted)
  // The page draws buttons of its own; the switch brings the native ones back.
  window.setWindowButtonVisibility(false)
  pushToWindow(window, IPC_CHANNELS.WINDOW_FULLSCREEN_CHANGED, wanted)
}

/** Tells the page of every change, also of those that the system or the menu made. */
export function reportFullScreen(window: BrowserWindow): void {
  const report = () => {
    if (process.platform === 'darwin') window.setWindowButtonVisibility(false)
    pushToWindow(window, IPC_CHANNELS.WINDOW_FULLSCREEN_CHANGED, isFullScreen(window))
  }
  window.on('enter-full-screen', report)
  window.on('leave-full-screen', report)
}
