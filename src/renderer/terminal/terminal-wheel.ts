import type { Terminal } from '@xterm/xterm'

const LINES_PER_NOTCH = 3
/** What browsers call one notch of a wheel; a touch pad sends parts of it. */
const NOTCH = 120

/** Chromium's; the standard has no measure that is the same for every wheel. */
interface NotchedWheelEvent extends WheelEvent {
  readonly wheelDeltaY: number
}

/**
 * Programs that fill the screen and don't follow the mouse, such as `less`, are scrolled by their arrow keys. The kit
 * presses one for each turn of the wheel, however far it went.
 */
export function scrollFullScreenPrograms(terminal: Terminal): void {
  let turned = 0
  terminal.attachCustomWheelEventHandler(event => {
    const { applicationCursorKeysMode, mouseTrackingMode } = terminal.modes
    if (terminal.buffer.active.type !== 'alternate' || mouseTrackingMode !== 'none' || event.shiftKey) {
      turned = 0
      return true
    }
    event.preventDefault()
    turned -= ((event as NotchedWheelEvent).wheelDeltaY / NOTCH) * LINES_PER_NOTCH
    const lines = Math.trunc(turned)
    turned -= lines
    const key = `\x1b${applicationCursorKeysMode ? 'O' : '['}${lines < 0 ? 'A' : 'B'}`
    if (lines !== 0) terminal.input(key.repeat(Math.abs(lines)))
    return false
  })
}
