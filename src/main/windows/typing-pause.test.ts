/*
 * Sends made-up input and composing events through the real listeners and checks how long
 * `timeToPause` holds back. Electron is replaced by two emitters and the sender check accepts
 * everything. The listeners are registered once and their state lives in the module, so each case
 * first has to undo what the last one left.
 */
import { EventEmitter } from 'node:events'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { followTyping, timeToPause } from './typing-pause.ts'

const { app, ipcMain } = vi.hoisted(() => {
  // Hoisted code runs before the imports, so the emitter has to be required here.
  const { EventEmitter } = require('node:events') as typeof import('node:events')
  return { app: new EventEmitter(), ipcMain: new EventEmitter() }
})
vi.mock('electron', () => ({ app, dialog: {}, ipcMain }))
vi.mock('./app-windows.ts', () => ({ isFromAppPage: () => true }))

const page = new EventEmitter()
/**
 * `mouseMove with leftbuttondown` becomes type `mouseMove` with that one modifier.
 */
function act(...deeds: string[]): void {
  for (const deed of deeds) {
    const [type, button] = deed.split(' with ')
    if (type === 'choosing' || type === 'chosen') {
      ipcMain.emit('window:composing', { sender: page }, type === 'choosing')
    } else page.emit('input-event', {}, { modifiers: button ? [button] : [], type })
  }
}

beforeAll(() => {
  followTyping()
  app.emit('web-contents-created', {}, page)
})
beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  // Lets go of a held button and an open word; the 100 seconds then age the last deed well past
  // any pause.
  act('mouseUp', 'chosen')
  vi.advanceTimersByTime(100_000)
})

test.each([
  [1_000, ['keyDown']],
  [0, ['mouseDown', 'mouseUp']],
  [30_000, ['mouseDown']],
  [1_000, ['mouseDown', 'mouseMove with leftbuttondown', 'mouseUp']],
  // The button was released where nobody heard it.
  [0, ['mouseDown', 'mouseMove']],
  [30_000, ['choosing']],
  [1_000, ['choosing', 'chosen']],
])('the user has paused %i ms after %j', (ms, deeds) => {
  act(...deeds)
  expect(timeToPause() > 0).toBe(ms > 0)
  vi.advanceTimersByTime(Math.max(0, ms - 1))
  expect(timeToPause() > 0).toBe(ms > 0)
  vi.advanceTimersByTime(1)
  // Long after the last deed the remainder is negative, not zero.
  expect(timeToPause()).toBeLessThanOrEqual(0)
  // A page that asks something itself knows what is done in it.
  act(...deeds)
  expect(timeToPause(page as never)).toBe(0)
})
