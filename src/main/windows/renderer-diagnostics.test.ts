/*
 * Exercises the diagnostics log and the console-error filter without disk or real time. Fake
 * timers drive the write delay, and an in-memory `write` parses and collects what would have gone
 * to the file, so the length of `written` is the number of writes.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { RendererDiagnostics } from './renderer-diagnostics.ts'
import { consoleErrorEvent } from './renderer-events.ts'

beforeEach(() => void vi.useFakeTimers())

function diagnostics() {
  const written: { events: { kind: string }[]; samples: unknown[] }[] = []
  const log = new RendererDiagnostics({
    version: '1.0.0',
    platform: 'linux',
    write: async content => void written.push(JSON.parse(content)),
  })
  return { log, written }
}

test('a page that only loads and answers leaves no file', async () => {
  const { log, written } = diagnostics()
  log.record({ kind: 'loaded' })
  log.record({ kind: 'responsive' })
  // No write is pending here, so flush merely returns the settled promise and `write` isn't
  // called.
  await log.flush()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(written).toEqual([])

  log.record({ kind: 'unresponsive' })
  log.record({ kind: 'responsive' })
  // The second event finds the timer already running and joins its write, along with the two
  // harmless events kept from before.
  await vi.advanceTimersByTimeAsync(500)
  expect(written).toHaveLength(1)
  expect(written[0]?.events.map(event => event.kind)).toEqual([
    'loaded',
    'responsive',
    'unresponsive',
    'responsive',
  ])
})

test('only the latest events and samples are kept, and a closing window writes at once', async () => {
  const { log, written } = diagnostics()
  // Records 51 events, 0 to 50, so the limit of 50 drops `event-0`; the 11 samples lose their
  // first likewise.
  for (let index = 0; index <= 50; index++) log.record({ kind: `event-${index}` })
  for (let pid = 0; pid <= 10; pid++) log.sample([{ pid, type: 'Tab', memory: {} }])
  await log.flush()
  expect(written).toHaveLength(1)
  expect(written[0]?.events).toHaveLength(50)
  expect(written[0]?.events[0]?.kind).toBe('event-1')
  expect(written[0]?.samples).toHaveLength(10)
})

test('a console error is kept without its text', () => {
  expect(
    consoleErrorEvent({
      message: '[renderer-error] TypeError: cannot read the diary',
      sourceId: 'file:///C:\\app/chunk.js?v=1#x',
      lineNumber: 12,
    }),
  ).toEqual({ kind: 'renderer-error', errorType: 'TypeError', source: 'chunk.js', line: 12 })
  // The word boundaries in the pattern keep `TypeError` from matching inside a longer word.
  expect(consoleErrorEvent({ message: 'MyTypeErrors', sourceId: '', lineNumber: 0 })).toMatchObject({
    kind: 'console-error',
    errorType: undefined,
  })
})
