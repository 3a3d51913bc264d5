/*
 * Keeps bounds, stacking order, focus and state of windows in memory and tells their pages what
 * follows from them. All windows share `stack`, whose last entry lies on top, and `focused`. A
 * change of visibility or order goes through #changed, which tells the page and the views whether
 * they are seen and then announces a new layout. Closing either asks first, with tryClose, or
 * doesn't, with destroy; a page that is destroyed takes its window along, and #closed does the
 * final work once.
 */
import { EventEmitter } from 'node:events'
import type { NativeImage } from './native-image.ts'
import { PreventableEvent } from './preventable-event.ts'
import { SCREEN, TITLE_BAR_HEIGHT, WORK_AREA } from './screen.ts'
import { refuseTheRest, retire } from './unavailable.ts'
import { type Rectangle, refuseFractions, View } from './view.ts'
import { WebContents, type WebPreferences } from './web-contents.ts'

export interface WindowOptions extends Partial<Rectangle> {
  minWidth?: number
  minHeight?: number
  maxWidth?: number
  maxHeight?: number
  show?: boolean
  title?: string
  parent?: BrowserWindow
  modal?: boolean
  focusable?: boolean
  closable?: boolean
  resizable?: boolean
  movable?: boolean
  transparent?: boolean
  alwaysOnTop?: boolean
  webPreferences?: WebPreferences
  webContents?: WebContents
  [other: string]: unknown
}

/** From the undermost to the uppermost. */
const stack: BrowserWindow[] = []
/**
 * Null when no window has the focus. It is changed before the events about it, so that listeners
 * find the new state.
 */
let focused: BrowserWindow | null = null
let lastId = 0

/** Hears of every window's life; the application object passes it on. "layout" is any change of what is seen where. */
export const windowEvents = new EventEmitter()
const tellLayout = () => windowEvents.emit('layout')

export class BrowserWindow extends EventEmitter {
  readonly id = ++lastId
  readonly webContents: WebContents
  readonly contentView = new View()
  #options: WindowOptions
  #bounds: Rectangle
  #visible = false
  #destroyed = false
  #minimized = false
  #state: 'normal' | 'maximized' | 'full-screen' = 'normal'
  /**
   * Where the window returns to from maximized or full screen.
   */
  #normalBounds: Rectangle
  /** The page that has the keyboard while this window has the focus. */
  #focusedPage: WebContents

