import type { ComposedMessage } from './types.ts'
import { readUnsent, writeUnsent } from './unsent.ts'

interface UnstoredMessage extends ComposedMessage {
  /** How many stand before it in the conversation. */
  index: number
}

/**
 * The message that was sent last, until it is in the conversation's file. That takes a moment, which nobody waits for, and
 * a crash before it must not cost the message.
 */
export class SentMessage {
  readonly #key: string
  #message: UnstoredMessage | undefined

  constructor(conversationId: string) {
    this.#key = `sent:${conversationId}`
  }

  keep({ files, text }: ComposedMessage, index: number): void {
    this.#message = { files, index, text }
    writeUnsent(this.#key, this.#message)
  }

  /** The file has it, or whoever sent it. */
  letGo(): void {
    this.#message = undefined
    writeUnsent(this.#key, undefined)
  }

  /** So many messages are in the file. */
  stored(messageCount: number): void {
    if (this.#message && messageCount > this.#message.index) this.letGo()
  }

  /** What the last run of the application has left here, unless the file has it. */
  takeLeft(storedCount: number): ComposedMessage | undefined {
    const left = readUnsent<UnstoredMessage>(this.#key)
    if (left) this.letGo()
    return left && left.index >= storedCount ? left : undefined
  }
}
