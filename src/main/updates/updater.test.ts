/*
 * Checks the order of versions, the choice of a feed and the updater's way from check to restart.
 * Before each test a local HTTP server starts that gives the current `answer`, and a fake
 * mechanism collects the listeners that the updater registers. `follow` joins both in a new
 * updater, and the test then plays the platform by sending events through `tell`. Tests about
 * repeated attempts replace `fetch` and the timers, so they wait for nothing.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { redactUpdateErrorPaths } from './update-errors.ts'
import { feedOfBuild } from './update-feed.ts'
import { type UpdateMechanism, Updater } from './updater.ts'
import { compareUpdateVersions } from './versions.ts'

// Only the sign is compared, because the size of the result means nothing. Missing parts count as
// zero, and 10 is more than 9 although it sorts before it as text.
test.each([
  ['1.2', '1.2.0', 0],
  ['1.2.0', '1.2.0-beta.1', 1],
  ['1.10.0', '1.9.9', 1],
  ['1.0-alpha', '1.0-beta', -1],
])('%s and %s', (first, second, order) => {
  expect(Math.sign(compareUpdateVersions(first, second))).toBe(order)
})

test('only a clean release has a feed, by its channel', () => {
  const cloudEnvironment = { name: 'prod', updateFeedUrl: ' https://updates.example/ ' }
  const metadata = { branch: 'main', cloudEnvironment, dirty: false }
  const release = { isPackaged: true, metadata, platform: 'darwin', productName: 'Corvana' }
  expect(feedOfBuild(release)).toEqual({ baseUrl: 'https://updates.example', channel: 'prod' })
  const insecure = { ...cloudEnvironment, updateFeedUrl: 'http://updates.example' }
  // Each entry spoils one thing in a release that otherwise has a feed, so each condition has to
  // refuse by itself.
  for (const other of [
    { isPackaged: false },
    { platform: 'linux' },
    { metadata: { ...metadata, dirty: true } },
    { metadata: { ...metadata, branch: 'next' } },
    { metadata: { ...metadata, cloudEnvironment: insecure } },
  ])
    expect(feedOfBuild({ ...release, ...other })).toBeUndefined()
})

let server: Server
let answer: { body: string; status: number }
/** The platform's mechanism as far as it can be had here: the test says what it reports. */
let mechanism: UpdateMechanism & { tell(event: string, ...args: unknown[]): void; quits: boolean }

beforeEach(async () => {
  answer = { body: JSON.stringify({ notes: 'Faster', pubDate: '2026-12-01', version: '1.3.0' }), status: 200 }
  // `answer` is read at each request, so a test may still change it after the server has started.
  server = createServer((_request, response) => response.writeHead(answer.status).end(answer.body))
  // Port 0 lets the system pick a free one, which `follow` reads back from the server.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const listeners = new Map<string, (...args: unknown[]) => void>()
  mechanism = {
    checkForUpdates: vi.fn(),
    // Holds one listener per event, which is enough because an updater registers once for each.
    on: (event, listener) => listeners.set(event, listener),
    quitAndInstall: () => {
      mechanism.quits = true
    },
    quits: false,
    setFeedURL: vi.fn(),
    tell: (event, ...args) => listeners.get(event)?.(...args),
  }
  // The updater logs each failure, and here failures are expected.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  // `close` waits for open connections, and `fetch` may keep some alive, so they are ended first.
  server.closeAllConnections()
  await new Promise(resolve => server.close(resolve))
})

/**
 * To be called within a test, because server and mechanism are made anew before each one.
 */
const follow = (options: { baseUrl?: string; currentVersion?: string } = {}) => {
  const { port } = server.address() as AddressInfo
  const track = vi.fn()
  const updater = new Updater({
    arch: 'arm64',
    autoUpdater: mechanism,
    channel: 'prod',
    currentVersion: options.currentVersion ?? '1.2.0',
    feedBaseUrl: options.baseUrl ?? `http://127.0.0.1:${port}`,
    platform: 'darwin',
    telemetry: { track },
  })
  return { track, updater }
}

