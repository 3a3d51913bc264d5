/*
 * Checks TerminalProcesses with its surroundings replaced: the pseudo-terminals, the project's
 * folder and the login shell. The fake starter records the options and calls of each shell, so a
 * test plays the program by calling onData and onExit itself. Shared objects bring about a missing
 * shell, a missing folder or a slow load. Tests that change the shell or the project put them back
 * themselves, as the hooks renew only the list of started shells, the processes and the loading.
 */
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PseudoTerminalOptions } from './pseudo-terminal.ts'

const started = vi.hoisted(() => [] as (PseudoTerminalOptions & { calls: string[] })[])
const shell = vi.hoisted(() => ({ path: process.execPath }))
const project = vi.hoisted(() => ({ path: process.cwd() }))
const loading = vi.hoisted(() => ({ wait: Promise.resolve() }))
vi.mock('./pseudo-terminal.ts', () => ({
  TERMINAL_NAME: 'xterm-256color',
  loadPseudoTerminals: async () => {
    await loading.wait
    return (options: PseudoTerminalOptions) => {
      const calls: string[] = []
      started.push({ ...options, calls })
      const call = (name: string) => () => void calls.push(name)
      return {
        kill: call('kill'),
        pause: call('pause'),
        resize: call('resize'),
        resume: call('resume'),
        write: call('write'),
      }
    }
  },
}))
vi.mock('../project/current-workspace.ts', () => ({
  readCurrentWorkspaceRoot: async () => project.path,
}))
vi.mock('../base/login-shell.ts', () => ({
  captureLoginShellEnvironment: async () => ({ variables: { COLUMNS: '300', PATH: '/own', TMUX: 'x' } }),
  defaultUserShell: () => shell.path,
}))

const { TerminalProcesses } = await import('./terminal-processes.ts')

const page = () => ({ data: vi.fn(), exit: vi.fn(), isGone: vi.fn(() => false) })
let processes: InstanceType<typeof TerminalProcesses>
beforeEach(() => {
  started.length = 0
  processes = new TerminalProcesses()
})
afterEach(() => {
  loading.wait = Promise.resolve()
})

it("starts the user's shell in the project's folder, once for an id", async () => {
  const shown = page()
  expect(await processes.spawn({ id: 'a' }, shown)).toEqual({
    directoryName: path.basename(process.cwd()),
    shellName: 'node',
  })
  expect(started[0]).toMatchObject({ columns: 80, folder: process.cwd(), rows: 24 })
  // COLUMNS and TMUX of the mocked login shell are taken out and PATH stays. ZLE_RPROMPT_INDENT is
  // missing because the shell's name is node, not zsh.
  expect(started[0]!.variables).toEqual({ COLORTERM: 'truecolor', PATH: '/own', TERM: 'xterm-256color' })
  expect(await processes.spawn({ id: 'a' }, shown)).toBeUndefined()
  expect(started).toHaveLength(1)
})

it("says which shell can't be started", async () => {
  shell.path = '/no/such/shell'
  await expect(processes.spawn({ id: 'a' }, page())).rejects.toThrow(
    "The shell /no/such/shell can't be started.",
  )
  shell.path = process.execPath
})

it('starts nothing while the project is away', async () => {
  project.path = '/no/such/project'
  await expect(processes.spawn({ id: 'a' }, page())).rejects.toThrow('no longer available')
  project.path = process.cwd()
  expect(await processes.spawn({ id: 'a' }, page())).toBeDefined()
  expect(started).toHaveLength(1)
})

it('tells nothing of a shell that was replaced', async () => {
  const shown = page()
  await processes.spawn({ id: 'a' }, shown)
  expect(await processes.restart({ columns: 100, id: 'a', rows: 30 }, shown)).toBeDefined()
  expect(started[0]!.calls).toEqual(['kill'])
  // The map already holds the second shell, so the late exit of the first one is dropped.
  started[0]!.onExit({ exitCode: 0 })
  expect(shown.exit).not.toHaveBeenCalled()
  started[1]!.onData('the ')
  started[1]!.onData('last words')
  started[1]!.onExit({ exitCode: 3 })
  // The text may come in one call or two: JoinedOutput can hold the second piece back for some 5
  // ms, and the exit flushes it first.
  expect(shown.data.mock.calls.map(([, data]) => data).join('')).toBe('the last words')
  expect(shown.exit).toHaveBeenCalledWith('a', { exitCode: 3 })
})

it.each([
  ['closed', (_: ReturnType<typeof page>) => processes.kill('a')],
  ['left by its page', (shown: ReturnType<typeof page>) => void shown.isGone.mockReturnValue(true)],
])('starts no shell for a terminal that was %s meanwhile', async (_, leave) => {
  let finish = () => {}
  loading.wait = new Promise(resolve => {
    finish = resolve
  })
  const shown = page()
  const spawned = processes.spawn({ id: 'a' }, shown)
  // By now spawn has taken generation 1 and waits for the load. A kill raises it to 2, and isGone
  // is asked only after the load, so either way the start gives up.
  leave(shown)
  finish()
  expect(await spawned).toBeUndefined()
  expect(started).toEqual([])
})

it('lets a program wait for the page, but not for one that is loaded anew', async () => {
  const shown = page()
  await processes.spawn({ id: 'a' }, shown)
  const { calls, onData } = started[0]!
  // Exactly 100,000 undrawn characters still let the program run, and one more pauses it. Drawing
  // one brings the count back to the limit, which resumes it.
  onData('x'.repeat(100_000))
  expect(calls).toEqual([])
  onData('x')
  expect(calls).toEqual(['pause'])
  processes.drawn('a', 1)
  expect(calls).toEqual(['pause', 'resume'])
  onData('x')
  processes.pageLeft(shown)
  expect(calls.slice(2)).toEqual(['pause', 'resume'])
  // With its page gone nothing is counted, so even twice the limit causes no further call.
  onData('x'.repeat(200_000))
  expect(calls).toHaveLength(4)
  // Spawning the running id sets the count to 0 again, and from then on the limit holds.
  await processes.spawn({ id: 'a' }, shown)
  onData('x'.repeat(200_000))
  expect(calls.at(-1)).toBe('pause')
})
