import { setTimeout as sleep } from 'node:timers/promises'
import type { AttachedTarget } from './browser.ts'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { SCREEN } from './screen.ts'

export interface Size {
  width: number
  height: number
}

/** Some pictures never come, as that of a page that hangs. The next step waits no longer for them. */
const PATIENCE_MS = 1000

/** How large a page is, and how much it is zoomed. */
export class PageSize {
  zoom = 1

  /** How often the page was told. */
  #told = 0
  #lastStep: Promise<unknown> = Promise.resolve()

  constructor(public size: Size) {}

  /**
   * After a picture the browser gives the page the size from before it. What came meanwhile, be it another picture or
   * a new size, would leave the page with a wrong one, in which clicks miss. So they take turns.
   */
  #inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
    const result = this.#lastStep.then(step)
    this.#lastStep = this.#lastStep.then(() =>
      Promise.race([result.catch(() => {}), sleep(PATIENCE_MS, undefined, { ref: false })]),
    )
    return result
  }

  apply = (target: AttachedTarget): Promise<void> => this.#inTurn(() => this.#apply(target))
  async #apply({ session, targetId }: AttachedTarget): Promise<void> {
    const { width, height } = this.size
    if (width < 1 || height < 1) return
    const { windowId } = await session.send('Browser.getWindowForTarget', { targetId })
    // Refused while something in the page fills the screen; what the page itself is told holds all the same.
    await session
      .send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
      .catch(() => undefined)
    await this.tellPage(session)
  }

  /**
   * The page of a minimized window knows that it is hidden and without the focus, as a hidden window's does on
   * Electron. Its timers slow down, and it draws nothing; otherwise its caret would blink for nobody.
   */
  async setSeen(target: AttachedTarget, isSeen: boolean): Promise<void> {
    const { session, targetId } = target
    const { windowId } = await session.send('Browser.getWindowForTarget', { targetId })
    const windowState = isSeen ? 'normal' : 'minimized'
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    // A minimized window takes no size.
    if (isSeen) await this.apply(target)
  }

  async takePicture(target: AttachedTarget, options: Fields): Promise<string> {
    let told = this.#told
    try {
      const { data } = await this.#inTurn(() => {
        told = this.#told
        return target.session.send('Page.captureScreenshot', options)
      })
      return data
    } finally {
      // It took so long that the page has got another size meanwhile.
      if (this.#told !== told) void this.apply(target).catch(() => {})
    }
  }

  /** Also at the natural size: full Chromium takes the height of a tool bar that nobody sees off each window. */
  async tellPage(session: DevToolsSession): Promise<void> {
    this.#told++
    const { width, height } = this.size
    const { density, isSeen } = SCREEN
    const scale = this.zoom * density
    const page = {
      width: Math.round(width / this.zoom),
      height: Math.round(height / this.zoom),
      // None is the screen's own.
      deviceScaleFactor: scale === 1 ? 0 : scale,
      mobile: false,
    }
    if (!isSeen) {
      await session.send('Emulation.setDeviceMetricsOverride', page)
      return
    }
    // Pictures have the size of the page's view. It must hold all points that the screen shows.
    const view = { width: Math.round(width * density), height: Math.round(height * density) }
    await Promise.all([
      session.send('Emulation.setDeviceMetricsOverride', { ...page, scale, dontSetVisibleSize: true }),
      session.send('Emulation.setVisibleSize', view),
    ])
  }

  /** From a place in the page to the one that input has to name. */
  get inputScale(): number {
    return SCREEN.isSeen ? this.zoom * SCREEN.density : 1
  }
}
