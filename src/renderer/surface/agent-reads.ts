/** A text as an agent knows it: as it read it at that time, with what it has changed since. */
export interface AgentRead {
  text: string | undefined
  /** By the page's clock. */
  time: number
}

const MAX_RUNS = 10

/** What agents know of one resource. Each run knows what it has read itself. */
export class AgentReads {
  readonly #reads = new Map<string, AgentRead>()

  /** A run that hasn't read it may know it from an earlier one of its chat. */
  of(runId = ''): AgentRead {
    const { text } = [...this.#reads.values()].at(-1) ?? {}
    const read = this.#reads.get(runId) ?? { text, time: 0 }
    this.#reads.delete(runId)
    this.#reads.set(runId, read)
    const [oldest] = this.#reads.keys()
    if (this.#reads.size > MAX_RUNS) this.#reads.delete(oldest!)
    return read
  }

  note(text: string, runId: string | undefined): void {
    Object.assign(this.of(runId), { text, time: performance.now() })
  }
}