test('what is found by hand waits; what a scheduled check finds is loaded, and restarts when asked', async () => {
  const { updater } = follow()
  expect(await updater.checkForUpdate()).toMatchObject({
    state: 'available',
    update: { notes: 'Faster', releaseDate: '2026-12-01', version: '1.3.0' },
  })
  expect(mechanism.checkForUpdates).not.toHaveBeenCalled()
  // 'available' doesn't count as busy, so this second check asks the feed again and then goes on
  // to the download.
  expect(await updater.checkForUpdate('scheduled')).toMatchObject({ state: 'downloading' })
  expect(mechanism.checkForUpdates).toHaveBeenCalledOnce()
  mechanism.tell('update-downloaded', {}, '', '1.3.0')
  expect(updater.installUpdate().state).toBe('installing')
  expect(mechanism.quits).toBe(true)
  // The user keeps a document open, and the update goes on waiting.
  updater.installationRefused()
  // Back in 'downloaded', the same update can be installed again. The error that follows arrives
  // while 'installing', so it belongs to the stage 'install'.
  expect(updater.getStatus().state).toBe('downloaded')
  updater.installUpdate()
  mechanism.tell('error', new Error('The signature is not valid'))
  expect(updater.getStatus()).toMatchObject({ error: { stage: 'install' }, state: 'error' })
})

// None of these errors is tried again, so the cases need no fake timers. "1.2" equals the current
// 1.2.0 and is therefore no update.
test.each([
  ['the same version', { body: '{"version":"1.2"}' }, 'up-to-date', undefined],
  ['an older version', { body: '{"version":"1.1.9"}' }, 'up-to-date', undefined],
  ['no such feed', { status: 404 }, 'error', 'server'],
  ['no JSON', { body: '<html>' }, 'error', undefined],
  ['an unknown form of version', { body: '{"version":"v1.2"}' }, 'error', undefined],
])('a feed with %s', async (_case, given, state, reason) => {
  // Each case replaces only the body or only the status; the other keeps its value from the setup.
  answer = { ...answer, ...given }
  const status = await follow().updater.checkForUpdate()
  expect(status.state).toBe(state)
  expect(status.error?.reason).toBe(reason)
})

test('a dead network is tried three times', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { updater } = follow({ baseUrl: 'http://127.0.0.1:1' })
  // Has the shape of a real failure of Node's `fetch`: the code that tells the reason sits in the
  // cause.
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(
    Object.assign(new TypeError('fetch failed'), {
      cause: Object.assign(new Error('x'), { code: 'ECONNREFUSED' }),
    }),
  )
  // Not awaited yet: the check hangs on faked waits that pass only when the timers are run below.
  const checked = updater.checkForUpdate()
  await vi.runAllTimersAsync()
  expect(await checked).toMatchObject({ error: { reason: 'network', stage: 'check' }, state: 'error' })
  expect(fetch).toHaveBeenCalledTimes(3)
})

test('a download that breaks off is begun again twice, and no path is counted', async () => {
  // `clearTimeout` is faked as well, because the updater clears its retry timer and the handle
  // comes from the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { track, updater } = follow()
  // Makes a new response for each call, since a body can be read only once.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ version: '1.3.0' }))
  await updater.checkForUpdate('scheduled')
  // The check has begun the first download. The first two errors each plan another one, after 1 s
  // and 3 s, which the timers then run; the third finds no delay left and ends in 'error'. That
  // makes three calls of the mechanism.
  for (let tries = 0; tries < 3; tries += 1) {
    mechanism.tell('error', new Error('The network connection was lost.'))
    await vi.runAllTimersAsync()
  }
  expect(mechanism.checkForUpdates).toHaveBeenCalledTimes(3)
  expect(updater.getStatus()).toMatchObject({
    error: { reason: 'network', stage: 'download' },
    state: 'error',
  })
  expect(track).toHaveBeenLastCalledWith('Update Failed', expect.anything())
  expect(redactUpdateErrorPaths('Cannot write /Users/ada/Apps/x: denied')).toBe('Cannot write <path> denied')
})
