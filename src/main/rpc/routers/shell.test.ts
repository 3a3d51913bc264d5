/*
 * Checks that the confirmation shows direction marks and line breaks as replacement signs, while
 * the path that is opened stays as it was.
 */
import { call } from '@orpc/server'
import { expect, test, vi } from 'vitest'
import { shellRouter } from './shell.ts'

/**
 * Hoisted because the mock factory runs before ordinary constants exist. Response 0 stands for
 * “Open”.
 */
const { openPath, showMessageBox } = vi.hoisted(() => ({
  openPath: vi.fn(async () => ''),
  showMessageBox: vi.fn(async (_question: { detail: string }) => ({ response: 0 })),
}))
vi.mock('electron', () => ({ clipboard: {}, dialog: { showMessageBox }, shell: { openPath } }))

test('the question before a file is opened shows the name as it is', async () => {
  const file = '/atlas/תמונה \u202Egpj.\u202Cexe\n\n.png'
  await call(shellRouter.openLocalFile, { path: file })
  expect(showMessageBox.mock.lastCall![0].detail).toBe('/atlas/תמונה �gpj.�exe��.png')
  expect(openPath).toHaveBeenCalledWith(file)
})
