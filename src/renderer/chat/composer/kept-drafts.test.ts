/*
 * Checks on fake timers that text taken from a draft for sending stays in localStorage until letGo
 * is called, and is gone from there right after.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftOf } from './kept-drafts.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('what was sent is kept until its chat has it, and not a moment longer', () => {
  const isKept = () => JSON.stringify({ ...localStorage }).includes('Zebra')
  const draft = draftOf('chat')
  draft.setText('Zebra')
  vi.advanceTimersByTime(1000)
  const { letGo } = draft.take()
  vi.advanceTimersByTime(1000)
  expect(isKept()).toBe(true)
  letGo()
  expect(isKept()).toBe(false)
})
