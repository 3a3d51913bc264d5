/*
 * Runs the Codex client against a small Node script, started as a real process, so that split
 * output, timeouts, exits and restarts happen as they would in use. The script answers only a few
 * methods, and whatever else it is asked stays without an answer. Each process has a generation
 * number, which the tests compare to see whether the client kept its process or started another. A
 * run is held from `acquireRun` until the function that it returns is called, and most changes
 * wait for that moment.
 */
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { PassThrough } from 'node:stream'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setAppPaths } from '../../../base/app-paths.ts'
import { captureLoginShellEnvironment } from '../../../base/login-shell.ts'
import { settleUnfinishedWork } from '../../../base/unfinished-work.ts'
import { testFolder } from '../../../testing/test-folder.ts'
import { stopAgentProcesses } from '../../programs/agent-process.ts'
import { CodexAppServerClient, type CodexClientEvent } from './app-server-client.ts'
import { readJsonLines } from './json-lines.ts'

const folder = testFolder()
const authFile = () => path.join(folder(), 'auth.json')
const program = () => path.join(folder(), 'codex.cjs')

/** Answers `initialize`, `echo` with its parameters, `args` with its arguments, and `write` by writing their text. */
const PROGRAM = `#!/usr/bin/env node
const send = message => process.stdout.write(JSON.stringify(message) + '\\n')
require('node:readline').createInterface({ input: process.stdin }).on('line', line => {
  const { id, method, params } = JSON.parse(line)
  if (method === 'initialize' || method === 'echo') send({ id, result: params })
  if (method === 'args') send({ id, result: process.argv.slice(2) })
  if (method === 'write') for (const text of params) process.stdout.write(text.replaceAll('$id', id))
  if (method === 'exit') process.exit(7)
})`

// The stubs come before the capture, so that it sees this folder and this program. The script is
// started by its first line, hence the executable mode. The sign-in file gets a known content that
// a test can change later.
beforeEach(async () => {
  const data = folder()
  setAppPaths({ userData: data, home: data, documents: data, temp: data })
  await writeFile(program(), PROGRAM, { mode: 0o755 })
  await writeFile(authFile(), 'one')
  vi.stubEnv('HOME', data)
  vi.stubEnv('SHELL', '/bin/sh')
  vi.stubEnv('CODEX_HOME', data)
  vi.stubEnv('CODEX_BIN', program())
  await captureLoginShellEnvironment({ force: true })
})
// Processes are stopped first, as unfinished work may be waiting for them to end.
afterEach(async () => {
  stopAgentProcesses()
  await settleUnfinishedWork(5000)
})

const catalog = ['-c', 'model_catalog_json="/catalog"']

test('reads messages in whatever pieces they arrive', async () => {
  const client = new CodexAppServerClient([])
  const heard: unknown[] = []
  client.subscribe(event => {
    heard.push(event)
    return false
  })
  const notification = (text: string) => `{"method":"note","params":"${text}"}`
  // Two notifications with blank lines between them, then an answer that breaks off inside the key
  // "result". The second piece completes it. The script puts the request's own id in place of
  // `$id`.
  const whole = `${notification('one')}\n\n  \n${notification('two')}\n{"id":$id,"res`
  expect(await client.request('write', [whole, 'ult":"é"}\n'])).toBe('é')
  expect(heard).toEqual(
    ['one', 'two'].map(params => ({ type: 'message', message: { method: 'note', params } })),
  )
})

test('a request that may be missed times out alone; any other takes the process with it', async () => {
  const client = new CodexAppServerClient([])
  // The script does not know this method, so the request can only time out.
  const silent = (options = {}) => client.request('silence', {}, { timeoutMs: 300, ...options })
  await expect(silent({ fatalOnTimeout: false })).rejects.toThrow(
    'Codex app-server request timed out after 300ms: silence',
  )
  const { generation } = client
  // The process survived the missed request and still answers.
  expect(await client.request('echo', 'still here')).toBe('still here')
  // Its own limit is 5000 ms, yet it fails with the 300 ms message: the shorter request ends the
  // process, and its reason reaches everything that was still open.
  const other = silent({ timeoutMs: 5000 })
  await Promise.all([
    expect(silent()).rejects.toThrow('timed out'),
    expect(other).rejects.toThrow('timed out after 300ms'),
  ])
  expect(client.isGenerationActive(generation)).toBe(false)
  // The next request starts a new process by itself, while an answer meant for the old generation
  // is refused.
  expect(await client.request('echo', 'again')).toBe('again')
  expect(() => client.respond(1, {}, generation)).toThrow('Codex app-server generation is no longer active.')
  expect(() => new CodexAppServerClient([], 0)).toThrow('Codex app-server request timeout must be positive.')
})

