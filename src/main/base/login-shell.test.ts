/*
 * Puts made-up shells and empty program files into a temporary folder, then checks which variables
 * are read from a shell and which agent programs are found. The tests for programs replace the
 * global `process`, so each must put it back even when it fails.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../testing/test-folder.ts'
import { captureLoginShellEnvironment, readShellVariables } from './login-shell.ts'

const folder = testFolder()

test("the user's shell profile is read, also when it never ends", async () => {
  const shell = path.join(folder(), 'shell')
  const profile = 'export PATH="/from/profile:$PATH" NOTE="two\nlines"\n'
  // This shell runs its profile and then its third argument, where the command that reports the
  // variables has to be. The line break inside NOTE would split a value read line by line.
  await writeFile(shell, `#!/bin/sh\n${profile}eval "$3"\n`, { mode: 0o700 })
  expect(await readShellVariables(shell)).toMatchObject({
    PATH: expect.stringMatching(/^\/from\/profile:/),
    NOTE: 'two\nlines',
  })
  const start = Date.now()
  // The background `sleep` inherits the output and holds it open for 6 seconds, so waiting for its
  // end would break the limit of 5 below. The file keeps its executable mode when overwritten.
  await writeFile(shell, `#!/bin/sh\n${profile}sleep 6 &\neval "$3"\n`)
  expect(await readShellVariables(shell)).toMatchObject({ NOTE: 'two\nlines' })
  await writeFile(shell, '#!/bin/sh\nsleep 60\n')
  expect(await readShellVariables(shell, 200)).toEqual({})
  expect(Date.now() - start).toBeLessThan(5000)
  expect(await readShellVariables(path.join(folder(), 'none'))).toEqual({})
})

test('a program that lies in the project is no agent of the user’s', async () => {
  await writeFile(path.join(folder(), 'codex'), '', { mode: 0o700 })
  const env = { HOME: folder(), PATH: path.relative(process.cwd(), folder()), SHELL: '/none' }
  // Everything but `env` is still inherited from the real process.
  vi.stubGlobal('process', Object.create(process, { env: { value: env } }))
  try {
    const { executables } = await captureLoginShellEnvironment({ force: true })
    expect(executables.codex.filter(program => !path.isAbsolute(program))).toEqual([])
  } finally {
    vi.unstubAllGlobals()
  }
})

test('on Windows the program behind a batch file is found, also where installers forget PATH', async () => {
  const home = folder()
  const npm = path.join(home, 'npm')
  const programs = ['claude.cmd', 'codex.cmd', 'node_modules/@anthropic-ai/claude-code/bin/claude.exe']
  const files = [...programs.map(name => path.join(npm, name)), path.join(home, '.local/bin/claude.exe')]
  for (const file of files) {
    await mkdir(path.dirname(file), { recursive: true })
    await writeFile(file, '', { mode: 0o700 })
  }
  // This plain object, unlike the real environment on Windows, tells `Path` from `PATH`. The last
  // file lies outside `Path`, under USERPROFILE and not HOME.
  const env = { HOME: '/h', Path: npm, USERPROFILE: home }
  vi.stubGlobal('process', Object.create(process, { env: { value: env }, platform: { value: 'win32' } }))
  try {
    const { executables } = await captureLoginShellEnvironment({ force: true })
    // The program in `node_modules` comes before the batch file that stands for it.
    expect(executables).toEqual({ claude: [files[2], files[0], files[3]], codex: [files[1]] })
  } finally {
    vi.unstubAllGlobals()
  }
})
