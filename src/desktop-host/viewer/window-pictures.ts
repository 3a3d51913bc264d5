import { BrowserWindow, windowEvents } from '../browser-window.ts'
import type { View } from '../view.ts'
import { WebContents } from '../web-contents.ts'
import type { Layer, Told } from './messages.ts'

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
  readonly #pictures = new Map<number, () => void>()

  constructor(readonly tell: (told: Told, picture?: string) => void) {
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
    for (const end of this.#pictures.values()) end()
    this.#pictures.clear()
  }

  #update(): void {
    this.#isDue = false
    if (!this.#running) return
    const layers = seenLayers()
    this.tell({ type: 'layers', layers })
    for (const [page, end] of this.#pictures) {
      if (layers.some(layer => layer.page === page)) continue
      end()
      this.#pictures.delete(page)
    }
    for (const { page } of layers) {
      if (!this.#pictures.has(page)) this.#pictures.set(page, this.#follow(WebContents.fromId(page)!))
    }
  }

  /** The browser sends a picture when something in the page has changed, and waits until the last ones are drawn. */
  #follow(contents: WebContents): () => void {
    // Plain surfaces and text stay sharp and are packed faster as PNG; the pages of the web are full of photographs.
    const isOurs = contents.session.handlers !== undefined
    let ended = false
    let end = () => {}
    contents.attached.then(
      ({ session }) => {
        if (ended) return
        const unsubscribe = session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
          const { deviceWidth: width } = metadata
          this.tell({ type: 'picture', page: contents.id, width, series: sessionId }, data)
        })
        session.tell('Page.startScreencast', isOurs ? { format: 'png' } : { format: 'jpeg', quality: 90 })
        end = () => {
          unsubscribe()
          session.tell('Page.stopScreencast')
        }
      },
      () => {},
    )
    return () => {
      ended = true
      end()
    }
  }

  async drawn(page: number, sessionId: number): Promise<void> {
    const target = await WebContents.fromId(page)?.attached.catch(() => undefined)
    target?.session.tell('Page.screencastFrameAck', { sessionId })
  }
}
