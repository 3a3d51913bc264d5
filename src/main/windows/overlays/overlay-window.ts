import { BrowserWindow, type BrowserWindowConstructorOptions, type Rectangle, screen } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS, type IpcChannel } from '../../../shared/ipc-channels.ts'
import { trustedRendererUrl } from '../app-page.ts'
import { appPagePreferences } from '../app-page-preferences.ts'
import { appState } from '../app-state.ts'
import { registerAppWindow } from '../app-windows.ts'
import { IPC_CONTEXT } from '../ipc-context.ts'
import { installNavigationGuard } from '../navigation-guard.ts'
import { pushToWindow, receiveMessage } from '../window-messages.ts'
import { centredOver, dialogHeight } from './placement.ts'

interface OverlayOptions {
  /** Chooses the page's root. */
  view: string
  /** The looks that this window adds to those common to all. Asked for at creation, when the platform is ready. */
  look(): BrowserWindowConstructorOptions
  /** Further words of the page's address. */
  query?: Record<string, string>
  /** The agent set-up window alone works without a port. */
  rpc?: false
  created?(window: BrowserWindow): void
  /** The user closes the window: cancel what it was asked and hide it. Without this the window really closes. */
  cancel?(): void
  /** The window is gone, also by a crash of its page: whoever waits for it must be answered. */
  gone?(): void
}

/** Frameless and see-through: the page draws the dialog with its shadow. */
export const TRANSPARENT: BrowserWindowConstructorOptions = {
  frame: false,
  transparent: true,
  backgroundColor: '#00000000',
}

/** Floats over the main window without showing up among the desktop's windows. */
export const FLOATING: BrowserWindowConstructorOptions = {
  ...TRANSPARENT,
  alwaysOnTop: true,
  skipTaskbar: true,
  hiddenInMissionControl: true,
}

const overlays: OverlayWindow[] = []
let lastShown: OverlayWindow | undefined

/** A small window over the main one: made when it is first needed, then hidden and shown again. */
export class OverlayWindow {
  private window: BrowserWindow | undefined
  private loading: Promise<unknown> = Promise.resolve()
  /** The platform's own answer is no while another program's window covers this one. */
  private isShown = false
  private hasFocus = false

  constructor(private readonly options: OverlayOptions) {
    overlays.push(this)
  }

  /** The sender check of this window's messages. */
  readonly current = (): BrowserWindow | undefined => this.window

  /** Nothing when there is no main window to stand over. */
  prepare(): BrowserWindow | undefined {
    const owner = mainWindow()
    if (!owner || appState.isQuitting) return undefined
    this.window ??= this.create(owner)
    return this.window
  }

  /** The window with its page loaded; nothing when it can't be had, or went away meanwhile. */
  async ready(): Promise<BrowserWindow | undefined> {
    const window = this.prepare()
    await this.loading
    return window && this.window === window ? window : undefined
  }

  isVisible(): boolean {
    return this.isShown
  }

  push(channel: IpcChannel, ...payload: [] | [unknown]): void {
    pushToWindow(this.window, channel, ...payload)
  }

  /** What only tells something leaves the focus where it is. */
  show({ takesFocus = true } = {}): void {
    if (!this.window) return
    this.isShown = true
    this.hasFocus = takesFocus
    if (!takesFocus) {
      this.window.showInactive()
      return
    }
    lastShown = this
    this.window.show()
    this.window.focus()
  }

  showCentred(): void {
    const owner = mainWindow()
    if (!owner || !this.window) return
    const { x, y } = centredOver(owner.getBounds(), this.window.getBounds(), workAreaOf(owner))
    this.window.setPosition(x, y)
    this.show()
  }

  /** Hiding a hidden dialog would give the main window back to the user while another one still asks him. */
  hide(): void {
    if (!this.isShown) return
    this.isShown = false
    this.window?.hide()
    if (this.hasFocus) pushToWindow(mainWindow(), IPC_CHANNELS.WINDOW_KEYBOARD_BACK)
  }

  /** Also closes a window that the user can't close. */
  destroy(): void {
    this.window?.destroy()
  }

