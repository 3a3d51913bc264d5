/*
 * Lets `readdir` report every entry of a real folder as a link and checks that `listEntries` finds
 * out the true kinds by looking at each one on disk.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import fs from 'node:fs/promises'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../testing/test-folder.ts'
import { listEntries } from './list-entries.ts'

// The exports of a real module can't be replaced, so the spy needs this plain copy.
vi.mock('node:fs/promises', async original => ({ ...(await original<typeof fs>()) }))

const folder = testFolder()

test('what is only listed as a link is what it is, and a link stays one', async () => {
  mkdirSync(path.join(folder(), 'album'))
  writeFileSync(path.join(folder(), 'letter.md'), 'Hello')
  symlinkSync('letter.md', path.join(folder(), 'link'))
  // Taken before the spy is set, or the mock would call itself without end.
  const { readdir } = fs
  // As Windows does it with a cloud folder.
  vi.spyOn(fs, 'readdir').mockImplementation((async (...args: [string, { withFileTypes: true }]) =>
    (await readdir(...args)).map(entry =>
      Object.assign(entry, {
        isDirectory: () => false,
        isFile: () => false,
        isSymbolicLink: () => true,
      }),
    )) as never)
  const kinds = (await listEntries(folder())).map(entry => [
    entry.name,
    entry.isDirectory() ? 'folder' : entry.isFile() ? 'file' : entry.isSymbolicLink() && 'link',
  ])
  // Compared as an object, because `readdir` promises no order.
  expect(Object.fromEntries(kinds)).toEqual({ album: 'folder', 'letter.md': 'file', link: 'link' })
})
