/*
 * Checks which message a file error ends with after passing through `readFailure` and then
 * `saveFailure`.
 */
import { expect, test } from 'vitest'
import { readFailure, saveFailure } from './storage-failure.ts'

// The code alone does not decide: EACCES gives the reading message for `scandir` but the saving
// one for `mkdir`.
test.each([
  ['ENOENT', 'stat', 'This workspace folder is no longer available.'],
  ['EACCES', 'scandir', 'Corvana does not have permission to read this workspace.'],
  ['EACCES', 'mkdir', 'Corvana does not have permission to save in this workspace.'],
  ['EROFS', 'mkdir', 'Corvana does not have permission to save in this workspace.'],
])('%s of %s while a folder is opened', (code, syscall, message) => {
  const error = Object.assign(new Error(code), { code, syscall })
  expect(saveFailure(readFailure(error))).toMatchObject({ message })
})
