/*
 * Drives the scheduler on a fake clock, so its delays of 350 and 2000 ms pass only when a test
 * advances them. `setUp` ties a new scheduler to a mutable `state`: an edit sets the text and
 * schedules a save, which takes 10 ms and then records the text or fails, while `results` collects
 * what `onSettled` is told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSaveScheduler } from './save-scheduler.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

function setUp() {
  const state = { text: '', failing: false, saved: [] as string[], results: [] as unknown[] }
  const scheduler = createSaveScheduler({
    getContent: () => {
      if (state.text === 'unwritable') throw new Error('no text')
      return state.text
    },
    save: async text => {
      await new Promise(resolve => setTimeout(resolve, 10))
      if (state.failing) throw new Error('disk full')
      state.saved.push(text)
    },
    onSettled: result => state.results.push(result),
  })
  const edit = (text: string) => {
    state.text = text
    scheduler.schedule()
  }
  return { edit, scheduler, state }
}

test('ten edits 100 ms apart make one save with the last text', async () => {
  const { edit, scheduler, state } = setUp()
  for (let i = 1; i <= 10; i++) {
    edit(`${i}`)
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(state.saved).toEqual([])
  // The tenth edit came at 900 ms, so its timer fires at 1250 and the save ends at 1260.
  await vi.advanceTimersByTimeAsync(300)
  expect(state.saved).toEqual(['10'])
  expect(scheduler.hasPendingChanges()).toBe(false)
})

test('who writes without a pause is saved every two seconds, also when the clock is set back', async () => {
  const { edit, state } = setUp()
  for (let i = 1; i <= 45; i++) {
    if (i === 10) vi.setSystemTime(Date.now() - 3_600_000)
    edit(`${i}`)
    await vi.advanceTimersByTimeAsync(100)
  }
  // The first edit at 0 sets the limit to 2000 ms, when the text is "20"; the next edit opens a
  // new span up to 4000. Edits 41 to 45 are still waiting when the loop ends at 4500.
  expect(state.saved).toEqual(['20', '40'])
})

test('a failed save is reported, and the next edit saves everything', async () => {
  const { edit, scheduler, state } = setUp()
  state.failing = true
  edit('a')
  // The timer fires at 350 and the save fails at 360. Without `retries` nothing follows until the
  // next edit.
  await vi.advanceTimersByTimeAsync(400)
  expect(state.results).toEqual([{ error: new Error('disk full'), hasPendingChanges: true }])
  expect(scheduler.hasPendingChanges()).toBe(true)
  state.failing = false
  edit('ab')
  await vi.advanceTimersByTimeAsync(400)
  expect(state.saved).toEqual(['ab'])
  expect(state.results.at(-1)).toEqual({ hasPendingChanges: false })
})

test('content that can’t be had is a failed save, too', async () => {
  const { edit, scheduler, state } = setUp()
  edit('unwritable')
  await vi.advanceTimersByTimeAsync(400)
  expect(state.results).toEqual([{ error: new Error('no text'), hasPendingChanges: true }])
  // The failed text is still unsaved, so a flush asks for it again and hands the error to its
  // caller.
  await expect(scheduler.flush()).rejects.toThrow('no text')
  edit('a')
  await vi.advanceTimersByTimeAsync(400)
  expect(state.saved).toEqual(['a'])
})

test('a flush saves now, once, and waits for a save that is running', async () => {
  const { edit, scheduler, state } = setUp()
  edit('a')
  const first = scheduler.flush()
  // The flush has already taken "a", so this edit can't change what the first save writes.
  edit('b')
  const second = scheduler.flush()
  await vi.advanceTimersByTimeAsync(1000)
  // Both flushes have cleared their timers and nothing is unsaved any more, so the third adds no
  // save.
  await Promise.all([first, second, scheduler.flush()])
  expect(state.saved).toEqual(['a', 'b'])
})

test('a rename saves what there is, then holds later edits back until it is done', async () => {
  const { edit, scheduler, state } = setUp()
  edit('a')
  const started = scheduler.beginRename()
  await vi.advanceTimersByTimeAsync(20)
  await started
  edit('b')
  // During a rename an edit sets no timer, however long it waits. `resume` then saves without the
  // usual delay, so 20 ms are enough.
  await vi.advanceTimersByTimeAsync(1000)
  expect(state.saved).toEqual(['a'])
  const resumed = scheduler.resume()
  await vi.advanceTimersByTimeAsync(20)
  await resumed
  expect(state.saved).toEqual(['a', 'b'])
})

test('blocked, nothing is written; unblocked, the edits made meanwhile are', async () => {
  const { edit, scheduler, state } = setUp()
  scheduler.setBlocked(true)
  edit('a')
  await scheduler.flush()
  // The rename must be closed again before the block is lifted, or it would go on holding the save
  // back.
  await scheduler.beginRename()
  await scheduler.resume()
  expect(state.saved).toEqual([])
  // The edit is still marked as unsaved, so this alone starts the 350 ms wait.
  scheduler.setBlocked(false)
  await vi.advanceTimersByTimeAsync(400)
  expect(state.saved).toEqual(['a'])
})
