/**
 * Events that one side pushes as they come and another reads one by one. Drivers return it from `stream` when
 * their agent calls back instead of yielding.
 */
export class EventQueue<T> implements AsyncIterable<T> {
  #items: T[] = []
  /** Where the next item stands in `#items`: shifting a long list for each item would cost its whole length. */
  #next = 0
  #waiting: ((result: IteratorResult<T, undefined> | Promise<IteratorResult<T, undefined>>) => void)[] = []
  #ended = false
  #failure: { error: unknown } | undefined

  get ended(): boolean {
    return this.#ended
  }

  /** False once the queue has ended; the item is dropped then. */
  push(item: T): boolean {
    if (this.#ended) return false
    const reader = this.#waiting.shift()
    if (reader) reader({ done: false, value: item })
    else this.#items.push(item)
    return true
  }

  /** Readers still get what was pushed before. */
  end(): void {
    this.#ended = true
    for (const reader of this.#waiting.splice(0)) reader({ done: true, value: undefined })
  }

  /** Ends the queue with a failure, which the reader meets after the items before it. */
  fail(error: unknown): void {
    if (this.#ended) return
    this.#failure = { error }
    const reader = this.#waiting.shift()
    if (reader) reader(this.#finish())
    this.end()
  }

  /** Drops the items that nobody has read yet, or of them those that `keep` refuses. */
  discard(keep: (item: T) => boolean = () => false): void {
    this.#items = this.#items.slice(this.#next).filter(keep)
    this.#next = 0
  }

  cancel(): void {
    this.discard()
    this.end()
  }

  #read(): Promise<IteratorResult<T, undefined>> {
    if (this.#next < this.#items.length) {
      const value = this.#items[this.#next] as T
      this.#next += 1
      if (this.#next === this.#items.length) {
        this.#items = []
        this.#next = 0
      }
      return Promise.resolve({ done: false, value })
    }
    if (this.#ended) return this.#finish()
    return new Promise(resolve => this.#waiting.push(resolve))
  }

  /** Only the first reader to arrive gets the failure; after it the queue is over. */
  #finish(): Promise<IteratorResult<T, undefined>> {
    const failure = this.#failure
    this.#failure = undefined
    return failure ? Promise.reject(failure.error) : Promise.resolve({ done: true, value: undefined })
  }

  [Symbol.asyncIterator](): AsyncIterator<T, undefined> {
    return {
      next: () => this.#read(),
      return: () => {
        this.cancel()
        return Promise.resolve({ done: true, value: undefined })
      },
    }
  }
}
