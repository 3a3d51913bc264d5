import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import { readShellVariables } from './login-shell.ts'
import { testFolder } from './test-folder.ts'

const folder = testFolder()

test("the user's shell profile is read, also when it never ends", async () => {
  const shell = path.join(folder(), 'shell')
  await writeFile(shell, '#!/bin/sh\nexport PATH="/from/profile:$PATH" NOTE="two\nlines"\neval "$2"\n', {
    mode: 0o700,
  })
  expect(await readShellVariables(shell)).toMatchObject({
    PATH: expect.stringMatching(/^\/from\/profile:/),
    NOTE: 'two\nlines',
  })
  await writeFile(shell, '#!/bin/sh\nsleep 60\n')
  const start = Date.now()
  expect(await readShellVariables(shell, 200)).toEqual({})
  expect(Date.now() - start).toBeLessThan(5000)
  expect(await readShellVariables(path.join(folder(), 'none'))).toEqual({})
})
