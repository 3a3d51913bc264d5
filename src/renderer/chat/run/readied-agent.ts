import type { RunTarget } from '../messages/new-messages.ts'

/** An agent that is ready doesn't wait for ever. */
const READY_MS = 60_000

/** The agent that gets ready while its next message is being written. It needn't hear of that with each letter. */
export class ReadiedAgent {
  #told: { at: number; target: string } | undefined

  isToBeTold(target: RunTarget): boolean {
    const next = { at: performance.now(), target: JSON.stringify(target) }
    if (this.#told?.target === next.target && next.at - this.#told.at < READY_MS) return false
    this.#told = next
    return true
  }

  /** It has got the message. */
  forget(): void {
    this.#told = undefined
  }
}
