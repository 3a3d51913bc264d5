import type { AgentRunEvent } from '../../shared/agent-tools/agent-run.ts'
import { settlesWithin } from '../../shared/settles-within.ts'

/** After working this long without a pause, the reader lets the process do something else. */
const SLICE_MS = 10

/**
 * Reads a driver's events. Reading ends at once when the run is stopped, also while the driver is silent, and a
 * driver that always has the next event ready can't keep the process from its other work, the Stop among it.
 */
export class RunReader {
  readonly #events: AsyncIterator<AgentRunEvent>
  readonly #signal: AbortSignal
  #release: (() => void) | undefined
  /** A read outlives the `next` that a stop released; whoever reads then takes it over. */
  #pending: Promise<IteratorResult<AgentRunEvent>> | undefined
  #sliceStart = performance.now()

  constructor(events: AsyncIterable<AgentRunEvent>, signal: AbortSignal) {
    this.#events = events[Symbol.asyncIterator]()
    this.#signal = signal
    signal.addEventListener('abort', () => this.#release?.(), { once: true })
  }

  /** The next event, or undefined when the driver has ended or the run was stopped. */
  async next(): Promise<AgentRunEvent | undefined> {
    await this.#pause()
    if (this.#signal.aborted) return undefined
    // A race against one long-lived promise would keep every event in memory until the run ends.
    return new Promise((resolve, reject) => {
      this.#release = () => resolve(undefined)
      this.#read().then(result => resolve(result.done ? undefined : result.value), reject)
    })
  }

  /** Lets the driver tidy up after the run's end and answers whether it ended by itself within the limit. */
  async drain(observe: (event: AgentRunEvent) => void, limitMs: number): Promise<boolean> {
    let givenUp = false
    const readToEnd = async () => {
      for (let result = await this.#read(); !result.done && !givenUp; result = await this.#read()) {
        observe(result.value)
        await this.#pause()
      }
    }
    const ended = await settlesWithin(readToEnd(), limitMs)
    givenUp = true
    if (!ended) {
      this.#events.return?.()?.catch(() => {
        // Nobody waits for this driver any more.
      })
    }
    return ended
  }

  #read(): Promise<IteratorResult<AgentRunEvent>> {
    this.#pending ??= this.#events.next().finally(() => {
      this.#pending = undefined
    })
    return this.#pending
  }

  async #pause(): Promise<void> {
    if (performance.now() - this.#sliceStart < SLICE_MS) return
    await new Promise(resolve => setImmediate(resolve))
    this.#sliceStart = performance.now()
  }
}
