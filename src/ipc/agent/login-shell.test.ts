/*
 * Runs `readShellVariables` against small scripts that stand for the user's shell: one that
 * answers, one that leaves a process behind, one that hangs and one that does not exist.
 */
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import { readShellVariables } from './login-shell.ts'
import { testFolder } from './test-folder.ts'

const folder = testFolder()

test("the user's shell profile is read, also when it never ends", async () => {
  const shell = path.join(folder(), 'shell')
  const profile = 'export PATH="/from/profile:$PATH" NOTE="two\nlines"\n'
  await writeFile(shell, `#!/bin/sh\n${profile}eval "$2"\n`, { mode: 0o700 })
  expect(await readShellVariables(shell)).toMatchObject({
    PATH: expect.stringMatching(/^\/from\/profile:/),
    NOTE: 'two\nlines',
  })
  const start = Date.now()
  // The background sleep inherits the shell's output and holds it open for six seconds; waiting
  // for its end would break the five-second bound below.
  await writeFile(shell, `#!/bin/sh\n${profile}sleep 6 &\neval "$2"\n`)
  expect(await readShellVariables(shell)).toMatchObject({ NOTE: 'two\nlines' })
  await writeFile(shell, '#!/bin/sh\nsleep 60\n')
  expect(await readShellVariables(shell, 200)).toEqual({})
  expect(Date.now() - start).toBeLessThan(5000)
  expect(await readShellVariables(path.join(folder(), 'none'))).toEqual({})
})
