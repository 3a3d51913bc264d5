/*
 * Turns the application's visible windows, and the views inside them, into a flat list of layers,
 * and streams a picture of each page in it. A `layout` event queues one `#update`, which tells the
 * layers first, then ends the streams of pages no longer seen and begins those of new ones.
 * `#pictures` keeps for each followed page the function that ends its stream. `drawn` answers a
 * frame with its own sessionId.
 */
import { BrowserWindow, windowEvents } from '../browser-window.ts'
import type { Fields } from '../devtools-pipe.ts'
import type { View } from '../view.ts'
import type { WebContents } from '../web-contents.ts'
import type { Layer, Told } from './messages.ts'

/** A window is followed by those that belong to it, as a desktop keeps them above it. */
function inOrder(parent: BrowserWindow | null = null): BrowserWindow[] {
  // With A and B in the stack and C belonging to A, the result is A, C, B.
  return BrowserWindow.getStack()
    .filter(window => window.getParentWindow() === parent)
    .flatMap(window => [window, ...inOrder(window)])
}

interface SeenPage {
  contents: WebContents
  isTransparent: boolean
  layer: Layer
}

function pagesOf(window: BrowserWindow, blocked: boolean): SeenPage[] {
  const place = window.getContentBounds()
  const common = { window: window.id, blocked }
  const own: Layer = { ...common, ...place, page: window.webContents.id, radius: 0 }
  if (window.isFramed) own.title = window.getTitle() || window.webContents.getTitle()
  const viewsIn = (view: View, x: number, y: number): SeenPage[] =>
    view.children.flatMap(child => {
      const bounds = child.getBounds()
      // Leaving here drops the views inside as well, whatever their own visibility.
      if (!child.visible || bounds.width < 1 || bounds.height < 1) return []
      // A child's bounds count from its parent, so offsets add up: a window at 100,50, a view at
      // 10,20 in it and one at 5,5 in that give 115,75.
      const at = { ...bounds, x: x + bounds.x, y: y + bounds.y }
      const contents = child.webContents
      const shown: SeenPage[] =
        contents && !contents.isDestroyed()
          ? [
              {
                contents,
                isTransparent: false,
                layer: { ...common, ...at, page: contents.id, radius: child.borderRadius },
              },
            ]
          : []
      return [...shown, ...viewsIn(child, at.x, at.y)]
    })
  return [
    { contents: window.webContents, isTransparent: window.isTransparent, layer: own },
    ...viewsIn(window.contentView, place.x, place.y),
  ]
}

/** Everything that is seen, from the undermost to the uppermost. */
function seenPages(): SeenPage[] {
  const windows = inOrder().filter(window => window.isVisible())
  const asking = windows.findLast(window => window.isModal())
  // In A, M, C with M modal the index is 1, and only A is blocked. Without a modal window it is 0,
  // and no index lies below that.
  const blocking = asking ? windows.indexOf(asking) : 0
  return windows.flatMap((window, index) => pagesOf(window, index < blocking))
}

/** Follows the application's windows and the pictures of their pages, while somebody looks. */
export class Scene {
  #running = false
  #told = false
  readonly #pictures = new Map<WebContents, () => void>()

  constructor(readonly tell: (told: Told, picture?: string) => void) {
    windowEvents.on('layout', () => {
      if (!this.#running || this.#told) return
      // A window that moves and grows changes once.
      this.#told = true
      queueMicrotask(() => this.#update())
    })
  }

  start(): void {
    // Ends the streams under way, so that `#update` begins each of them anew.
    this.stop()
    this.#running = true
    this.#update()
  }

  stop(): void {
    this.#running = false
    for (const end of this.#pictures.values()) end()
    this.#pictures.clear()
  }

  async drawn(page: WebContents | undefined, sessionId: number): Promise<void> {
    const { session } = (await page?.attached.catch(() => undefined)) ?? {}
    session?.tell('Page.screencastFrameAck', { sessionId })
  }

  #update(): void {
    // Cleared before the check: a stop between the queueing and this call would otherwise leave it
    // set, and no later layout event would queue an update.
    this.#told = false
    if (!this.#running) return
    const seen = seenPages()
    this.tell({ type: 'layers', layers: seen.map(({ layer }) => layer) })
    for (const [contents, end] of this.#pictures) {
      if (seen.some(page => page.contents === contents)) continue
      end()
      this.#pictures.delete(contents)
    }
    for (const { contents, isTransparent } of seen) {
      if (!this.#pictures.has(contents)) this.#pictures.set(contents, this.#follow(contents, isTransparent))
    }
  }

  /** The browser sends a picture when something in the page has changed, and waits until the last ones are drawn. */
  #follow(contents: WebContents, isTransparent: boolean): () => void {
    // `attached` may settle when the page is no longer followed. Then `ended` keeps the stream
    // from starting; `end` does nothing until there is a stream to stop.
    let ended = false
    let end = () => {}
    contents.attached.then(
      ({ session }) => {
        if (ended) return
        const unsubscribe = session.on('Page.screencastFrame', ({ data, metadata, sessionId }: Fields) =>
          this.tell(
            { type: 'picture', page: contents.id, width: metadata.deviceWidth, series: sessionId },
            data,
          ),
        )
        // JPEG has no transparency, so a see-through window's page is sent as PNG.
        session.tell(
          'Page.startScreencast',
          isTransparent ? { format: 'png' } : { format: 'jpeg', quality: 92 },
        )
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
}
