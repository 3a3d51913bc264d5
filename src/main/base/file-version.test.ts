/*
 * Writes one path three times and compares only the part of its version before the first colon,
 * the inode number. The size and times behind it are left out, since the times change with a write
 * in place too.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { fileVersion } from './file-version.ts'

test('a version tells whether a file was written or another one put in its place', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'version-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const file = path.join(folder, 'note.md')
  const write = async (text: string) => {
    await writeFile(file, text)
    await sleep(20)
    return (await fileVersion(file)).split(':')[0]
  }
  // `writeFile` empties and refills an existing file, so the second write keeps the inode.
  const first = await write('one')
  expect(await write('two')).toBe(first)
  await rm(file)
  expect(await write('three')).not.toBe(first)
})
