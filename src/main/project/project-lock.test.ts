/*
 * Runs two jobs under one project's key, the first of them failing, and checks that a lock ends
 * with its own job.
 */
import { expect, test } from 'vitest'
import { type ProjectLock, ProjectLocks } from './project-lock.ts'

test('a lock is good for as long as its work runs, also when that fails', async () => {
  const locks = new ProjectLocks()
  const kept: ProjectLock[] = []
  const keep = async (lock: ProjectLock) => {
    for (const earlier of kept) expect(() => earlier.assertHeld()).toThrow('no longer held')
    kept.push(lock)
    await new Promise(setImmediate)
    lock.assertHeld()
  }
  const failed = locks.run('a', async lock => {
    await keep(lock)
    throw new Error('The disk is full.')
  })
  // Queued while the first still runs: its failure must not hold up the next.
  const next = locks.run('a', keep)
  await expect(failed).rejects.toThrow('The disk is full.')
  await next
  expect(kept).toHaveLength(2)
})
