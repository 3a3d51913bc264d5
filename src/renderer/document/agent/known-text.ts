import type { DocumentSession } from '../document-session.ts'
import { mergeTexts } from '../markdown/merge-texts.ts'
import type { TypedBlocks } from './typed-blocks.ts'

/** A document's text as an agent knows it: as it was read, with what the agent has changed since. */
export class KnownText {
  readonly #session: DocumentSession
  readonly #typed: TypedBlocks
  #read: { text: string; time: number } | undefined
  #changes: { after: string; before: string }[] = []

  constructor(session: DocumentSession, typed: TypedBlocks) {
    this.#session = session
    this.#typed = typed
  }

  /** Nothing before the agent has read it. */
  get text(): string | undefined {
    const { lastRead } = this.#session
    if (lastRead.time > (this.#read?.time ?? 0)) this.#take(lastRead)
    const text = this.#changes.reduce(
      (known, { after, before }) => mergeTexts(before, after, known),
      this.#read?.text ?? '',
    )
    this.#changes = []
    if (this.#read) this.#read = { ...this.#read, text }
    return this.#read && text
  }

  /** The agent has read this, or written it in place of everything. */
  readonly learn = (text: string): void => this.#take({ text, time: performance.now() })

  /** To be called before the agent changes something. The answered function notes what it has made of it. */
  readonly watch = (): (() => void) => {
    if (!this.#read && this.#session.lastRead.time === 0) return () => undefined
    const before = this.#session.toMarkdown()
    const started = performance.now()
    return () => {
      // What the user types meanwhile the agent doesn't know.
      if (this.#typed.since(started).length === 0)
        this.#changes.push({ after: this.#session.toMarkdown(), before })
    }
  }

  #take(read: { text: string; time: number }): void {
    this.#read = read
    this.#changes = []
  }
}
