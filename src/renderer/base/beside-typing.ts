/** Waits until what was typed or changed is seen, but no longer than so many milliseconds. */
export const settled = (timeout: number) =>
  new Promise<void>(resolve => {
    // Nobody types in a hidden window, and it would keep others waiting.
    if (document.hidden || !('requestIdleCallback' in globalThis)) resolve()
    else requestIdleCallback(() => resolve(), { timeout })
  })

/** So many milliseconds of work may stand between a letter that is typed and its showing. */
const LONGEST_WORK = 12

/** Carries out work that names its places to pause, and lets the letters through that are typed meanwhile. */
export async function besideTyping<Result>(
  work: Generator<void, Result>,
  signal: AbortSignal,
): Promise<Result> {
  for (;;) {
    await settled(50)
    signal.throwIfAborted()
    const end = performance.now() + LONGEST_WORK
    do {
      const step = work.next()
      if (step.done) return step.value
    } while (performance.now() < end)
  }
}
