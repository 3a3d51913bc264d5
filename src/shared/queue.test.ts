/*
 * Checks the order in which queued tasks run, by letting each task log its steps around a short
 * timer.
 */
import { expect, test } from 'vitest'
import { KeyedQueue, SerialQueue } from './queue.ts'

/**
 * A timer fires only after waiting promise callbacks have run, so a task that may overlap has
 * begun by then.
 */
const moment = () => new Promise(resolve => setTimeout(resolve))

test('one task at a time, also after one that failed or was cancelled', async () => {
  const queue = new SerialQueue()
  const steps: string[] = []
  const task = (name: string) => async () => {
    steps.push(`${name} begins`)
    await moment()
    steps.push(`${name} ends`)
    if (name === 'a') throw new Error('The disk is full.')
    return name
  }
  const cancelled = new AbortController()
  const results = [
    queue.run(task('a')),
    queue.run(task('b'), cancelled.signal),
    queue.run(task('c'), new AbortController().signal),
  ]
  // No task has begun yet, as each starts from a promise callback. The signal of b is read when
  // its turn comes, so b leaves no steps.
  cancelled.abort(new Error('Not wanted any more.'))
  expect(queue.isEmpty).toBe(false)
  expect(await Promise.allSettled(results)).toMatchObject([
    { reason: { message: 'The disk is full.' } },
    { reason: { message: 'Not wanted any more.' } },
    { value: 'c' },
  ])
  expect(steps).toEqual(['a begins', 'a ends', 'c begins', 'c ends'])
  expect(queue.isEmpty).toBe(true)
})

test('tasks of different keys run side by side', async () => {
  const queue = new KeyedQueue()
  const running = new Set<string>()
  const seen: string[][] = []
  const task = (name: string) => async () => {
    running.add(name)
    await moment()
    seen.push([...running])
    running.delete(name)
  }
  await Promise.all([queue.run('x', task('x1')), queue.run('y', task('y1')), queue.run('x', task('x2'))])
  // x2 has to wait for x1 but not for y1: when x1 leaves the set, x2 joins it while y1 is still
  // there.
  expect(seen).toEqual([['x1', 'y1'], ['y1', 'x2'], ['x2']])
})
