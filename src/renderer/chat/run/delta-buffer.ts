import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'

type Delta = Extract<AgentRunEvent, { type: 'text-delta' | 'reasoning-delta' }>

/** A window that isn't shown draws no frames, and what the agent writes must not wait for it to come back. */
const LONGEST_WAIT_MS = 250
/** Whoever has waited so long for a word gets it at once. */
const SILENCE_MS = 100

/**
 * Collects the text of a run and hands it on once a frame: an agent sends hundreds of pieces a second, and drawing
 * each of them would leave no time for typing.
 */
export class DeltaBuffer {
  #pending: Delta[] = []
  #frame = 0
  #timer: ReturnType<typeof setTimeout> | undefined
  #flushedAt = Number.NEGATIVE_INFINITY

  constructor(private readonly apply: (deltas: readonly Delta[]) => void) {}

  add({ text, type }: Delta): void {
    const last = this.#pending.at(-1)
    if (last?.type === type) last.text += text
    else this.#pending.push({ text, type })
    if (this.#timer !== undefined) return
    this.#timer = setTimeout(this.flush, LONGEST_WAIT_MS)
    if (performance.now() - this.#flushedAt > SILENCE_MS) this.flush()
    else this.#frame = requestAnimationFrame(this.flush)
  }

  readonly flush = (): void => {
    if (this.#timer === undefined) return
    cancelAnimationFrame(this.#frame)
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#flushedAt = performance.now()
    const deltas = this.#pending
    this.#pending = []
    this.apply(deltas)
  }
}