  private create(parent: BrowserWindow): BrowserWindow {
    const { view, look, query, rpc = true, created, cancel, gone } = this.options
    const window = new BrowserWindow({
      parent,
      show: false,
      resizable: false,
      ...look(),
      webPreferences: appPagePreferences(),
    })
    registerAppWindow(window, { rpc })
    installNavigationGuard(window, trustedRendererUrl(), false)
    window.webContents.on('render-process-gone', () => window.destroy())
    // What a dialog has begun is finished by the main process; its page must not keep the application from ending.
    window.webContents.on('will-prevent-unload', event => event.preventDefault())
    window.on('close', event => {
      if (!cancel || appState.isQuitting || !mainWindow()) return
      event.preventDefault()
      cancel()
    })
    window.once('closed', () => {
      if (this.window === window) {
        this.window = undefined
        this.isShown = false
      }
      gone?.()
    })
    created?.(window)
    this.loading = window
      .loadURL(`${trustedRendererUrl()}?${new URLSearchParams({ corvanaView: view, ...query })}`)
      .catch(error => {
        // A window without its page may have no way to be closed; the next request makes a new one.
        if (window.isDestroyed()) return
        console.error(`Unable to load ${view}:`, error)
        window.destroy()
      })
    return window
  }
}

export function mainWindow(): BrowserWindow | undefined {
  const window = IPC_CONTEXT.mainWindow
  return window && !window.isDestroyed() ? window : undefined
}

/** The part of the main window's screen that the desktop leaves to windows. */
export function workAreaOf(owner: BrowserWindow): Rectangle {
  return screen.getDisplayMatching(owner.getBounds()).workArea
}

/** Keeps a window in place while the main window moves under it. */
export function followMainWindow(window: BrowserWindow, place: (owner: BrowserWindow) => void): void {
  const owner = mainWindow()
  if (!owner) return
  const follow = () => place(owner)
  owner.on('move', follow)
  owner.on('resize', follow)
  window.once('closed', () => {
    owner.off('move', follow)
    owner.off('resize', follow)
  })
}

/** For a window that is as large as the main one: its page draws a panel over a dimmed workspace. */
export function coverMainWindow(window: BrowserWindow): void {
  const cover = (owner: BrowserWindow) => {
    const { x, y, width, height } = owner.getBounds()
    window.setBounds({ x, y, width: Math.max(1, width), height: Math.max(1, height) })
  }
  const owner = mainWindow()
  if (owner) cover(owner)
  followMainWindow(window, cover)
}

/** Gives a dialog the height that its page asks for, without its frame, and centres it again. */
export function fitHeight(window: BrowserWindow, contentHeight: number, minimum: number): void {
  const owner = mainWindow()
  if (!owner) return
  const { width, height } = window.getBounds()
  const frame = height - window.getContentBounds().height
  const workArea = workAreaOf(owner)
  const fitted = { width, height: dialogHeight(contentHeight + frame, minimum + frame, workArea) }
  if (fitted.height === height) return
  window.setBounds({ ...centredOver(owner.getBounds(), fitted, workArea), ...fitted })
}

/** For what the user has typed into the main window while a small one was opened, or into that while it closed. */
export function registerPassedKeys(): void {
  receiveMessage(
    IPC_CHANNELS.WINDOW_KEYS_PASSED,
    { payload: z.array(z.string().max(32)).max(1_000) },
    (keys, sender) => {
      const isForSmall = sender === mainWindow()?.webContents && lastShown?.isVisible()
      // One that has closed meanwhile takes none. They are for what it lay over.
      const taker = isForSmall ? lastShown?.current() : mainWindow()
      pushToWindow(taker, IPC_CHANNELS.WINDOW_KEYS_PASSED, keys)
    },
  )
}

/** A window that the user can't close would otherwise keep the application from quitting. */
export function letOverlayWindowsClose(): void {
  for (const overlay of overlays) overlay.current()?.setClosable(true)
}

export function closeOverlayWindows(): void {
  for (const overlay of overlays) overlay.destroy()
}
