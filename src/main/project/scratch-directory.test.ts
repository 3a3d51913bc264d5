/*
 * Checks on real folders that a workspace has one scratch directory whichever path names it, and
 * that writes stay inside. The tests share one fixture: files are written through `link` and
 * looked up through `work`.
 */
import { mkdir, readdir, readFile, symlink } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { StoreFixture } from '../testing/store-fixture.ts'
import { runScratchDirectory, writeScratchFile } from './scratch-directory.ts'

let fixture: StoreFixture
beforeAll(async () => {
  fixture = await StoreFixture.create()
  await mkdir(fixture.path('work'))
  await symlink('work', fixture.path('link'))
})
afterAll(() => fixture.remove())

const write = (relativePath: string, content = '', overwrite = false) =>
  writeScratchFile({ content, overwrite, relativePath, workspacePath: fixture.path('link') })

it('is the same folder by whatever path the workspace is named', async () => {
  expect(runScratchDirectory(fixture.path('link'))).toBe(runScratchDirectory(fixture.path('work')))
  await write('a/b.txt', 'one')
  await expect(write('a/b.txt', 'two')).rejects.toThrow('EEXIST')
  await write('a/b.txt', 'two', true)
  expect(await readFile(path.join(runScratchDirectory(fixture.path('work')), 'a', 'b.txt'), 'utf8')).toBe(
    'two',
  )
})

it('lets no file out, by its path or by a link', async () => {
  // Creates the scratch directory too, so the link below has a folder to lie in even when this
  // test runs alone.
  await write('inside.txt')
  await symlink(fixture.path('home'), path.join(runScratchDirectory(fixture.path('work')), 'out'))
  // The second path cancels `a`, then climbs one level out; `.` is the directory itself, which is
  // no file target either.
  for (const target of ['../x.txt', 'a/../../x.txt', '/tmp/x.txt', 'out/x.txt', '.'])
    await expect(write(target)).rejects.toThrow(`${target} resolves outside this Run's scratch directory.`)
  expect(await readdir(fixture.path('home'))).toEqual([])
})
