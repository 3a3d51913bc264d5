import type { FitAddon } from '@xterm/addon-fit'

export interface TerminalSize {
  columns: number
  rows: number
}

/** What resizing needs to know of a session. */
export interface SizedSession {
  readonly terminal: { resize(columns: number, rows: number): void }
  readonly fitAddon: Pick<FitAddon, 'proposeDimensions'>
  /** The element that shows the session now. */
  container: HTMLElement | null
  /** The size of the emulator. */
  dimensions?: TerminalSize
  /** The size that the shell was told last. */
  ptyDimensions?: TerminalSize
  /** The shell runs and can be told a size. */
  ptyReady: boolean
  /** Output that the emulator was given and hasn't drawn yet. It was printed for the size that it still has. */
  pendingWriteCount: number
  pendingResize?: { dimensions: TerminalSize; resizePty: ResizePty; since: number }
}

type ResizePty = (size: TerminalSize) => void

/** A size holds when it has stayed the same for so long: a shell draws its whole screen anew for each. */
export const TERMINAL_RESIZE_SETTLE_MS = 100
/** A program that prints without end leaves no pause to wait for. */
const LONGEST_HOLD_MS = 200

export const sameTerminalSize = (a?: TerminalSize, b?: TerminalSize): boolean =>
  a?.columns === b?.columns && a?.rows === b?.rows

/** The size that fits. Nothing while the container is hidden. */
export function proposeTerminalSize(session: SizedSession, container: HTMLElement): TerminalSize | undefined {
  if (container.clientWidth <= 0 || container.clientHeight <= 0) return undefined
  const proposed = session.fitAddon.proposeDimensions()
  return proposed && { columns: proposed.cols, rows: proposed.rows }
}

/** Tells the shell the emulator's size, if it runs and doesn't know it yet. */
export function syncPtySize(session: SizedSession, resizePty: ResizePty): void {
  const { dimensions, ptyDimensions, ptyReady } = session
  if (!dimensions || !ptyReady || sameTerminalSize(dimensions, ptyDimensions)) return
  resizePty(dimensions)
  session.ptyDimensions = dimensions
}

export function applyTerminalSize(session: SizedSession, size: TerminalSize, resizePty: ResizePty): void {
  if (!sameTerminalSize(size, session.dimensions)) {
    session.terminal.resize(size.columns, size.rows)
    session.dimensions = size
  }
  syncPtySize(session, resizePty)
}

/** Lets the emulator draw first what it has. */
export function resizeTerminalWhenIdle(
  session: SizedSession,
  dimensions: TerminalSize,
  resizePty: ResizePty,
): void {
  if (session.pendingWriteCount === 0) {
    applyTerminalSize(session, dimensions, resizePty)
    return
  }
  session.pendingResize = { dimensions, resizePty, since: session.pendingResize?.since ?? Date.now() }
}

/** The emulator has drawn some output. */
export function finishTerminalWrite(session: SizedSession): void {
  session.pendingWriteCount--
  const resize = session.pendingResize
  if (!resize || (session.pendingWriteCount > 0 && Date.now() - resize.since < LONGEST_HOLD_MS)) return
  session.pendingResize = undefined
  applyTerminalSize(session, resize.dimensions, resize.resizePty)
}

/** Who drags slowly stops at each column, and isn't done yet. */
const isBoundaryHeld = () => document.querySelector('[data-separator=active]') !== null

/** Follows the size of a container. `schedule` is called for every change, `apply` once it has come to rest. */
export function createTerminalResizeScheduler(
  session: SizedSession,
  container: HTMLElement,
  apply: (size: TerminalSize) => void,
): { schedule(): void; dispose(): void } {
  let frame: number | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting: TerminalSize | undefined

  const settle = () => {
    if (isBoundaryHeld()) {
      timer = setTimeout(settle, TERMINAL_RESIZE_SETTLE_MS)
      return
    }
    const size = waiting
    waiting = undefined
    if (size && session.container === container) apply(size)
  }
  const measure = () => {
    frame = undefined
    const size = session.container === container && proposeTerminalSize(session, container)
    if (!size || (waiting && sameTerminalSize(size, waiting))) return
    clearTimeout(timer)
    if (sameTerminalSize(size, session.dimensions)) {
      waiting = undefined
      session.pendingResize = undefined
      return
    }
    waiting = size
    timer = setTimeout(settle, TERMINAL_RESIZE_SETTLE_MS)
  }
  return {
    dispose: () => {
      if (frame !== undefined) cancelAnimationFrame(frame)
      clearTimeout(timer)
    },
    schedule: () => {
      frame ??= requestAnimationFrame(measure)
    },
  }
}
