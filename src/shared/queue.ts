/** What a queue needs of an `AbortSignal`, which this folder's types don't know. */
interface Cancellation {
  throwIfAborted(): void
}

/** Runs one task at a time, in the order in which they came. */
export class SerialQueue {
  #last: Promise<unknown> = Promise.resolve()
  #length = 0

  get isEmpty(): boolean {
    return this.#length === 0
  }

  /** A task that is cancelled while it waits never starts. */
  run<T>(task: () => Promise<T>, signal?: Cancellation): Promise<T> {
    this.#length += 1
    const result = this.#last.then(async () => {
      try {
        signal?.throwIfAborted()
        return await task()
      } finally {
        this.#length -= 1
      }
    })
    // One task's failure belongs to its caller; the next task runs all the same.
    this.#last = result.catch(() => {})
    return result
  }
}

/** A queue for each key: tasks of other keys run beside it. */
export class KeyedQueue {
  readonly #queues = new Map<string, SerialQueue>()

  async run<T>(key: string, task: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(key) ?? new SerialQueue()
    this.#queues.set(key, queue)
    try {
      return await queue.run(task)
    } finally {
      if (queue.isEmpty) this.#queues.delete(key)
    }
  }
}
