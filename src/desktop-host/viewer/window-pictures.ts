import { BrowserWindow, windowEvents } from '../browser-window.ts'
import type { View } from '../view.ts'
import { WebContents } from '../web-contents.ts'
import type { Layer, Told } from './messages.ts'
import { PagePictures } from './page-pictures.ts'

/** A window is followed by those that belong to it, as a desktop keeps them above it. */
function inOrder(parent: BrowserWindow | null = null): BrowserWindow[] {
  return BrowserWindow.getStack()
    .filter(window => window.getParentWindow() === parent)
    .flatMap(window => [window, ...inOrder(window)])
}

function layersOf(window: BrowserWindow, blocked: boolean): Layer[] {
  const place = window.getContentBounds()
  const common = { window: window.id, blocked }
  const title = window.isFramed ? window.getTitle() || window.webContents.getTitle() : undefined
  const viewsIn = (view: View, x: number, y: number): Layer[] =>
    view.children.flatMap(child => {
      const bounds = child.getBounds()
      const page = child.webContents
      if (!child.visible || bounds.width < 1 || bounds.height < 1) return []
      const at = { ...bounds, x: x + bounds.x, y: y + bounds.y }
      const shown = page?.isDestroyed() === false
      const own = shown ? [{ ...common, ...at, page: page!.id, radius: child.borderRadius }] : []
      return [...own, ...viewsIn(child, at.x, at.y)]
    })
  return [
    { ...common, ...place, page: window.webContents.id, radius: 0, title },
    ...viewsIn(window.contentView, place.x, place.y),
  ]
}

/** Everything that is seen, from the undermost to the uppermost. */
function seenLayers(): Layer[] {
  const windows = inOrder().filter(window => window.isVisible())
  const asking = windows.findLastIndex(window => window.isModal())
  return windows.flatMap((window, index) => layersOf(window, index < asking))
}

/** Tells the viewer where the application's windows lie, and sends it pictures of their pages, while somebody looks. */
export class WindowPictures {
  #running = false
  #isDue = false
  #layers: Layer[] = []
  readonly #pictures = new Map<number, PagePictures>()

  constructor(
    readonly tell: (told: Told, picture?: string) => void,
    /** Called again for a page that comes back. */
    readonly onShown: (page: WebContents) => void,
  ) {
    windowEvents.on('layout', () => {
      if (!this.#running || this.#isDue) return
      // A window that moves and grows changes once.
      this.#isDue = true
      queueMicrotask(() => this.#update())
    })
  }

  start(): void {
    this.stop()
    this.#running = true
    this.#update()
  }

  stop(): void {
    this.#running = false
    for (const pictures of this.#pictures.values()) pictures.end()
    this.#pictures.clear()
  }

  /** Where something lies on the screen that lies there in a page. */
  placeOn(page: WebContents, { x, y }: { x: number; y: number }): { x: number; y: number } {
    const layer = this.#layers.find(one => one.page === page.id)
    const zoom = page.getZoomFactor()
    return { x: (layer?.x ?? 0) + x * zoom, y: (layer?.y ?? 0) + y * zoom }
  }

  #update(): void {
    this.#isDue = false
    if (!this.#running) return
    const layers = seenLayers()
    this.#layers = layers
    this.tell({ type: 'layers', layers })
    for (const [page, pictures] of this.#pictures) {
      if (layers.some(layer => layer.page === page)) continue
      pictures.end()
      this.#pictures.delete(page)
    }
    for (const { page: id } of layers) {
      if (this.#pictures.has(id)) continue
      const page = WebContents.fromId(id)!
      this.#pictures.set(id, new PagePictures(page, this.tell))
      this.onShown(page)
    }
  }

  awaitChange(): void {
    for (const pictures of this.#pictures.values()) pictures.awaitChange()
  }

  drawn(page: number, number: number): void {
    this.#pictures.get(page)?.drawn(number)
  }
}
