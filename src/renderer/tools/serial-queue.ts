export type SerialQueue = <Result>(signal: AbortSignal, job: () => Promise<Result>) => Promise<Result>

/** Runs jobs one after another, also after one that failed. What was cancelled while it waited never starts. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve()
  return (signal, job) => {
    const result = last.then(() => {
      signal.throwIfAborted()
      return job()
    })
    last = result.catch(() => undefined)
    return result
  }
}
