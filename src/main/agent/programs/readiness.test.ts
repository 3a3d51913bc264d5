import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { createRouterClient } from '@orpc/server'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { setAppPaths } from '../../base/app-paths.ts'
import { captureLoginShellEnvironment } from '../../base/login-shell.ts'
import { settleUnfinishedWork } from '../../base/unfinished-work.ts'
import { agentRouter } from '../../rpc/routers/agent.ts'
import { testFolder } from '../../testing/test-folder.ts'
import { isOlder } from './agent-probes.ts'
import { stopAgentProcesses } from './agent-process.ts'
import { type SecureStorage, setSecureStorage } from './credentials.ts'

const standIn = (name: string) =>
  fileURLToPath(new URL(`../../../../e2e/agents/${name}.mjs`, import.meta.url))
const agent = createRouterClient(agentRouter)
const folder = testFolder()
const codexFile = (name: string) => path.join(folder(), name)

/** Turns the text round, which is enough to see that the file never holds it as it is. */
const keyRing: SecureStorage = {
  // With no `getSelectedStorageBackend`, the optional call gives undefined, which counts as
  // protected storage on Linux too.
  isEncryptionAvailable: () => true,
  encryptString: text => Buffer.from([...text].reverse().join('')),
  decryptString: bytes => [...bytes.toString()].reverse().join(''),
}

beforeEach(async () => {
  const data = folder()
  setAppPaths({ userData: data, home: data, documents: data, temp: data })
  setSecureStorage(keyRing)
  vi.stubEnv('HOME', data)
  vi.stubEnv('SHELL', '/bin/sh')
  vi.stubEnv('CODEX_HOME', data)
  vi.stubEnv('CODEX_BIN', standIn('codex'))
  // Nothing exists at this path, so Claude starts out as not installed and the tests of the key
  // don't depend on the machine they run on.
  vi.stubEnv('CLAUDE_BIN', path.join(data, 'no-claude'))
  vi.stubEnv('ANTHROPIC_API_KEY', '')
  // Has to come after the stubs, since `findAgent` takes programs and variables from the last
  // capture.
  await captureLoginShellEnvironment({ force: true })
})
afterEach(async () => {
  stopAgentProcesses()
  await settleUnfinishedWork(5000)
})

const check = () => agent.checkRuntime({ driverId: 'codex' })
/**
 * Without `refresh`, `driverStatus` may answer from `knownProbes`, which can still hold the probe
 * of an earlier test.
 */
const statusOf = async (id: string) =>
  (await agent.getDriverStatuses({ refresh: true })).find(status => status.id === id)

describe('an agent on this machine', () => {
  // `loggedIn` is null for the broken agent because `statusOf` translates only signed-in and
  // signed-out; any other state leaves the question open.
  test.each([
    ['signed in', { 'auth.json': '{}' }, { state: 'ready', version: '0.177.3' }, { loggedIn: true }],
    ['signed out', {}, { state: 'loginRequired' }, { loggedIn: false }],
    [
      'too old',
      { 'stand-in.json': '{"version": "0.99.0"}' },
      { state: 'upgradeRequired', version: '0.99.0' },
      { updateRequired: true },
    ],
    [
      'broken',
      { 'stand-in.json': '{"broken": true}' },
      { state: 'checkFailed', detail: expect.stringContaining('Install it again') },
      { installed: true, loggedIn: null },
    ],
  ])('that is %s is known as such', async (_name, files, readiness, status) => {
    for (const [name, content] of Object.entries(files)) await writeFile(codexFile(name), content as string)
    expect(await check()).toMatchObject({ driverId: 'codex', ...readiness })
    expect(await statusOf('codex')).toMatchObject(status)
  })

  test('is found once the user has installed it, without a restart', async () => {
    const program = path.join(folder(), 'bin', 'codex')
    vi.stubEnv('CODEX_BIN', program)
    await captureLoginShellEnvironment({ force: true })
    expect(await check()).toMatchObject({ state: 'notInstalled' })
    expect(await statusOf('codex')).toMatchObject({ installed: false })
    await mkdir(path.dirname(program))
    // As version managers do it: one program behind all names.
    const manager = path.join(folder(), 'manager')
    // Works only under the name `codex`. Had `findAgent` resolved the link, `$0` would end in
    // `manager`, the comparison would fail and the agent would count as broken.
    const run = `[ "$(basename "$0")" = codex ] && exec '${standIn('codex')}' "$@"`
    await writeFile(manager, `#!/bin/sh\n${run}\n`, { mode: 0o755 })
    await symlink(manager, program)
    // No capture is forced after the installation. The earlier answer doesn't stand in the way
    // either, as only a signed-in probe is kept in `readyAgents`.
    expect(await check()).toMatchObject({ state: 'loginRequired' })
  })

  test('is looked for again when the known one is too old', async () => {
    const [shell, old] = ['shell', 'old'].map(name => path.join(folder(), name)) as [string, string]
    // A login shell that exports the program before it evaluates the command in its third
    // argument, so each new capture sees the program named last.
    const installed = (program: string) =>
      writeFile(shell, `#!/bin/sh\nexport CODEX_BIN='${program}'\neval "$3"\n`, { mode: 0o755 })
    await writeFile(old, '#!/bin/sh\necho 0.99.0\n', { mode: 0o755 })
    await installed(old)
    vi.stubEnv('SHELL', shell)
    await captureLoginShellEnvironment({ force: true })
    expect(await check()).toMatchObject({ state: 'upgradeRequired' })
    // Changes only what the shell would say. The old program is still the captured one, so the
    // check has to capture again by itself to get past it.
    await installed(standIn('codex'))
    expect(await check()).toMatchObject({ state: 'loginRequired' })
  })

  test('is not signed in by a key that its runs do not get', async () => {
    vi.stubEnv('CLAUDE_BIN', standIn('claude'))
    vi.stubEnv('ANTHROPIC_API_KEY', 'from-environment')
    await captureLoginShellEnvironment({ force: true })
    // `localClaudeEnvironment` drops the key for an installed Claude Code, and `check` lets a key
    // count only when the program is missing.
    expect(await agent.checkRuntime({ driverId: 'claude-code' })).toMatchObject({ state: 'loginRequired' })
  })

  // Compares numbers from the left: 1.0.0 is newer although its second part is 0, and 0.1000.0 is
  // newer although "1000" sorts before "125" as text.
  test.each([
    ['0.125.0', '0.125.0', false],
    ['0.124.9', '0.125.0', true],
    ['1.0.0', '0.125.0', false],
    ['0.1000.0', '0.125.0', false],
  ])('version %s against %s', (version, minimum, older) => {
    expect(isOlder(version, minimum)).toBe(older)
  })
})

