/*
 * Checks which answers `acceptTitle` keeps as titles, and how a generator limits, queues and gives
 * up its requests. The drivers are fakes whose `generateTitle` waits to be resolved by hand,
 * throws, or is left as the unavailable driver has it.
 */
import { expect, test } from 'vitest'
import { unavailableDriver } from '../testing/unavailable-driver.ts'
import { acceptTitle, createTitleGenerator } from './title-generator.ts'

test.each([
  ['"Launch plan"', 'Launch plan'],
  ['## **Launch** [plan](https://a.b)', 'Launch plan'],
  ['Launch plan https://a.b/c', 'Launch plan'],
  ['Here is a title:\nLaunch plan', null],
  ['A title that is much longer than a tab', null],
  ['', null],
])('the answer %j gives the title %j', (answer, title) => {
  expect(acceptTitle(answer)).toBe(title)
})

test('two titles are made at a time, sixteen may wait, and an abort frees its place', async () => {
  const running: ((title: string) => void)[] = []
  const generate = createTitleGenerator(id => ({
    ...unavailableDriver(id, ''),
    generateTitle: () => new Promise(resolve => running.push(resolve)),
  }))
  const stop = new AbortController()
  const first = generate({ driverId: 'codex', prompt: 'a', signal: stop.signal })
  // With `first` these make sixteen open requests, so the next one gets null at once instead of
  // waiting.
  const others = Array.from({ length: 15 }, () => generate({ driverId: 'codex', prompt: 'a' }))
  expect(await generate({ driverId: 'codex', prompt: 'a' })).toBeNull()
  expect(running).toHaveLength(2)
  stop.abort()
  expect(await first).toBeNull()
  // Starts at 1 because `running[0]` belongs to the aborted request and is never resolved. Each
  // answer frees a place for the next driver call, hence the poll; call 15 is the last of the
  // others, `others[14]`.
  for (let index = 1; index < 16; index += 1) {
    await expect.poll(() => running.length).toBeGreaterThan(index)
    running[index]?.(`Title ${index}`)
  }
  expect(await others[14]).toBe('Title 15')
})

test('an agent that fails or makes no titles gives none', async () => {
  const failing = createTitleGenerator(id => ({
    ...unavailableDriver(id, ''),
    generateTitle: async () => {
      throw new Error('offline')
    },
  }))
  expect(await failing({ driverId: 'codex', prompt: 'a' })).toBeNull()
  expect(
    await createTitleGenerator(id => unavailableDriver(id, ''))({ driverId: 'pi', prompt: 'a' }),
  ).toBeNull()
})
