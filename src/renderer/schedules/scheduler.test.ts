/*
 * Runs the scheduler against the real task store in local storage, with a mocked start and a clock
 * that stands at 10:00 UTC on 3 March 2025 until a test moves it. Each test stores one task,
 * ticks, and reads the record back. Together they check when a task is due again after success,
 * deferral, failure or an edit made during the start.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import {
  onScheduledTasksChange,
  readScheduledTasks,
  saveScheduledTasks,
} from '../tools/schedules/schedule-store.ts'
import { newScheduleDraft, recordOfDraft } from './schedule-draft.ts'
import { noteTimingReview, runScheduledTasksDue, START_FAILED, type StartedTask } from './scheduler.ts'

const start = vi.fn<(task: ScheduledTaskRecord) => Promise<StartedTask>>()
const tick = async () => {
  await runScheduledTasksDue('atlas', start)
  // What the runs come to is noted behind them.
  await new Promise(resolve => setTimeout(resolve))
}
const only = () => readScheduledTasks('atlas')[0]!
const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000)

/**
 * Without a pending timing review the task acts like one already confirmed. Its next run is the
 * moment of creation, so it is due at once unless the fields say otherwise.
 */
function schedule(fields: Partial<ScheduledTaskRecord> = {}): void {
  const draft = { ...newScheduleDraft(), instructions: 'Summarise', time: '08:00', timezone: 'UTC' }
  const { timingReviewPending: _, ...task } = recordOfDraft(draft, { id: crypto.randomUUID() })
  saveScheduledTasks('atlas', [{ ...task, ...fields }])
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2025-03-03T10:00:00Z'), toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockReturnValue()
  localStorage.clear()
  start.mockReset().mockResolvedValue({ hasBegun: Promise.resolve(true), tabId: 'chat' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('what was missed is done once, and then at its own times again', async () => {
  schedule({ nextRunAt: '2025-02-28T08:00:00.000Z' })
  await tick()
  await tick()
  expect(start).toHaveBeenCalledOnce()
  // Several daily runs were missed since 28 February, yet one start makes up for them. At 10:00
  // today's 08:00 is past, so the next is tomorrow's.
  expect(only()).toMatchObject({ lastTabId: 'chat', nextRunAt: '2025-03-04T08:00:00.000Z' })
})

test('a busy chat keeps it due, a failed start for five minutes', async () => {
  schedule()
  const { nextRunAt } = only()
  start.mockResolvedValueOnce({ isDeferred: true })
  await tick()
  expect(only().nextRunAt).toBe(nextRunAt)
  start.mockRejectedValueOnce(new Error('Signed out.'))
  await tick()
  await tick()
  // The two calls are the deferred one and the failed one. The third tick finds the task due at
  // 10:05 and leaves it alone.
  expect(start).toHaveBeenCalledTimes(2)
  expect(only()).toMatchObject({ lastError: START_FAILED, nextRunAt: '2025-03-03T10:05:00.000Z' })
  pass(5)
  await tick()
  expect(only().lastError).toBeUndefined()
})

test('while its chat is busy nothing is written, or each change would have it tried again', async () => {
  schedule()
  const changed = vi.fn()
  const stop = onScheduledTasksChange(changed)
  // The scheduler is called directly with a check that reports every chat as busy.
  await runScheduledTasksDue('atlas', start, () => true)
  stop()
  expect([start.mock.calls, changed.mock.calls]).toEqual([[], []])
})

test('what can’t be written down doesn’t start', async () => {
  schedule()
  const getItem = localStorage.getItem.bind(localStorage)
  const setItem = () => {
    throw new Error('Full.')
  }
  // Reading still works, so the task is found to be due, and only writing fails. The start must
  // therefore come after a successful write.
  vi.stubGlobal('localStorage', { getItem, setItem })
  await expect(tick()).rejects.toThrow('The scheduled tasks could not be stored.')
  expect(start).not.toHaveBeenCalled()
})

test('one that was paused while it started stays paused', async () => {
  schedule()
  start.mockImplementation(async () => {
    // The pause is stored while the start is under way, so writing back the copy from before it
    // would switch the task on again.
    saveScheduledTasks('atlas', [{ ...only(), enabled: false }])
    return { hasBegun: Promise.resolve(true), tabId: 'chat' }
  })
  await tick()
  expect(only().enabled).toBe(false)
})

test.each(['daily', 'once'] as const)(
  'work that failed before its first word is due again in five minutes: %s',
  async repeat => {
    schedule({ date: '2025-03-03', repeat })
    let fail = (_hasBegun: boolean) => {}
    const hasBegun = new Promise<boolean>(resolve => {
      // The promise runs this function at once, so fail is the real resolver before the start is
      // mocked.
      fail = resolve
    })
    start.mockResolvedValueOnce({ hasBegun, tabId: 'chat' })
    await tick()
    // The agent tries for longer than that, and nobody else begins it meanwhile.
    pass(6)
    await tick()
    expect(start).toHaveBeenCalledOnce()
    expect(only()).toMatchObject({ enabled: true })
    fail(false)
    await tick()
    // The failure is reported at 10:06, and the five minutes count from then, not from the start
    // at 10:00.
    expect(only()).toMatchObject({ lastError: START_FAILED, nextRunAt: '2025-03-03T10:11:00.000Z' })
    expect([only().completedAt, only().lastRunAt]).toEqual([undefined, undefined])
    pass(5)
    await tick()
    // Another tick at the same moment shows that the successful retry isn't followed by a third
    // start.
    await tick()
    expect(start).toHaveBeenCalledTimes(2)
    expect(only().lastRunAt).toBe('2025-03-03T10:11:00.000Z')
  },
)

test('a one-time task is over once it has run', async () => {
  schedule({ date: '2025-03-03', repeat: 'once' })
  await tick()
  // Completion carries the time of the run, 10:00, and not the 08:00 that was planned.
  expect(only()).toMatchObject({ completedAt: '2025-03-03T10:00:00.000Z', enabled: false })
})

test('a new task is talked about until its agent has answered, and is then the user’s', async () => {
  schedule({ timingReviewPending: true })
  await tick()
  // The turn was cut off.
  pass(5)
  await tick()
  // The start reported success both times, but that alone doesn't settle the timing, so the task
  // came due again.
  expect(start).toHaveBeenCalledTimes(2)
  await noteTimingReview('atlas', only().id)
  pass(60)
  await tick()
  // Once the review is noted, the daily time applies. At 11:05 the next 08:00 is tomorrow, so
  // nothing starts.
  expect(start).toHaveBeenCalledTimes(2)
})
