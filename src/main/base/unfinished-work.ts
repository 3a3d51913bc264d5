import { settlesWithin } from '../../shared/settles-within.ts'

/**
 * Work that must not be cut off half-way when the application ends, such as the saves that a closing page has just
 * asked for.
 */
const unfinished = new Set<Promise<unknown>>()

/** Answers the same promise. */
export function finishBeforeExit<Work extends Promise<unknown>>(work: Work): Work {
  unfinished.add(work)
  const done = () => unfinished.delete(work)
  work.then(done, done)
  return work
}

export const hasUnfinishedWork = (): boolean => unfinished.size > 0

/** Resolves when nothing is left, also of work that began meanwhile, or when the time is up. */
export async function settleUnfinishedWork(limitMs: number): Promise<void> {
  await settlesWithin(nothingUnfinished(), limitMs)
}

async function nothingUnfinished(): Promise<void> {
  while (unfinished.size > 0) await Promise.allSettled(unfinished)
}
