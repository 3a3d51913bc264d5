/*
 * Drives the resizing functions with a fake clock and a session whose emulator and shell are only
 * recorded calls. All tests change the same session object, as the functions keep their state in
 * it: what waits, what is drawn and what the shell was told. Time passes only where a test
 * advances it, which also moves the `Date.now` that limits the hold.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  createTerminalResizeScheduler,
  finishTerminalWrite,
  resizeTerminalWhenIdle,
  type SizedSession,
  syncPtySize,
} from './terminal-size.ts'

let fits: { cols: number; rows: number }
let session: SizedSession
const resizeEmulator = vi.fn<(columns: number, rows: number) => void>()
const container = { clientHeight: 400, clientWidth: 800 } as HTMLElement
const resizePty = vi.fn()
const size = (columns: number) => ({ columns, rows: 24 })

beforeEach(() => {
  vi.useFakeTimers()
  resizePty.mockClear()
  resizeEmulator.mockClear()
  fits = { cols: 80, rows: 24 }
  session = {
    container,
    dimensions: size(80),
    fitAddon: { proposeDimensions: () => fits },
    pendingWriteCount: 0,
    ptyDimensions: size(80),
    ptyReady: true,
    terminal: { resize: resizeEmulator },
  }
})
afterEach(() => vi.useRealTimers())

it('tells the shell one size for a whole drag, and none for one that ends where it began', () => {
  const scheduler = createTerminalResizeScheduler(session, container, size =>
    resizeTerminalWhenIdle(session, size, resizePty),
  )
  // Steps of 50 ms are shorter than the 100 ms a size must hold, so each new size restarts the
  // wait.
  const drag = (...columns: number[]) => {
    for (const cols of columns) {
      fits = { cols, rows: 24 }
      scheduler.schedule()
      vi.advanceTimersByTime(50)
    }
    vi.advanceTimersByTime(200)
  }
  drag(81, 90, 100)
  expect(resizePty.mock.calls).toEqual([[size(100)]])
  // 90 begins a wait, but 100 is the emulator's size already and cancels it.
  drag(90, 100)
  expect(resizePty).toHaveBeenCalledTimes(1)
  scheduler.dispose()
})

it('lets what was printed for the old size be drawn first, but not without end', () => {
  session.pendingWriteCount = 2
  resizeTerminalWhenIdle(session, size(90), resizePty)
  // The later size replaces the one that waits.
  resizeTerminalWhenIdle(session, size(100), resizePty)
  finishTerminalWrite(session)
  expect(resizeEmulator).not.toHaveBeenCalled()
  finishTerminalWrite(session)
  expect(resizeEmulator.mock.calls).toEqual([[100, 24]])

  session.pendingWriteCount = 5
  resizeTerminalWhenIdle(session, size(120), resizePty)
  // Past the limit of 200 ms, the next finished write resizes although four are still pending.
  vi.advanceTimersByTime(250)
  finishTerminalWrite(session)
  expect(resizePty).toHaveBeenLastCalledWith(size(120))
})

it('tells a shell that is still starting its size once it runs', () => {
  session.ptyReady = false
  resizeTerminalWhenIdle(session, size(100), resizePty)
  expect(resizePty).not.toHaveBeenCalled()
  session.ptyReady = true
  syncPtySize(session, resizePty)
  expect(resizePty).toHaveBeenCalledWith(size(100))
})
