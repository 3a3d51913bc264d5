/*
 * Drives a `ProductAnalytics` with a fake `fetch` that notes each batch and then lets `takeBatch`
 * decide how the service answers. Every test gets its own folder as user data, so the identity,
 * exit marker and settings files start out missing. Time is faked for the delays and intervals;
 * the tests that work with those files switch back to real timers first.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setAppPaths } from '../base/app-paths.ts'
import { globalRoot } from '../project/global-root.ts'
import { ProductAnalytics } from './product-analytics.ts'
import {
  createUserFollower,
  markCleanExit,
  previousExitState,
  readTelemetryIdentity,
} from './telemetry-identity.ts'
import { isCollectionWanted } from './usage-data.ts'

type Sent = { event: string; properties: Record<string, unknown> }[]

let folder: string
let batches: Sent[]
/**
 * Replaced by tests that need a service which fails or hangs; the signal is the one the client
 * gave to `fetch`.
 */
let takeBatch: (signal: AbortSignal) => Promise<Response>
let analytics: ProductAnalytics

beforeEach(() => {
  vi.useFakeTimers()
  folder = mkdtempSync(path.join(tmpdir(), 'usage-data-'))
  setAppPaths({ documents: folder, home: folder, temp: folder, userData: folder })
  batches = []
  // A status of 1 in the body is what the client takes as an acknowledgement; an OK response alone
  // would be tried again.
  takeBatch = async () => Response.json({ status: 1 })
  analytics = new ProductAnalytics({
    endpoint: 'https://count.example/track',
    fetch: async (_address, init) => {
      // Noted before the answer is known, so a failed try counts as a batch too.
      batches.push(JSON.parse(String(init!.body)))
      return takeBatch(init!.signal!)
    },
    isAllowed: () => true,
    token: '0'.repeat(32),
  })
  // Until this names a device, `track` drops every event.
  analytics.configure({ appVersion: '1.0.0', installId: 'install', platform: 'linux' })
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { force: true, recursive: true })
})

const eventsOf = (sent: Sent[]) => sent.flat().map(({ event }) => event)

test('events go out together, after ten seconds or once there are forty', async () => {
  analytics.track('Project Renamed', { kept: 'x'.repeat(300), left: undefined })
  await vi.advanceTimersByTimeAsync(9_999)
  expect(batches).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(batches).toHaveLength(1)
  const { properties } = batches[0]![0]!
  // The text of 300 characters is cut to 200, and without a device id of its own the device goes
  // by the install id.
  expect(properties).toMatchObject({ $device_id: 'install', is_signed_in: false, kept: 'x'.repeat(200) })
  expect(properties).not.toHaveProperty('left')
  // The fortieth event starts the sending itself, so the clock needn't move on.
  for (let count = 0; count < 40; count += 1) analytics.track('Project Renamed')
  await vi.advanceTimersByTimeAsync(0)
  expect(batches[1]).toHaveLength(40)
})

test('a service that is away costs two tries a batch, and only the newest events wait', async () => {
  takeBatch = () => new Promise((_resolve, reject) => setTimeout(() => reject(new Error('away')), 1000))
  for (let count = 0; count < 600; count += 1) analytics.track(`${count}`)
  // The fortieth event has already sent the first batch, so this is 40. Of the 560 events after it
  // the queue keeps the newest 500, and 60 are lost.
  const first = batches[0]!.length
  const flushed = analytics.flush()
  await vi.advanceTimersByTimeAsync(60_000)
  await flushed
  const tried = eventsOf(batches)
  expect(tried.at(-1)).toBe('599')
  // 40 + 500 = 540 different events, each sent twice, make 1,080. They go out as eleven batches of
  // two tries of one second each, about 22 seconds of the minute allowed above.
  expect(new Set(tried).size).toBe(first + 500)
  expect(tried).toHaveLength(2 * (first + 500))
})

