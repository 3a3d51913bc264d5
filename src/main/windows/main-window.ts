import { app, BrowserWindow, type BrowserWindowConstructorOptions } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { workspaceShortcutForInput } from '../../shared/workspace-shortcuts.ts'
import { projectServices } from '../project/project-services.ts'
import { appFiles, trustedRendererUrl } from './app-page.ts'
import { appPagePreferences } from './app-page-preferences.ts'
import { appState } from './app-state.ts'
import { registerAppWindow } from './app-windows.ts'
import { offerReloadAfterCrash } from './crash-recovery.ts'
import { reportFullScreen } from './full-screen.ts'
import { watchForHang } from './hang-watch.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { askBeforeLeavingPage } from './leave-question.ts'
import { mainWindowParts } from './main-window-parts.ts'
import { installNavigationGuard } from './navigation-guard.ts'
import { currentVibrancyMaterial } from './vibrancy-setting.ts'
import { windowControlsArgument } from './window-buttons.ts'
import { ABORTED_LOAD, recordWindowDiagnostics } from './window-diagnostics.ts'
import { pushToWindow } from './window-messages.ts'

/** Test runs on a desktop in use must not take the focus from the person who sits there. */
const staysInBackground = () => process.env.CORVANA_E2E_BACKGROUND === '1'

function platformOptions(): BrowserWindowConstructorOptions {
  if (process.platform !== 'darwin') return { icon: appFiles().icon, titleBarStyle: 'hidden' }
  return {
    titleBarStyle: 'hiddenInset',
    transparent: true,
    backgroundColor: '#00000000',
    vibrancy: currentVibrancyMaterial(),
    visualEffectState: 'active',
  }
}

export function createMainWindow(): BrowserWindow {
  const window = new BrowserWindow({
    width: 1400,
    height: 800,
    minWidth: 600,
    minHeight: 540,
    show: !staysInBackground(),
    ...platformOptions(),
    webPreferences: {
      ...appPagePreferences(),
      scrollBounce: process.platform === 'darwin',
      additionalArguments: [windowControlsArgument()],
    },
  })
  // Before anything else, because messages of an unregistered page are dropped.
  registerAppWindow(window, { rpc: true })
  IPC_CONTEXT.setMainWindow(window)
  if (process.platform === 'darwin') window.setWindowButtonVisibility(false)

  installNavigationGuard(window, trustedRendererUrl(), true)
  recordWindowDiagnostics(window, () => mainWindowParts.errorScreenShown(window))
  offerReloadAfterCrash(window, mainWindowParts.pageGone)
  watchForHang(window)
  askBeforeLeavingPage(window)
  reportFullScreen(window)
  installKeyboardShortcuts(window)
  mainWindowParts.created(window)

  window.webContents.on('did-finish-load', () => mainWindowParts.pageLoaded(window))
  window.once('closed', () => {
    if (IPC_CONTEXT.mainWindow === window) IPC_CONTEXT.setMainWindow(undefined)
    mainWindowParts.pageGone()
  })

  window.loadURL(trustedRendererUrl()).catch(error => {
    // The window was closed, or something else loads in it. Of any other failure crash recovery and the diagnostics
    // hear by themselves.
    if (window.isDestroyed() || error.errno === ABORTED_LOAD) return
    console.error('Unable to load the page:', error)
  })
  if (staysInBackground()) window.showInactive()
  if (appState.pendingShowMainWindow) {
    appState.pendingShowMainWindow = false
    bringToFront(window)
  }
  return window
}

function installKeyboardShortcuts(window: BrowserWindow): void {
  const page = window.webContents
  page.on('before-input-event', (event, input) => {
    const shortcut = workspaceShortcutForInput(input, process.platform)
    // The page carries it out when its turn comes: what is typed right after it belongs to what it shows.
    page.setIgnoreMenuShortcuts(shortcut !== undefined)
    if (shortcut) {
      projectServices.analytics.track('Shortcut Used', { shortcut })
      // The address bar belongs to the page, which may have lost the keys to a browser view.
      if (shortcut === 'focus-browser-address') page.focus()
      // It hears no key that is pressed in a frame, such as an HTML file's preview.
      if (page.focusedFrame?.parent) {
        event.preventDefault()
        pushToWindow(window, IPC_CHANNELS.WORKSPACE_SHORTCUT, shortcut)
      }
    } else if (input.type === 'keyDown' && input.key === 'F12') {
      page.toggleDevTools()
    }
  })
}

function bringToFront(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
  if (process.platform === 'darwin') {
    app.show()
    app.focus({ steal: true })
  }
}

/** For a second instance or a link from outside: the user wants to see the application now. */
export function showOrCreateMainWindow(): void {
  if (appState.isQuitting || !appState.hasInstanceLock) return
  const window = IPC_CONTEXT.mainWindow
  if (window && !window.isDestroyed()) {
    bringToFront(window)
    return
  }
  appState.pendingShowMainWindow = true
  // While starting, the first window is on its way; another one here would be a second main window.
  if (!appState.isStarting) createMainWindow()
}