describe("the agent's own sign-in", () => {
  const login = () => agent.loginRuntime({ driverId: 'codex' })
  const answerInBrowser = (answer: string) => writeFile(codexFile('login-answer'), answer)

  test('makes the agent ready by itself', async () => {
    expect(await login()).toMatchObject({ state: 'loggingIn' })
    // The link is read from the program's output, so the first checks may report `loggingIn`
    // without one.
    await expect
      .poll(check)
      .toMatchObject({ link: 'https://example.com/authorize?state=1', state: 'loggingIn' })
    await answerInBrowser('accept')
    await expect.poll(check).toMatchObject({ state: 'ready' })
  })

  test('says once that it was declined', async () => {
    await login()
    await answerInBrowser('decline')
    await expect
      .poll(check)
      .toMatchObject({ state: 'checkFailed', detail: 'Login did not complete. Please try again.' })
    // `takeFailure` clears the failure as it reports it, so the check that ended the polling used
    // it up and this one asks the program.
    expect(await check()).toMatchObject({ state: 'loginRequired' })
  })

  test('can be cancelled, also before its program runs', async () => {
    await login()
    await agent.cancelRuntimeLogin({ driverId: 'codex' })
    expect(await check()).toMatchObject({ state: 'loginRequired' })
    // Not awaited, so that the cancel arrives while `login` is still probing. The changed count of
    // cancels then keeps the process from starting.
    const starting = login()
    await agent.cancelRuntimeLogin({ driverId: 'codex' })
    expect(await starting).toMatchObject({ state: 'loginRequired' })
    expect(await check()).toMatchObject({ state: 'loginRequired' })
  })
})

describe('the key for Claude', () => {
  const credentialFile = () => path.join(folder(), 'agent-credentials.json')
  const save = (credential: string) => agent.setDriverCredential({ driverId: 'claude-code', credential })
  const clear = () => agent.clearDriverCredential({ driverId: 'claude-code' })
  const claudeState = async () => (await agent.checkRuntime({ driverId: 'claude-code' })).state

  test('makes Claude ready without Claude Code, and is stored encrypted', async () => {
    expect(await statusOf('claude-code')).toMatchObject({ installed: false, isConfigured: false })
    expect(await claudeState()).toBe('notInstalled')
    expect(await save(' first-key ')).toMatchObject({
      installed: true,
      isConfigured: true,
      credentialSource: 'secure-storage',
      hasStoredCredential: true,
    })
    expect(await claudeState()).toBe('ready')
    expect(await readFile(credentialFile(), 'utf8')).not.toContain('first-key')
    expect(await clear()).toMatchObject({ installed: false, isConfigured: false })
    // The only entry is gone, and `deleteCredential` then removes the file instead of writing an
    // empty record.
    await expect(readFile(credentialFile())).rejects.toThrow('ENOENT')
  })

  test('is refused where nothing protects it, with what to do instead', async () => {
    // `storeCredential` looks for usable storage before it encrypts or writes, so a refusal leaves
    // the file as it was.
    setSecureStorage({ ...keyRing, isEncryptionAvailable: () => false })
    await expect(save('key')).rejects.toThrow('ANTHROPIC_API_KEY')
    setSecureStorage({ ...keyRing, getSelectedStorageBackend: () => 'basic_text' })
    await expect(save('key')).rejects.toThrow('ANTHROPIC_API_KEY')
    expect(await statusOf('claude-code')).toMatchObject({
      configurationError: expect.stringContaining('ANTHROPIC_API_KEY'),
    })
  })

  test('can be removed when it can no longer be read', async () => {
    await save('key')
    const lost = () => {
      throw new Error('The key ring is another one.')
    }
    setSecureStorage({ ...keyRing, decryptString: lost })
    expect(await statusOf('claude-code')).toMatchObject({
      isConfigured: false,
      hasStoredCredential: true,
      configurationError: expect.stringContaining('can no longer be read'),
    })
    // Removal never decrypts: it drops the entry from the parsed file, so a lost key ring can't
    // block it.
    expect((await clear()).configurationError).toBeUndefined()
    // Now the file itself can't be parsed. Reading reports a stored but unreadable key, while
    // deleting treats the content as empty and removes the file.
    await writeFile(credentialFile(), 'damaged')
    expect((await statusOf('claude-code'))?.configurationError).toBeDefined()
    await clear()
    await expect(readFile(credentialFile())).rejects.toThrow('ENOENT')
  })

  test('gives way to the one in the environment', async () => {
    await save('key')
    // Needs no new capture, because `claudeApiKey` reads `process.env` on each call, before the
    // shell's variables and the saved key.
    vi.stubEnv('ANTHROPIC_API_KEY', 'from-environment')
    expect(await statusOf('claude-code')).toMatchObject({ credentialSource: 'environment' })
  })
})
