/** A text, a tree or a table as an agent knows it: as it read it at that time, with what it has changed since. */
export interface AgentRead<Content = string> {
  content: Content | undefined
  /** By the page's clock. */
  time: number
}

const MAX_RUNS = 10

/** What agents know of one resource. Each run knows what it has read itself. */
export class AgentReads<Content = string> {
  readonly #reads = new Map<string, AgentRead<Content>>()

  /** A run that hasn't read it may know it from an earlier one of its chat. */
  of(runId = ''): AgentRead<Content> {
    const { content } = [...this.#reads.values()].at(-1) ?? {}
    const read = this.#reads.get(runId) ?? { content, time: 0 }
    this.#reads.delete(runId)
    this.#reads.set(runId, read)
    const [oldest] = this.#reads.keys()
    if (this.#reads.size > MAX_RUNS) this.#reads.delete(oldest!)
    return read
  }

  note(content: Content, runId: string | undefined): void {
    Object.assign(this.of(runId), { content, time: performance.now() })
  }
}
