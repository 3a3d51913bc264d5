import { AGENT_DRIVER_CAPABILITIES } from '../../../shared/agent-drivers.ts'
import type { AgentConversation, SavedConversation } from '../../../shared/conversation.ts'
import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import type { AgentDirectory } from '../../agents/agent-directory.ts'
import { queueGroupNamingPrompt, reportChatDriver } from '../../tasks/group-naming-context.ts'
import { OwnTitle } from '../chat-title.ts'
import { Conversation } from '../conversation.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { NEW_CHAT_TITLE } from '../messages/conversation-title.ts'
import type { RunBinding } from '../run/run-binding.ts'

export interface SideChatHost {
  agents: AgentDirectory
  client: ChatClient
  workspacePath: string
  bindRun: (chat: SideChat) => RunBinding
  /** Where it is shown now. */
  scopeOf: (chat: SideChat) => ChatScopeKey
  /** The user sees this conversation now. */
  isWatched: (chat: SideChat) => boolean
  /** Its title, its marks or what it does is another now. */
  changed: (chat: SideChat) => void
  /** Told after every save that worked, and with nothing after one that was refused. */
  saved: (saved?: SavedConversation) => void
  /** Leads the user to it. */
  show: (chat: SideChat) => void
  /** It was archived or is gone since it was last opened. */
  unavailable: (chat: SideChat) => void
}

/** One conversation beside a page, from when it is first opened until the project is left or it has long been idle. */
export class SideChat {
  readonly id: string
  readonly conversation: Conversation
  /** Where it was begun; nothing for one that is about to get its place. */
  scopeId: ChatScopeKey
  isUnread: boolean
  hasFailed = false
  /** Something of it stands only here, because it couldn't be saved. */
  isUnsaved = false
  lastUsed = Date.now()
  readonly #title: OwnTitle
  readonly #host: SideChatHost
  readonly #disconnect: () => void

  constructor(
    host: SideChatHost,
    {
      id,
      isNew,
      scopeId,
      summary,
    }: { id: string; isNew: boolean; scopeId: ChatScopeKey; summary?: SavedConversation },
  ) {
    this.id = id
    this.#host = host
    this.scopeId = summary?.scopeId ?? scopeId
    this.isUnread = summary?.unread ?? false
    this.hasFailed = summary?.hasFailed ?? false
    this.#title = new OwnTitle(summary?.title ?? NEW_CHAT_TITLE, () => {
      this.conversation.changed()
      host.changed(this)
    })
    this.conversation = new Conversation({
      agents: host.agents,
      begun: prompt => queueGroupNamingPrompt(host.scopeOf(this), prompt),
      bindRun: () => host.bindRun(this),
      client: host.client,
      driverChanged: driverId => reportChatDriver(host.scopeOf(this), driverId),
      id,
      isBeside: true,
      isNew,
      keepsItsOwn: true,
      loaded: record => this.#loaded(record),
      placeholderOf: driverId =>
        AGENT_DRIVER_CAPABILITIES[driverId].skillInvocationPrefix
          ? 'Ask about the current tab or files, / to run a skill'
          : 'Ask about the current tab or files',
      // A run that ends before its agent does, because the project is left or in a crash, has an answer to be looked at.
      readMarks: () => {
        const { isRunning } = this.conversation
        const unread = this.isUnread || isRunning
        return { hasFailed: unread && (this.hasFailed || isRunning), scopeId: this.scopeId, unread }
      },
      saved: saved => {
        this.isUnsaved = saved === undefined
        host.saved(saved)
      },
      show: () => host.show(this),
      tellStatus: status => {
        this.hasFailed = status === 'failed'
        const isAnswered = status === 'completed' || status === 'failed'
        this.isUnread = isAnswered && !host.isWatched(this)
        host.changed(this)
      },
      title: this.#title,
      workspacePath: host.workspacePath,
    })
    this.#disconnect = this.conversation.connect()
  }

  get title(): string {
    return this.#title.current
  }

  get isEmpty(): boolean {
    const { loaded, messages, queuedMessages } = this.conversation.snapshot.get()
    return loaded && messages.length === 0 && queuedMessages.length === 0
  }

  /** Nothing is lost or ends when it is let go: it is read again when it is needed. */
  get isIdle(): boolean {
    const { loaded, queuedMessages } = this.conversation.snapshot.get()
    return loaded && !this.conversation.isBusy && queuedMessages.length === 0 && !this.isUnsaved
  }

  markRead(): void {
    if (!this.isUnread) return
    this.isUnread = false
    this.conversation.changed()
    this.#host.changed(this)
  }

  moveTo(scopeId: ChatScopeKey): void {
    if (scopeId === this.scopeId) return
    this.scopeId = scopeId
    this.conversation.changed()
  }

  leave(): void {
    this.#disconnect()
  }

  #loaded(record: AgentConversation | null): void {
    if (record?.archivedAt) {
      this.#host.unavailable(this)
      return
    }
    if (record) {
      this.#title.current = record.title
      this.scopeId = record.scopeId ?? this.scopeId
      this.isUnread = record.unread ?? false
      this.hasFailed = record.hasFailed ?? false
      if (this.#host.isWatched(this)) this.markRead()
    }
    this.#host.changed(this)
  }
}
