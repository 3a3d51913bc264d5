/*
 * Runs `readFileText` against real files, each test in its own temporary folder, and expects
 * `NotAFileError` when the path no longer leads to an ordinary file.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { NotAFileError, readFileText } from './read-file.ts'

async function makeFolder(): Promise<string> {
  // A checked read compares the path with its `realpath`, so a temporary directory that lies
  // behind a link would make even the first read fail.
  const folder = await realpath(await mkdtemp(path.join(tmpdir(), 'corvana-read-')))
  onTestFinished(() => rm(folder, { force: true, recursive: true }))
  return folder
}

test.skipIf(process.platform === 'win32')('a pipe in place of a file is refused at once', async () => {
  const pipe = path.join(await makeFolder(), 'workspace.json')
  execFileSync('mkfifo', [pipe])
  await expect(readFileText(pipe)).rejects.toThrow(NotAFileError)
})

test('a folder that became a link after the check leads nowhere', async () => {
  const folder = await makeFolder()
  for (const name of ['own', 'outside']) {
    await mkdir(path.join(folder, name))
    await writeFile(path.join(folder, name, 'a.md'), name)
  }
  const checked = path.join(folder, 'own', 'a.md')
  expect(await readFileText(checked, { isChecked: true })).toBe('own')
  await rename(path.join(folder, 'own'), path.join(folder, 'moved'))
  // `O_NOFOLLOW` minds only the last part of a path, and `a.md` is an ordinary file in both
  // folders, so the refusal comes from comparing `realpath`.
  await symlink(path.join(folder, 'outside'), path.join(folder, 'own'), 'junction')
  await expect(readFileText(checked, { isChecked: true })).rejects.toThrow(NotAFileError)
})