  constructor(options: WindowOptions = {}) {
    super()
    // The window's own copy, which the setters write to. A given undefined replaces a default, so
    // readers have fallbacks of their own or compare with false.
    this.#options = { focusable: true, closable: true, resizable: true, movable: true, ...options }
    const { width = 800, height = 600 } = options
    // Centered unless a place is given: a width of 800 in a work area of 1920 gives x = 560.
    const { x = Math.round((WORK_AREA.width - width) / 2), y = Math.round((WORK_AREA.height - height) / 2) } =
      options
    // Needs #options to be set already, for the frame and the parent are read from there.
    this.#bounds = this.#normalBounds = this.#inReach({ x, y, width, height })
    // A page that is handed in is used as it is; webPreferences then have no effect.
    this.webContents = options.webContents ?? new WebContents(options.webPreferences ?? {}, this.#bounds)
    this.#focusedPage = this.webContents
    if (options.transparent) this.webContents.setTransparent()
    this.webContents.focusOwner = this
    this.webContents.once('did-finish-load', () => {
      this.emit('ready-to-show')
      // Until its page has come it draws, even if nobody sees it yet; longer only if that is asked for.
      if (!options.paintWhenInitiallyHidden) this.#changed()
    })
    // The page can go without the window being asked. When destroy() caused it, the guard in
    // #closed makes one of the two calls do nothing.
    this.webContents.once('destroyed', () => this.#closed())
    // Pages inside views point back to this window too; fromWebContents finds it by that.
    this.contentView.on('page-added', (page: WebContents | undefined) => {
      if (page) page.focusOwner = this
    })
    this.contentView.on('changed', () => {
      // A view that is moved to the top leaves its place for a moment. Its page needn't know.
      queueMicrotask(() => this.#tellViews())
      tellLayout()
    })
    // In the stack before it is announced, so that listeners find it among all windows. They hear
    // of it before it is shown and before the constructor returns.
    stack.push(this)
    windowEvents.emit('browser-window-created', new PreventableEvent(), this)
    if (options.show !== false) this.show()
  }

  /**
   * A sorted copy, so callers may close windows while they walk through it. getStack gives the
   * live array.
   */
  static getAllWindows = (): BrowserWindow[] => stack.toSorted((one, other) => one.id - other.id)
  /** From the undermost to the uppermost. */
  static getStack = (): readonly BrowserWindow[] => stack
  static getFocusedWindow = (): BrowserWindow | null => focused
  static fromId = (id: number): BrowserWindow | null => stack.find(window => window.id === id) ?? null
  static fromWebContents = (page: WebContents): BrowserWindow | null =>
    stack.find(window => window === page.focusOwner) ?? null

  loadFile: WebContents['loadFile'] = (...args) => this.webContents.loadFile(...args)
  loadURL: WebContents['loadURL'] = address => this.webContents.loadURL(address)
  reload = (): void => this.webContents.reload()
  capturePage = (): Promise<NativeImage> => this.webContents.capturePage()

  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    this.#minimized = false
    if (this.#visible || this.#destroyed) return
    // Must precede #raise, which passes isVisible() on to the page.
    this.#visible = true
    this.#raise()
    this.emit('show')
  }
  hide(): void {
    if (!this.#visible) return
    this.#visible = false
    this.#changed()
    this.#yieldFocus()
    this.emit('hide')
  }
  isVisible = (): boolean => this.#visible && !this.#minimized
  #changed(): void {
    if (this.#destroyed) return
    this.webContents.setSeen(this.isVisible())
    this.#tellViews()
    tellLayout()
  }
  #tellViews(): void {
    if (!this.#destroyed) this.contentView.tellPages(this.isVisible())
  }

  focus(): void {
    if (!this.#visible || this.#destroyed || this.#options.focusable === false) return
    // Also raises a window that has the focus already; only the events are kept for a real change.
    this.#raise()
    if (focused === this) return
    const before = focused
    focused = this
    before?.tellFocus('blur')
    this.tellFocus('focus')
  }
  blur(): void {
    this.#yieldFocus()
  }
  /**
   * The window hears first, then its page, then the application. A page in a view can be destroyed
   * while the window lives on, hence the check.
   */
  tellFocus(change: 'focus' | 'blur'): void {
    this.emit(change)
    if (!this.#focusedPage.isDestroyed()) this.#focusedPage.emit(change)
    windowEvents.emit(`browser-window-${change}`, new PreventableEvent(), this)
  }
  #yieldFocus(): void {
    if (focused !== this) return
    focused = null
    this.tellFocus('blur')
    const next = this.#options.parent ?? stack.findLast(window => window !== this && window.isVisible())
    // A listener of `blur` may have focused another window meanwhile; that choice stands.
    if (!focused) next?.focus()
  }
  #raise(): void {
    // The window must still be in the stack: for a missing one indexOf gives -1, and splice would
    // take out the uppermost.
    stack.splice(stack.indexOf(this), 1)
    stack.push(this)
    this.#changed()
  }
  isFocused = (): boolean => focused === this
  focusPage(page: WebContents): void {
    // If the window gains the focus here, its former page gets `focus` and then `blur` before the
    // new page gets `focus`.
    this.focus()
    if (this.#focusedPage === page) return
    const before = this.#focusedPage
    this.#focusedPage = page
    if (!before.isDestroyed()) before.emit('blur')
    page.emit('focus')
  }
  hasPageFocus = (page: WebContents): boolean => focused === this && this.#focusedPage === page
  focusOnWebView = (): void => this.focusPage(this.webContents)

  /**
   * Copies, so that changing the result doesn't change the window. The content has the same bounds
   * because no frame is counted in.
   */
  getBounds = (): Rectangle => ({ ...this.#bounds })
  getContentBounds = (): Rectangle => ({ ...this.#bounds })
  getNormalBounds = (): Rectangle => ({ ...this.#normalBounds })
  getSize = (): [number, number] => [this.#bounds.width, this.#bounds.height]
  getContentSize = (): [number, number] => this.getSize()
  getPosition = (): [number, number] => [this.#bounds.x, this.#bounds.y]
  setBounds(wanted: Partial<Rectangle>): void {
    refuseFractions(wanted)
    const { minWidth = 0, minHeight = 0, maxWidth = Infinity, maxHeight = Infinity } = this.#options
    // Sides that aren't given keep their value. The limits come first, then the reach of the user.
    const size = { ...this.#bounds, ...wanted }
    // The maximum has the last word: with a minimum of 500 and a maximum of 400, a width of 300
    // becomes 400.
    size.width = Math.min(Math.max(size.width, minWidth), maxWidth)
    size.height = Math.min(Math.max(size.height, minHeight), maxHeight)
    const next = this.#inReach(size)
    const { x, y, width, height } = this.#bounds
    const resized = width !== next.width || height !== next.height
    const moved = x !== next.x || y !== next.y
    // Told while getBounds still gives the old size; `resize` and `move` follow when the page has
    // been given the new one.
    if (resized) this.emit('will-resize', new PreventableEvent(), { ...next }, { edge: 'bottom-right' })
    this.#bounds = next
    if (this.#state === 'normal') this.#normalBounds = next
    this.webContents.resizeTo(next)
    if (resized || moved) tellLayout()
    if (resized) this.emit('resize')
    if (moved) this.emit('move')
  }
  /** As desktops do: whoever sees the title bar can move and close the window. */
  #inReach({ x, y, width, height }: Rectangle): Rectangle {
    // The application's first one fills the screen.
    if (!SCREEN.isSeen || !this.isFramed || !this.getParentWindow()) return { x, y, width, height }
    // Keeps 100 pixels within reach at either side. In a room 1200 wide, a window of 400 asked to
    // x = -900 lands at -300, and one asked to 1190 lands at 1100. The top stays low enough for
    // the title bar above it, and a window larger than the room is shrunk and put at its edge.
    const room = { width: WORK_AREA.width, height: WORK_AREA.height - TITLE_BAR_HEIGHT }
    return {
      x: width > room.width ? 0 : Math.min(Math.max(x, 100 - width), room.width - 100),
      y: height > room.height ? TITLE_BAR_HEIGHT : Math.min(Math.max(y, TITLE_BAR_HEIGHT), WORK_AREA.height),
      width: Math.min(width, room.width),
      height: Math.min(height, room.height),
    }
  }
  setContentBounds = (bounds: Rectangle): void => this.setBounds(bounds)
  setSize = (width: number, height: number): void => this.setBounds({ width, height })
  setContentSize = (width: number, height: number): void => this.setBounds({ width, height })
  setPosition = (x: number, y: number): void => this.setBounds({ x, y })
  setMinimumSize(minWidth: number, minHeight: number): void {
    Object.assign(this.#options, { minWidth, minHeight })
    // An empty change applies the limits again, so a window that is now too small grows at once.
    this.setBounds({})
  }
  getMinimumSize = (): [number, number] => [this.#options.minWidth ?? 0, this.#options.minHeight ?? 0]
  center(): void {
    const { width, height } = this.#bounds
    this.setPosition(Math.round((WORK_AREA.width - width) / 2), Math.round((WORK_AREA.height - height) / 2))
  }

  minimize(): void {
    // #visible stays true, so restore() only has to take this flag back.
    this.#minimized = true
    this.#changed()
    this.#yieldFocus()
    this.emit('minimize')
  }
  restore(): void {
    if (!this.#minimized) return
    this.#minimized = false
    this.#changed()
    this.emit('restore')
  }
  isMinimized = (): boolean => this.#minimized
  maximize = (): void => this.#changeState('maximized')
  unmaximize(): void {
    if (this.isMaximized()) this.#changeState('normal')
  }
  isMaximized = (): boolean => this.#state === 'maximized'
  isNormal = (): boolean => this.#state === 'normal' && !this.#minimized
  setFullScreen(flag: boolean): void {
    if (flag !== this.isFullScreen()) this.#changeState(flag ? 'full-screen' : 'normal')
  }
  isFullScreen = (): boolean => this.#state === 'full-screen'
  setSimpleFullScreen = (flag: boolean): void => this.setFullScreen(flag)
  isSimpleFullScreen = (): boolean => false
  #changeState(state: 'normal' | 'maximized' | 'full-screen'): void {
    const before = this.#state
    if (before === state) return
    const normal = this.#normalBounds
    // Must change before setBounds, which records normal bounds only in the normal state. So a
    // window of 800 by 600 keeps that size on record while maximized. On the way back setBounds
    // records what its limits made of it, and the line after it puts the remembered bounds back.
    this.#state = state
    this.setBounds(state === 'normal' ? normal : WORK_AREA)
    this.#normalBounds = normal
    // Leaving is told before entering: from full screen to maximized, `leave-full-screen` comes
    // before `maximize`, and both after `resize` and `move`.
    if (before === 'full-screen') this.emit('leave-full-screen')
    if (before === 'maximized') this.emit('unmaximize')
    if (state === 'full-screen') this.emit('enter-full-screen')
    if (state === 'maximized') this.emit('maximize')
  }

  close(): void {
    if (this.#destroyed || this.#options.closable === false) return
    void this.tryClose()
  }
  /** The application may refuse, then the page may; resolves to whether the window closed. */
  async tryClose(): Promise<boolean> {
    if (this.#destroyed) return true
    if (this.#options.closable === false) return false
    const event = new PreventableEvent()
    this.emit('close', event)
    if (event.defaultPrevented) return false
    // A listener may have destroyed the window itself; then there is no page left to ask.
    if (this.#destroyed) return true
    // A page that fails to answer can't keep its window open.
    return this.webContents.tryClose().catch(() => {
      this.destroy()
      return true
    })
  }
  destroy(): void {
    if (this.#destroyed) return
    this.webContents.destroy()
    // Called directly, so that the window is gone when this returns, whenever the page reports its
    // end.
    this.#closed()
  }
  isDestroyed = (): boolean => this.#destroyed
  #closed(): void {
    if (this.#destroyed) return
    // Set before anybody is told, so that a call that comes back here ends at the guard.
    this.#destroyed = true
    this.#visible = false
    stack.splice(stack.indexOf(this), 1)
    tellLayout()
    // The children are a new array filtered from the stack, so their leaving it doesn't disturb
    // the loop.
    for (const child of this.getChildWindows()) child.destroy()
    if (focused === this) {
      focused = null
      // This window and its children have left the stack, so the search can't find them.
      const next = this.#options.parent ?? stack.findLast(window => window.isVisible())
      next?.focus()
    }
    retire(this, 'id', 'destroy', 'tryClose')
    this.emit('closed')
    // Checked after `closed`, whose listeners may open another window; then the stack isn't empty
    // and nothing is reported.
    if (stack.length === 0) windowEvents.emit('all-closed')
  }

  /** Has a title bar of the desktop's, unlike windows that draw everything themselves. */
  get isFramed(): boolean {
    // Styles that merely begin with "hidden", such as `hiddenInset`, count as frameless too;
    // without a style the window is framed.
    return this.#options.frame !== false && !/^hidden/.test(String(this.#options.titleBarStyle ?? ''))
  }
  getParentWindow = (): BrowserWindow | null => this.#options.parent ?? null
  setParentWindow(parent: BrowserWindow | null): void {
    this.#options.parent = parent ?? undefined
  }
  /**
   * The parent option is the only link between the two, so setParentWindow has no list of children
   * to update.
   */
  getChildWindows = (): BrowserWindow[] => stack.filter(window => window.getParentWindow() === this)
  isModal = (): boolean => this.#options.modal ?? false

  /**
   * Only records the values. What reads them later goes by them, as focus() does for focusable and
   * tryClose() for closable.
   */
  #change(options: WindowOptions): void {
    Object.assign(this.#options, options)
  }
  getTitle = (): string => this.#options.title ?? ''
  setTitle = (title: string): void => this.#change({ title })
  setFocusable = (flag: boolean): void => this.#change({ focusable: flag })
  isFocusable = (): boolean => this.#options.focusable ?? true
  setClosable = (flag: boolean): void => this.#change({ closable: flag })
  isClosable = (): boolean => this.#options.closable ?? true
  setResizable = (flag: boolean): void => this.#change({ resizable: flag })
  isResizable = (): boolean => this.#options.resizable ?? true
  setMovable = (flag: boolean): void => this.#change({ movable: flag })
  isMovable = (): boolean => this.#options.movable ?? true
  setAlwaysOnTop = (flag: boolean): void => this.#change({ alwaysOnTop: flag })
  isAlwaysOnTop = (): boolean => this.#options.alwaysOnTop ?? false
  /**
   * Changes the order without moving the focus.
   */
  moveTop = (): void => this.#raise()

  // Looks that a window without a screen doesn't have.
  setMenuBarVisibility(): void {}
  setAutoHideMenuBar(): void {}
  setBackgroundColor(): void {}
  setHasShadow(): void {}
  setIgnoreMouseEvents(): void {}
  setSkipTaskbar(): void {}
  setWindowButtonVisibility(): void {}
  setProgressBar(): void {}
}
refuseTheRest(BrowserWindow)
