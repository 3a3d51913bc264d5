/*
 * Follows file system errors, made up from a `code` and a `syscall`, to the sentences that the
 * user reads.
 */
import { expect, test, vi } from 'vitest'
import { entryFailure } from './entry-failure.ts'
import { readFailure, saveFailure } from './storage-failure.ts'

test.each([
  ['ENOENT', 'stat', 'This workspace folder is no longer available.'],
  ['EACCES', 'scandir', 'Corvana does not have permission to read this workspace.'],
  ['EACCES', 'mkdir', 'Corvana does not have permission to save in this workspace.'],
  ['EROFS', 'mkdir', 'Corvana does not have permission to save in this workspace.'],
])('%s of %s while a folder is opened', (code, syscall, message) => {
  const error = Object.assign(new Error(code), { code, syscall })
  // EACCES from `mkdir` passes `readFailure` unchanged and gets its words from `saveFailure`; from
  // `scandir` it has them after the first call, and the second must keep them.
  expect(saveFailure(readFailure(error))).toMatchObject({ message })
})

test('a file that cannot be replaced on Windows is open in another program', () => {
  const error = Object.assign(new Error('EPERM'), { code: 'EPERM', syscall: 'rename' })
  const denied = 'Corvana does not have permission to'
  expect([saveFailure(error), entryFailure(error)].map(String)).toEqual([
    expect.stringContaining(denied),
    expect.stringContaining(denied),
  ])
  // Inherits everything else from the real `process`, so only `platform` differs.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  const inUse = [saveFailure(error), entryFailure(error)].map(String)
  // The texts exist by now, so the expectations below run with the real `process` again.
  vi.unstubAllGlobals()
  for (const text of inUse) expect(text).toContain('Another program is using')
})
