/*
 * Checks with a mocked Electron dialog that two calls at once share one question, and that a later
 * call asks anew.
 */
import type { BrowserWindow } from 'electron'
import { expect, test, vi } from 'vitest'
import { chooseProjectFolder } from './choose-folder.ts'

/**
 * Hoisted, because the mock below is lifted above the imports and needs it there.
 */
const showOpenDialog = vi.hoisted(() => vi.fn(async () => ({ canceled: false, filePaths: ['/work'] })))
vi.mock('electron', () => ({ dialog: { showOpenDialog } }))

test('a double click asks for one folder, the next click for another', async () => {
  const window = {} as BrowserWindow
  expect(await Promise.all([chooseProjectFolder(window), chooseProjectFolder(window)])).toEqual([
    '/work',
    '/work',
  ])
  expect(showOpenDialog).toHaveBeenCalledOnce()
  await chooseProjectFolder(window)
  expect(showOpenDialog).toHaveBeenCalledTimes(2)
})