test('an exit tells its code and where to look', async () => {
  const client = new CodexAppServerClient([])
  // Subscribed before the request, so that the event of the exit cannot be missed. The failure
  // must reach both the caller and the subscribers.
  const failure = new Promise<CodexClientEvent>(resolve => client.subscribe(event => void resolve(event)))
  await expect(client.request('exit', {})).rejects.toThrow(
    /^Codex app-server exited with code 7\. Diagnostic ID: [\w-]{36}\.$/,
  )
  expect(await failure).toMatchObject({ type: 'error' })
})

test('what a run asks reaches the process that it began with, or none', async () => {
  const client = new CodexAppServerClient([])
  await client.acquireRun()
  const { generation } = client
  expect(await client.request('echo', 'one', { generation })).toBe('one')
  await expect(client.request('exit', {}, { generation })).rejects.toThrow('exited with code 7')
  // A request tied to a generation is not passed on to a fresh process, which would know nothing
  // of the run. The unchanged number shows that none was started.
  await expect(client.request('echo', 'two', { generation })).rejects.toThrow('no longer active')
  expect(client.generation).toBe(generation)
})

test('a line without an end is no message', async () => {
  const stream = new PassThrough()
  const refused = new Promise(resolve => readJsonLines(stream, () => {}, resolve, 100))
  // The limit is 100. The pieces add up to 9, 69 and then 129 characters without a line break, so
  // the third one goes over it.
  for (const piece of ['{"text":"', 'x'.repeat(60), 'x'.repeat(60)]) stream.write(piece)
  expect(await refused).toMatchObject({ message: 'The agent wrote a line without an end.' })
})

test('a new sign-in waits for other runs, then restarts without the old catalogue', async () => {
  const client = new CodexAppServerClient(catalog)
  const release = await client.acquireRun()
  expect(await client.request('args', {})).toEqual(catalog)
  await writeFile(authFile(), 'another')
  // The first run still holds the process, so it can't be restarted for the new sign-in.
  await expect(client.acquireRun()).rejects.toThrow('Codex sign-in changed.')
  release()
  // Giving a run back twice must do no harm.
  release()
  const next = await client.acquireRun()
  // The restarted process has lost the catalogue arguments, which went with the old sign-in.
  expect(await client.request('args', {})).toEqual([])

  // Set while a run is still held, the arguments show up only in the process that serves the
  // following run.
  client.applyCatalogOverrideArgs(catalog)
  next()
  await client.acquireRun()
  expect(await client.request('args', {})).toEqual(catalog)
})

test('a new catalogue ends nothing that an answer has left running', async () => {
  const client = new CodexAppServerClient([])
  const release = await client.acquireRun()
  const { generation } = client
  // Commands left running tie the client to this process even after the release. Without this
  // call, new catalogue arguments would bring a restart, as in the test above.
  client.keepCommands(generation)
  release()
  client.applyCatalogOverrideArgs(catalog)
  await client.acquireRun()
  expect(client.generation).toBe(generation)
})

test('an updated Codex takes over once no run needs the old one', async () => {
  const client = new CodexAppServerClient([])
  const release = await client.acquireRun()
  const { generation } = client
  // One more line break changes the file but not what the program does.
  await writeFile(program(), `${PROGRAM}\n`)
  const other = await client.acquireRun()
  // A second run joins the old process while the first still uses it. Only after both have ended
  // does the next one get the new program.
  expect(client.generation).toBe(generation)
  for (const end of [release, other]) end()
  await client.acquireRun()
  expect(client.generation).toBe(generation + 1)
})

test('after a routing failure it serves its runs, and takes no new ones', async () => {
  const client = new CodexAppServerClient([])
  const release = await client.acquireRun()
  // The client rewords this message for the user but keeps the code.
  const failed = { message: 'workspace routing discovery timed out', code: 5 }
  const answer = `{"id":$id,"error":${JSON.stringify(failed)}}\n`
  await expect(client.request('write', [answer])).rejects.toMatchObject({
    code: 5,
    message: expect.stringMatching(/^Codex workspace routing discovery timed out\. Please retry this task/),
  })
  expect(client.routingRetired).toBe(true)
  await expect(client.acquireRun()).rejects.toThrow('Codex runtime is draining')
  // This run was acquired before the failure, so its requests still pass. Its release ends that,
  // and later requests are refused like new runs.
  expect(await client.request('echo', 'for the run')).toBe('for the run')
  release()
  await expect(client.request('echo', 'too late')).rejects.toThrow('Codex runtime is draining')
})
