import type { AgentConversation, SavedConversation } from '../../shared/conversation.ts'
import type { ChatClient } from './chat-client.ts'
import { uiMessagesToConversationMessages } from './conversation-record.ts'
import { ConversationSaver } from './conversation-saver.ts'
import { conversationTitleFromMessages, isDefaultTabTitle } from './conversation-title.ts'
import { QuietTimer } from './quiet-timer.ts'
import { mayBeSavedLater, reportConversationSaveError } from './save-error.ts'
import type { ChatMessage } from './types.ts'

const SAVE_TIMES = { quietMs: 250, longestMs: 5000 }
const RETRY_MS = 15_000
/**
 * Saving a conversation with megabytes of tool results takes the page and the disk a while, and the user is typing. So
 * what an agent writes is saved the less often, the longer that takes.
 */
const REST = { freeMs: 200, factor: 20, longestMs: 60_000 }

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
  /** Since the last save began. */
  #hasGrown = false
  /** How many saves are under way. */
  #saving = 0
  /** Waits until a large conversation may be saved again. */
  #rest: ReturnType<typeof setTimeout> | undefined
  #restsUntil = 0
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

  /** The agent has written more, and goes on: there is time, if it is needed. */
  grew(): void {
    this.#hasGrown = true
    if (this.#saving > 0) return
    const restMs = this.#restsUntil - Date.now()
    if (restMs <= 0) this.#timer.touch()
    else {
      this.#rest ??= setTimeout(() => {
        this.#rest = undefined
        this.#timer.touch()
      }, restMs)
    }
  }

  /** Saves now what waits to be saved. */
  finish(): void {
    if (this.#retry !== undefined || this.#hasGrown) this.#timer.touch()
    this.#timer.finish()
  }

  /** The same, for the last time. */
  end(): void {
    this.finish()
    this.#isPaused = true
    this.#stopWaiting()
  }

  /** Saves once more, and then nothing until `resume`: somebody else writes the conversation from here on. */
  async pause(): Promise<void> {
    this.#isPaused = true
    this.#timer.cancel()
    this.#stopWaiting()
    await this.#saver.settled()
    await this.#save()
  }

  /** `restored`: the conversation as it was written back meanwhile. */
  resume(restored?: SavedConversation): void {
    if (restored?.id === this.#conversation.id) this.#saver.rebase(restored)
    this.#isPaused = false
    this.#timer.touch()
  }

  #saveNow({ isRetry = false } = {}): void {
    if (this.#isPaused) return
    this.#stopWaiting()
    this.#save().catch(error => {
      if (!isRetry) reportConversationSaveError(error)
      if (this.#isPaused || !mayBeSavedLater(error)) return
      // Whoever has made room on the disk needn't come back here and write something.
      this.#retry ??= setTimeout(() => this.#saveNow({ isRetry: true }), RETRY_MS)
    })
  }

  #stopWaiting(): void {
    clearTimeout(this.#retry)
    clearTimeout(this.#rest)
    this.#retry = undefined
    this.#rest = undefined
  }

  async #save(): Promise<void> {
    const { id, read } = this.#conversation
    const { messages, title } = read()
    if (messages.length === 0) return
    const startedAt = Date.now()
    this.#hasGrown = false
    this.#saving += 1
    try {
      await this.#saver.save({
        id,
        createdAt: this.#createdAt,
        messages: uiMessagesToConversationMessages(messages),
        title: isDefaultTabTitle(title) ? conversationTitleFromMessages(messages) : title,
      })
    } finally {
      this.#saving -= 1
      const tookMs = Date.now() - startedAt
      const restMs = Math.min(REST.longestMs, Math.max(0, tookMs - REST.freeMs) * REST.factor)
      this.#restsUntil = Date.now() + restMs
      if (this.#hasGrown) this.grew()
    }
  }
}
