import type { AgentConversation, SavedConversation } from '../../shared/conversation.ts'
import { storedLength, uiMessagesToConversationMessages } from './conversation-record.ts'
import { ConversationSaver } from './conversation-saver.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { conversationTitleFromMessages, isDefaultTabTitle } from './messages/conversation-title.ts'
import { QuietTimer } from './messages/quiet-timer.ts'
import type { ChatMessage } from './messages/types.ts'
import { isKeptAsCopy, mayBeSavedLater, reportConversationSaveError } from './save-error.ts'

/** What an agent writes may wait for a pause in it. */
const GROWTH_TIMES = { quietMs: 250, longestMs: 5000 }
/** Everything else doesn't, because the agent may write without a pause for minutes. */
const CHANGE_MS = 250
const RETRY_MS = 15_000
/**
 * Saving megabytes of tool results keeps the page and the disk busy, and the user is typing. So what an agent writes is
 * saved the less often, the more there is: every 5 s for each megabyte, and once a minute at the least.
 */
const REST = { msPerCharacter: 0.005, longestMs: 60_000 }

export interface KeptConversation {
  client: ChatClient['conversations']
  id: string
  workspacePath: string
  /** As it was read; null for a new one. */
  record: AgentConversation | null
  /** What there is to keep at the moment. */
  read: () => { messages: readonly ChatMessage[]; title: string }
  /** What is stored along with it. */
  readMarks?: () => Pick<AgentConversation, 'hasFailed' | 'scopeId' | 'unread'>
  /** Told after every save that worked, with the number of its messages, and with nothing after one that was refused. */
  saved?: (saved?: SavedConversation, messageCount?: number) => void
}

/** Keeps the file of one conversation in step with its transcript. */
export class ConversationKeeper {
  readonly #conversation: KeptConversation
  readonly #saver: ConversationSaver
  readonly #timer = new QuietTimer(() => this.#saveNow(), GROWTH_TIMES)
  readonly #createdAt: string
  #change: ReturnType<typeof setTimeout> | undefined
  /** Something is in the file, so that an empty conversation has to be written, too. */
  #isStored: boolean
  /** Runs after a save that failed for a reason which may pass, such as a full disk. */
  #retry: ReturnType<typeof setTimeout> | undefined
  /** Waits until a large conversation may be saved again. */
  #rest: ReturnType<typeof setTimeout> | undefined
  #restsUntil = 0
  #isPaused = false
  /** The user knows that it can't be saved at the moment. */
  #isFailureTold = false
  #changeCount = 0
  /** How many of the changes are stored. */
  #savedCount = 0
  /** The last save was refused, and nothing else holds what it was to store. */
  #hasFailed = false
  #lastSave: Promise<unknown> = Promise.resolve()

  constructor(conversation: KeptConversation) {
    const { client, record, workspacePath } = conversation
    this.#conversation = conversation
    this.#saver = new ConversationSaver(client, workspacePath, record)
    this.#createdAt = record?.createdAt ?? new Date().toISOString()
    this.#isStored = record !== null
  }

  /** Something stands only here, also while it is being saved. */
  get isUnsaved(): boolean {
    return !this.#isPaused && this.#savedCount < this.#changeCount
  }

  /** And the disk has refused it. */
  get hasFailed(): boolean {
    return this.isUnsaved && this.#hasFailed
  }

  /** Saves soon, whatever the agent writes meanwhile. */
  changed(): void {
    this.#changeCount++
    this.#timer.touch()
    this.#change ??= setTimeout(() => {
      this.#change = undefined
      this.#timer.finish()
    }, CHANGE_MS)
  }

  /** The user has sent something, which is nowhere else from now on. Nobody waits for the disk. */
  sent(): void {
    this.#isFailureTold = false
    this.#timer.touch()
    this.#timer.finish()
  }

  /** The agent has written more, and goes on: there is time, if it is needed. */
  grew(): void {
    this.#changeCount++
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
    if (this.#retry !== undefined || this.#rest !== undefined) this.#timer.touch()
    this.#timer.finish()
  }

  /** The same, and waits for it. Whether it worked is told by `hasFailed`. */
  async saved(): Promise<void> {
    this.finish()
    await this.#lastSave
  }

  /** The same, for the last time. */
  end(): void {
    this.finish()
    this.#isPaused = true
    this.#stopWaiting()
  }

  /** Saves once more, if asked to, and then nothing until `resume`: from here on somebody else has the file. */
  async pause({ save }: { save: boolean }): Promise<void> {
    this.#isPaused = true
    this.#timer.cancel()
    this.#stopWaiting()
    await this.#saver.settled()
    if (save) await this.#save()
  }

  /** `restored`: the conversation as it was written back meanwhile. */
  resume(restored?: SavedConversation): void {
    if (restored?.id === this.#conversation.id) this.#saver.rebase(restored)
    this.#isPaused = false
    this.#timer.touch()
  }

  #saveNow(): void {
    if (this.#isPaused) return
    this.#stopWaiting()
    this.#lastSave = this.#save().catch(error => {
      this.#hasFailed = !isKeptAsCopy(error)
      this.#conversation.saved?.()
      if (!this.#isFailureTold) reportConversationSaveError(error)
      this.#isFailureTold = true
      if (this.#isPaused || !mayBeSavedLater(error)) return
      // Whoever has made room on the disk needn't come back here and write something.
      this.#retry ??= setTimeout(() => this.#saveNow(), RETRY_MS)
    })
  }

  #stopWaiting(): void {
    clearTimeout(this.#change)
    clearTimeout(this.#retry)
    clearTimeout(this.#rest)
    this.#change = undefined
    this.#retry = undefined
    this.#rest = undefined
  }

  async #save(): Promise<void> {
    const { id, read, readMarks, saved } = this.#conversation
    const changeCount = this.#changeCount
    const { messages, title } = read()
    if (messages.length === 0 && !this.#isStored) {
      this.#savedCount = changeCount
      return
    }
    this.#isStored = true
    const stored = uiMessagesToConversationMessages(messages)
    const length = stored.reduce((sum, message) => sum + storedLength(message), 0)
    this.#restsUntil = Date.now() + Math.min(REST.longestMs, length * REST.msPerCharacter)
    const written = await this.#saver.save({
      ...readMarks?.(),
      id,
      createdAt: this.#createdAt,
      messages: stored,
      title: isDefaultTabTitle(title) ? conversationTitleFromMessages(messages) : title,
    })
    this.#isFailureTold = false
    this.#hasFailed = false
    this.#savedCount = Math.max(this.#savedCount, changeCount)
    saved?.(written, messages.length)
  }
}
