import type { AgentConversation } from '../../shared/conversation.ts'
import type { ChatClient } from './chat-client.ts'
import { uiMessagesToConversationMessages } from './conversation-record.ts'
import { ConversationSaver } from './conversation-saver.ts'
import { conversationTitleFromMessages, isDefaultTabTitle } from './conversation-title.ts'
import { QuietTimer } from './quiet-timer.ts'
import { reportConversationSaveError } from './save-error.ts'
import type { ChatMessage } from './types.ts'

const SAVE_TIMES = { quietMs: 250, longestMs: 5000 }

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
    this.#timer.finish()
  }

  /** Saves once more, and then nothing until `resume`: somebody else writes the conversation from here on. */
  async pause(): Promise<void> {
    this.#isPaused = true
    this.#timer.cancel()
    await this.#saver.settled()
    await this.#save()
  }

  /** `restored`: the conversation as it was written back meanwhile. */
  resume(restored?: AgentConversation): void {
    if (restored?.id === this.#conversation.id) this.#saver.rebase(restored)
    this.#isPaused = false
    this.#timer.touch()
  }

  #saveNow(): void {
    if (!this.#isPaused) this.#save().catch(error => reportConversationSaveError(error))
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