test('switching off cuts off what is on its way and forgets the rest', async () => {
  let wasCutOff = false
  takeBatch = signal =>
    new Promise((_resolve, reject) => {
      signal.addEventListener('abort', () => {
        wasCutOff = true
        reject(signal.reason)
      })
    })
  analytics.track('Project Renamed')
  const flushed = analytics.flush()
  // Waits in the queue while the first batch is on its way, so switching off must forget it.
  analytics.track('Project Deleted')
  analytics.setCollectionEnabled(false)
  await flushed
  // Tracked while off, this must not use up the key, or the same call after switching on again
  // would count nothing.
  analytics.trackOncePerSession('key', 'Once')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(wasCutOff).toBe(true)
  // One entry only: a batch that was cut off gets no second try.
  expect(eventsOf(batches)).toEqual(['Project Renamed'])
  takeBatch = async () => Response.json({ status: 1 })
  analytics.setCollectionEnabled(true)
  analytics.trackOncePerSession('key', 'Once')
  await analytics.flush()
  expect(eventsOf(batches)).toEqual(['Project Renamed', 'Once'])
})

test('what repeats is counted once an interval, and a session lasts until half an hour without any', async () => {
  const use = () => analytics.trackThrottled('tab_canvas', 'Surface Used', { surface: 'tab_canvas' })
  use()
  await vi.advanceTimersByTimeAsync(59_000)
  // 59 seconds after the first use this is swallowed. The next one comes 61 seconds after the
  // first, past the interval of 60, and counts.
  use()
  await vi.advanceTimersByTimeAsync(2_000)
  use()
  analytics.noteActivity('launch')
  await vi.advanceTimersByTimeAsync(29 * 60_000)
  // 29 minutes after the launch the session goes on, and its half hour starts again from here. The
  // next activity comes 31 minutes later and so begins the second session.
  analytics.noteActivity()
  await vi.advanceTimersByTimeAsync(31 * 60_000)
  analytics.noteActivity()
  await analytics.flush()
  expect(eventsOf(batches)).toEqual([
    'Surface Used',
    'Surface Used',
    'App Session Started',
    'App Session Started',
  ])
})

test('a run tells how the one before it ended', async () => {
  vi.useRealTimers()
  const first = await readTelemetryIdentity()
  // On a first launch there was no run before, so the missing marker says nothing about a crash.
  expect(previousExitState(first.isFirstLaunch)).toBe('unknown')
  expect(await readTelemetryIdentity()).toEqual({ ...first, isFirstLaunch: false })
  // Nobody has marked a clean exit yet, so the missing marker now means that the run before broke
  // off.
  expect(previousExitState(false)).toBe('abnormal')
  markCleanExit()
  expect(previousExitState(false)).toBe('clean')
})

test("signing in keeps the device's name, signing out begins a new one, also for the next run", async () => {
  vi.useRealTimers()
  const { installId } = await readTelemetryIdentity()
  analytics.configure({ appVersion: '1.0.0', installId, platform: 'linux' })
  const follow = createUserFollower(analytics)
  await follow('ada')
  // The first sign-in stores no new device id, and without a stored one the install id is used.
  expect((await readTelemetryIdentity()).deviceId).toBe(installId)
  await follow(undefined)
  const { deviceId } = await readTelemetryIdentity()
  expect(deviceId).not.toBe(installId)
  analytics.track('Project Renamed')
  await analytics.flush()
  expect(batches[0]![0]!.properties).toMatchObject({ $device_id: deviceId, is_signed_in: false })
})

test('settings that can not be read mean off, and it stays off', async () => {
  vi.useRealTimers()
  // With no settings file yet, collection is on.
  expect(await isCollectionWanted()).toBe(true)
  const file = globalRoot().settingsFile
  mkdirSync(path.dirname(file), { recursive: true })
  // JSON that breaks off in the middle of the value, as after an unfinished write.
  writeFileSync(file, '{"schemaVersion":1,"settings":{"telemetryEnabled":fal')
  expect(await isCollectionWanted()).toBe(false)
  expect(existsSync(`${file}.damaged`)).toBe(true)
  // The refusal is stored in a new file, so the second question below finds readable settings that
  // say off.
  expect(JSON.parse(readFileSync(file, 'utf8')).settings).toEqual({ telemetryEnabled: false })
  expect(await isCollectionWanted()).toBe(false)
})
