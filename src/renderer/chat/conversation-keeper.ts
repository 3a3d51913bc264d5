import type { AgentConversation } from '../../shared/conversation.ts'
import type { ChatClient } from './chat-client.ts'
import { uiMessagesToConversationMessages } from './conversation-record.ts'
import { ConversationSaver } from './conversation-saver.ts'
import { conversationTitleFromMessages, isDefaultTabTitle } from './conversation-title.ts'
import { QuietTimer } from './quiet-timer.ts'
import { mayBeSavedLater, reportConversationSaveError } from './save-error.ts'
import type { ChatMessage } from './types.ts'

const SAVE_TIMES = { quietMs: 250, longestMs: 5000 }
const RETRY_MS = 15_000

export interface KeptConversation {
  client: ChatClient['conversations']
  id: string
  workspacePath: string
  /** As it was read; null for a new one. */
  record: AgentConversation | null
  /** What there is to keep at the moment. */
  read: () => { messages: readonly ChatMessage[]; title: string }
}

/** Keeps the file of one conversation in step with its transcript. */
export class ConversationKeeper {
  readonly #conversation: KeptConversation
  readonly #saver: ConversationSaver
  readonly #timer = new QuietTimer(() => this.#saveNow(), SAVE_TIMES)
  readonly #createdAt: string
  /** Runs after a save that failed for a reason which may pass, such as a full disk. */
  #retry: ReturnType<typeof setTimeout> | undefined
  #isPaused = false

  constructor(conversation: KeptConversation) {
    const { client, record, workspacePath } = conversation
    this.#conversation = conversation
    this.#saver = new ConversationSaver(client, workspacePath, record)
    this.#createdAt = record?.createdAt ?? new Date().toISOString()
  }

  /** Saves soon. */
  changed(): void {
    this.#timer.touch()
  }

  /** Saves now what waits to be saved. */
  finish(): void {
    if (this.#retry !== undefined) this.#timer.touch()
    this.#timer.finish()
  }

  /** The same, for the last time. */
  end(): void {
    this.finish()
    this.#isPaused = true
    this.#stopRetry()
  }

  /** Saves once more, and then nothing until `resume`: somebody else writes the conversation from here on. */
  async pause(): Promise<void> {
    this.#isPaused = true
    this.#timer.cancel()
    this.#stopRetry()
    await this.#saver.settled()
    await this.#save()
  }

  /** `restored`: the conversation as it was written back meanwhile. */
  resume(restored?: AgentConversation): void {
    if (restored?.id === this.#conversation.id) this.#saver.rebase(restored)
    this.#isPaused = false
    this.#timer.touch()
  }

  #saveNow({ isRetry = false } = {}): void {
    if (this.#isPaused) return
    this.#stopRetry()
    this.#save().catch(error => {
      if (!isRetry) reportConversationSaveError(error)
      if (this.#isPaused || !mayBeSavedLater(error)) return
      // Whoever has made room on the disk needn't come back here and write something.
      this.#retry ??= setTimeout(() => this.#saveNow({ isRetry: true }), RETRY_MS)
    })
  }

  #stopRetry(): void {
    clearTimeout(this.#retry)
    this.#retry = undefined
  }

  async #save(): Promise<void> {
    const { id, read } = this.#conversation
    const { messages, title } = read()
    if (messages.length === 0) return
    await this.#saver.save({
      id,
      createdAt: this.#createdAt,
      messages: uiMessagesToConversationMessages(messages),
      title: isDefaultTabTitle(title) ? conversationTitleFromMessages(messages) : title,
    })
  }
}
