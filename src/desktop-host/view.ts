import { EventEmitter } from 'node:events'
import { refuseTheRest } from './unavailable.ts'
import { WebContents, type WebPreferences } from './web-contents.ts'

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

/** As Electron does, which takes whole pixels alone and says no more than this. */
export function refuseFractions(bounds: Partial<Rectangle>): void {
  if (Object.values(bounds).every(Number.isInteger)) return
  throw new TypeError('Error processing argument at index 0, conversion failure from #<Object>')
}

/** A place in a window. Views lie over the window's own page, the last one uppermost. */
export class View extends EventEmitter {
  readonly children: View[] = []
  readonly webContents: WebContents | undefined
  parent: View | undefined
  visible = true
  borderRadius = 0
  #bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 }

  addChildView(view: View, index = this.children.length): void {
    view.parent?.removeChildView(view)
    this.children.splice(Math.min(index, this.children.length), 0, view)
    view.parent = this
    // The keyboard of a page belongs to the window that shows it.
    this.#tellWindow('page-added', view.webContents)
    this.#tellWindow('changed')
  }
  removeChildView(view: View): void {
    const index = this.children.indexOf(view)
    if (index < 0) return
    this.children.splice(index, 1)
    view.parent = undefined
    this.#tellWindow('changed')
  }
  setBounds(bounds: Rectangle): void {
    refuseFractions(bounds)
    this.#bounds = { ...bounds }
    this.emit('bounds-changed')
    this.#tellWindow('changed')
  }
  getBounds = (): Rectangle => ({ ...this.#bounds })
  setVisible(visible: boolean): void {
    this.visible = visible
    this.#tellWindow('changed')
  }
  getVisible = (): boolean => this.visible
  /** Whether what they show is seen, which is up to everything around them, too. */
  tellPages(isSeen: boolean): void {
    const isShown = isSeen && this.visible
    if (this.webContents?.isDestroyed() === false) this.webContents.setSeen(isShown)
    for (const child of this.children) child.tellPages(isShown)
  }
  setBorderRadius(radius: number): void {
    this.borderRadius = radius
    this.#tellWindow('changed')
  }
  setBackgroundColor(): void {}
  #tellWindow(event: string, ...details: unknown[]): void {
    for (let top: View | undefined = this; top; top = top.parent) top.emit(event, ...details)
  }
}

export class WebContentsView extends View {
  declare readonly webContents: WebContents

  constructor(options: { webPreferences?: WebPreferences; webContents?: WebContents } = {}) {
    super()
    this.webContents =
      options.webContents ?? new WebContents(options.webPreferences ?? {}, { width: 800, height: 600 })
  }
  override setBounds(bounds: Rectangle): void {
    super.setBounds(bounds)
    this.webContents.resizeTo(bounds)
  }
}
refuseTheRest(View)
