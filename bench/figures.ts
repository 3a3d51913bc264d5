import { expect } from 'vitest'

/** The middle of several runs, in milliseconds: one slow turn of the machine must not decide. */
export async function medianTime(runs: number, work: () => unknown): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  times.sort((a, b) => a - b)
  return times[Math.floor(runs / 2)]!
}

/** Prints a time beside the bare baseline of the same run, and fails when it takes more than `limit` times as long. */
export function compare(name: string, figures: { ours: number; baseline: number; limit: number }): void {
  const { ours, baseline, limit } = figures
  const ratio = ours / baseline
  console.log(
    `${name}: ${ours.toFixed(1)} ms, baseline ${baseline.toFixed(1)} ms, ${ratio.toFixed(2)} times (limit ${limit})`,
  )
  expect.soft(ratio, name).toBeLessThanOrEqual(limit)
}

/** Prints a time that has a limit of its own. */
export function within(name: string, ms: number, limitMs: number): void {
  console.log(`${name}: ${ms.toFixed(1)} ms (limit ${limitMs} ms)`)
  expect.soft(ms, name).toBeLessThanOrEqual(limitMs)
}

/** The total times of both, run in turns: a busy spell of the machine then falls on both. */
export async function timeInTurns(
  rounds: number,
  work: { ours: () => Promise<unknown>; baseline: () => Promise<unknown> },
): Promise<{ ours: number; baseline: number }> {
  const times = { ours: 0, baseline: 0 }
  for (let round = 0; round < rounds; round++) {
    for (const name of ['baseline', 'ours'] as const) {
      const start = performance.now()
      await work[name]()
      times[name] += performance.now() - start
    }
  }
  return times
}
