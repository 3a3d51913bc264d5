/*
 * Checks the one-line message made of whatever was thrown, and which errors the reporter passes on
 * to its two sinks.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { createFatalErrorReporter, fatalErrorMessage } from './fatal-errors.ts'

/**
 * Reading this object's message throws, which must end in the fallback text and not in a second
 * error.
 */
const throwing = Object.defineProperty({}, 'message', {
  get: () => {
    throw new Error('no')
  },
})

test.each([
  ['disk full', new Error(' disk \n full ')],
  ['x'.repeat(300), 'x'.repeat(400)],
  ['Unknown error', '  '],
  ['Unknown error', throwing],
  ['Thrown object', { message: 5 }],
  ['Thrown object', null],
  ['Thrown number', 42],
])('is told as "%s"', (message, thrown) => {
  expect(fatalErrorMessage(thrown)).toBe(message)
})

test('every error is observed, and the first three different ones are shown', async () => {
  const observe = vi.fn(() => {
    throw new Error('the console is gone')
  })
  const present = vi.fn()
  const report = createFatalErrorReporter({ observe, present })
  for (const text of ['a', 'a', 'b', 'c', 'd']) report('uncaught_exception', new Error(text))
  expect(present).not.toHaveBeenCalled()
  // Presenting is put off with setImmediate, so nothing has been shown before this turn passes.
  // The repeated 'a' is skipped, and 'd' comes after the limit of three.
  await nextTurn()
  expect(observe).toHaveBeenCalledTimes(5)
  expect(present.mock.calls.map(([{ message }]) => message)).toEqual(['a', 'b', 'c'])
})
