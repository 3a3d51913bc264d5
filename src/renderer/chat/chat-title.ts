import { disposeAll } from '../../shared/disposers.ts'
import { onWindowEvent, sendWindowEvent, type TitleTarget } from '../base/window-events.ts'
import type { ChatClient } from './messages/chat-client.ts'
import {
  conversationTitleFromMessages,
  isDefaultTabTitle,
  NEW_CHAT_TITLE,
  retryOnce,
} from './messages/conversation-title.ts'
import type { ChatMessage } from './messages/types.ts'

const MAX_PROMPT_LENGTH = 16_384
/** An agent that is asked for a title at the same time begins its answer later. */
const DELAY_MS = 500

export async function askForTitle(
  { agent }: ChatClient,
  { prompt, ...request }: Parameters<ChatClient['agent']['generateConversationTitle']>[0],
): Promise<string | null> {
  await new Promise(resolve => setTimeout(resolve, DELAY_MS))
  return agent.generateConversationTitle({ ...request, prompt: prompt.slice(0, MAX_PROMPT_LENGTH) })
}

export interface FoundTitle {
  /** Asks the agent for a title. */
  generate: () => Promise<string | null>
  isWanted: () => boolean
}

export interface ConversationTitle {
  readonly current: string
  /** Takes a title from the first request, and a better one as soon as the agent has made it. */
  find(messages: readonly ChatMessage[], found: FoundTitle): Promise<void>
}

/** The title of a conversation that has it for itself. */
export class OwnTitle implements ConversationTitle {
  constructor(
    public current: string,
    private readonly changed: () => void,
  ) {}

  async find(messages: readonly ChatMessage[], { generate, isWanted }: FoundTitle): Promise<void> {
    this.#set(conversationTitleFromMessages(messages))
    this.#set((await retryOnce(generate, isWanted)) ?? this.current)
  }

  #set(title: string): void {
    if (!title.trim() || title === this.current) return
    this.current = title.trim()
    this.changed()
  }
}

/**
 * The title that a chat shares with its Task. Whatever the user calls it stays; until then the chat finds one itself.
 */
export class TaskChatTitle implements ConversationTitle {
  readonly #tabId: string
  readonly #changed: () => void
  #current: string
  #tabTitle: string
  #isChosen: boolean
  #isBeingTyped = false

  /** `provisional`: the title was made from the text that the chat is about to send. */
  constructor(tab: { id: string; title: string }, provisional: boolean, changed: () => void) {
    this.#tabId = tab.id
    this.#changed = changed
    this.#current = tab.title
    this.#tabTitle = tab.title
    this.#isChosen = !provisional && !isDefaultTabTitle(tab.title)
  }

  get current(): string {
    return this.#current
  }

  /** The user has named the chat, or is just about to. */
  get isUsers(): boolean {
    return this.#isChosen || this.#isBeingTyped
  }

  listen(): () => void {
    const isOwn = (target: TitleTarget) => target.kind === 'tab' && target.id === this.#tabId
    const disposers = [
      onWindowEvent('corvana:workspace-title-commit', ({ target, title }) => {
        if (isOwn(target)) this.#choose(title.trim())
      }),
      // A title that arrives now would replace the half-typed one in its field.
      onWindowEvent('corvana:workspace-title-draft', ({ target }) => {
        if (isOwn(target)) this.#isBeingTyped = true
      }),
      onWindowEvent('corvana:workspace-title-cancel', ({ target }) => {
        if (isOwn(target)) this.#isBeingTyped = false
      }),
    ]
    return () => disposeAll(disposers)
  }

  /** The Task's title, which others change too. */
  followTab(title: string): void {
    if (title === this.#tabTitle) return
    this.#tabTitle = title
    this.#choose(title)
  }

  async find(messages: readonly ChatMessage[], { generate, isWanted }: FoundTitle): Promise<void> {
    if (this.isUsers) return
    this.commit(conversationTitleFromMessages(messages))
    const better = await retryOnce(generate, () => isWanted() && !this.isUsers)
    if (!better) return
    this.commit(better)
    this.#changed()
  }

  /** Gives the Task a title that the chat has found. */
  commit(found: string): void {
    const title = found.trim()
    if (!title || title === NEW_CHAT_TITLE || title === this.#current) return
    this.#current = title
    sendWindowEvent('corvana:workspace-title-commit', { target: { kind: 'tab', id: this.#tabId }, title })
  }

  #choose(title: string): void {
    this.#isBeingTyped = false
    // The chat's own title comes back this way, too.
    if (!title || title === this.#current) return
    this.#isChosen = true
    this.#current = title
    this.#changed()
  }
}
