import { type BrowserWindow, type InputEvent, screen } from 'electron'

/**
 * In simple full screen macOS stops telling the page where the pointer moves, so nothing lights up under it. While
 * the page is in front we tell it ourselves.
 */

const INTERVAL_MS = 32

const HELD = new Set<string>([
  'shift',
  'control',
  'ctrl',
  'alt',
  'meta',
  'command',
  'cmd',
  'leftbuttondown',
  'middlebuttondown',
  'rightbuttondown',
])

const emulations = new WeakMap<BrowserWindow, HoverEmulation>()

/** Runs until the window closes; another call only makes it look afresh. */
export function startHoverEmulation(window: BrowserWindow): void {
  const running = emulations.get(window)
  if (running) running.restart()
  else emulations.set(window, new HoverEmulation(window))
}

class HoverEmulation {
  private previous: { x: number; y: number; inside: boolean } | undefined
  /** A drag or a shortcut is under way, which a made-up move would disturb. */
  private somethingHeld = false

  constructor(private readonly window: BrowserWindow) {
    window.webContents.on('input-event', (_event: unknown, { modifiers = [] }: InputEvent) => {
      this.somethingHeld = modifiers.some(modifier => HELD.has(modifier))
    })
    const timer = setInterval(() => this.sample(), INTERVAL_MS)
    window.once('closed', () => clearInterval(timer))
    this.sample()
  }

  restart(): void {
    this.previous = undefined
    this.sample()
  }

  private sample(): void {
    const { window } = this
    const page = window.webContents
    if (this.somethingHeld || !window.isVisible() || !window.isFocused() || !page.isFocused()) return
    const area = window.getContentBounds()
    const pointer = screen.getCursorScreenPoint()
    const x = pointer.x - area.x
    const y = pointer.y - area.y
    const inside = x >= 0 && y >= 0 && x < area.width && y < area.height
    const { previous } = this
    this.previous = { x, y, inside }
    if (previous?.x === x && previous.y === y) return
    if (inside) {
      page.sendInputEvent({
        type: 'mouseMove',
        x,
        y,
        movementX: previous ? x - previous.x : 0,
        movementY: previous ? y - previous.y : 0,
      })
    } else if (previous?.inside) {
      page.sendInputEvent({ type: 'mouseLeave', x, y })
    }
  }
}
