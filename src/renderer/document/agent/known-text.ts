import type { AgentRead } from '../../surface/agent-reads.ts'
import type { DocumentSession } from '../document-session.ts'
import { mergeTexts } from '../markdown/merge-texts.ts'
import type { TypedBlocks } from './typed-blocks.ts'

/** A document's text as a run of an agent knows it: as it was read, with what the run has changed since. */
export class KnownText {
  readonly #session: DocumentSession
  readonly #typed: TypedBlocks
  readonly #runId: string | undefined
  #readAt = 0
  #changes: { after: string; before: string }[] = []

  constructor(session: DocumentSession, typed: TypedBlocks, runId: string | undefined) {
    this.#session = session
    this.#typed = typed
    this.#runId = runId
  }

  #takeRead(): AgentRead {
    const read = this.#session.resource.agentReads.of(this.#runId)
    // Whoever reads it again knows all changes.
    if (read.time !== this.#readAt) this.#changes = []
    this.#readAt = read.time
    return read
  }

  /** Takes in what the run has changed, which takes long in a long text. Nothing before an agent has read it. */
  takeText(): string | undefined {
    const read = this.#takeRead()
    for (const { after, before } of this.#changes) read.content = mergeTexts(before, after, read.content!)
    this.#changes = []
    return read.content
  }

  /** The run has written this in place of everything. */
  learn(text: string): void {
    this.#takeRead().content = text
    this.#changes = []
  }

  /** To be called before the run changes something. The answered function notes what it has made of it. */
  watch(): () => void {
    if (this.#takeRead().content === undefined) return () => undefined
    const before = this.#session.toMarkdown()
    const started = performance.now()
    return () => {
      // What the user types meanwhile the agent doesn't know.
      if (this.#typed.since(started).length > 0) return
      const after = this.#session.toMarkdown()
      const last = this.#changes.at(-1)
      if (last?.after === before) last.after = after
      else this.#changes.push({ after, before })
    }
  }
}
