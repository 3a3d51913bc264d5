import type { QueuedChatMessage } from './types.ts'

/** What waits for the end of a run, by conversation. Every change makes new lists; unchanged ones stay the same. */
export class QueuedMessages {
  #byConversation: ReadonlyMap<string, readonly QueuedChatMessage[]> = new Map()

  /** Called after every change. */
  constructor(private readonly changed: () => void) {}

  getMessages(conversationId: string): readonly QueuedChatMessage[] {
    return this.#byConversation.get(conversationId) ?? NONE
  }

  enqueueMessage(conversationId: string, message: Omit<QueuedChatMessage, 'id'>): QueuedChatMessage {
    const queued = { ...message, id: crypto.randomUUID() }
    this.#update(conversationId, messages => [...messages, queued])
    return queued
  }

  /** What was queued before the conversation was closed. */
  restoreMessages(conversationId: string, messages: readonly QueuedChatMessage[]): void {
    this.#update(conversationId, queued => (queued.length > 0 ? queued : messages))
  }

  removeMessage(conversationId: string, id: string): void {
    this.#update(conversationId, messages => messages.filter(message => message.id !== id))
  }

  /** Back to the front, for a message that could not be sent. */
  prependMessage(conversationId: string, message: QueuedChatMessage): void {
    this.#update(conversationId, messages =>
      messages.some(({ id }) => id === message.id) ? messages : [message, ...messages],
    )
  }

  /** Moves a message to the place that another one has. */
  reorderMessage(conversationId: string, fromId: string, toId: string): void {
    this.#update(conversationId, messages => {
      const from = messages.findIndex(({ id }) => id === fromId)
      const to = messages.findIndex(({ id }) => id === toId)
      return from === -1 || to === -1 || from === to
        ? messages
        : messages.toSpliced(from, 1).toSpliced(to, 0, messages[from]!)
    })
  }

  /** The message leaves the queue only if `restore` took it. */
  recallMessage(conversationId: string, id: string, restore: (message: QueuedChatMessage) => boolean): void {
    const message = this.getMessages(conversationId).find(message => message.id === id)
    if (message && restore(message)) this.removeMessage(conversationId, id)
  }

  clear(conversationId: string): void {
    this.#update(conversationId, () => NONE)
  }

  #update(
    conversationId: string,
    change: (messages: readonly QueuedChatMessage[]) => readonly QueuedChatMessage[],
  ): void {
    const before = this.getMessages(conversationId)
    const after = change(before)
    if (after === before) return
    const next = new Map(this.#byConversation)
    if (after.length > 0) next.set(conversationId, after)
    else next.delete(conversationId)
    this.#byConversation = next
    this.changed()
  }
}

const NONE: readonly QueuedChatMessage[] = []
