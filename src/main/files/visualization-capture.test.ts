/*
 * Checks that taking a picture goes on after a refusal and after an empty image. Electron's window
 * is replaced by a class whose methods do nothing, except `capturePage`, which gives the answers
 * that the test has lined up.
 */
import { expect, test, vi } from 'vitest'
import { captureVisualization } from './visualization-capture.ts'

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted too.
 */
const capturePage = vi.hoisted(() => vi.fn())
vi.mock('electron', () => ({
  BrowserWindow: class {
    destroy = () => {}
    loadURL = async () => {}
    webContents = {
      capturePage,
      executeJavaScriptInIsolatedWorld: async () => {},
      on: () => {},
      setWindowOpenHandler: () => {},
    }
  },
}))

test('a page that is not drawn yet is asked again for its picture', async () => {
  const picture = { isEmpty: () => false }
  // The answers are used up in order: attempt 1 is refused, attempt 2 is empty, attempt 3 returns
  // the picture, after two real pauses.
  capturePage
    .mockRejectedValueOnce(new Error('Current display surface not available for capture'))
    .mockResolvedValueOnce({ isEmpty: () => true })
    .mockResolvedValueOnce(picture)
  const size = { height: 300, width: 400 }
  expect(await captureVisualization('corvana-file://visualization/1', size, 'preload.cjs')).toBe(picture)
})
