import type {
  ConversationBaseRevision,
  ConversationMessage,
  SavedConversation,
} from '../../shared/conversation.ts'
import type { ChatClient } from './messages/chat-client.ts'

export interface ConversationContent {
  id: string
  title: string
  createdAt: string
  messages: ConversationMessage[]
  scopeId?: string
  unread?: boolean
}

export function toBaseRevision({
  revision,
  revisionWriterId: writerId,
}: SavedConversation): ConversationBaseRevision | undefined {
  if (revision === undefined) return undefined
  return writerId === undefined ? { revision } : { revision, writerId }
}

/**
 * Writes one conversation. Every save names the revision that it is based on, so that the store can tell this chat's
 * next save from one that would undo what somebody else has written.
 */
export class ConversationSaver {
  readonly #client: ChatClient['conversations']
  readonly #projectPath: string
  readonly #writerId = crypto.randomUUID()
  readonly #inFlight = new Set<Promise<unknown>>()
  #base: ConversationBaseRevision | undefined
  #written = 0

  constructor(client: ChatClient['conversations'], projectPath: string, loaded: SavedConversation | null) {
    this.#client = client
    this.#projectPath = projectPath
    this.rebase(loaded)
  }

  /** Goes on from a record that somebody else has written and that this chat knows. */
  rebase(record: SavedConversation | null): void {
    this.#base = record ? toBaseRevision(record) : undefined
  }

  async save(content: ConversationContent): Promise<SavedConversation> {
    const revision = Math.max(this.#base?.revision ?? 0, this.#written) + 1
    this.#written = revision
    const saving = this.#client.save({
      baseRevision: this.#base,
      conversation: {
        ...content,
        revision,
        revisionWriterId: this.#writerId,
        updatedAt: new Date().toISOString(),
      },
      projectPath: this.#projectPath,
    })
    this.#inFlight.add(saving)
    try {
      const stored = await saving
      const saved = toBaseRevision(stored)
      if (saved && saved.revision >= (this.#base?.revision ?? 0)) this.#base = saved
      return stored
    } finally {
      this.#inFlight.delete(saving)
    }
  }

  /** Waits for the saves that are under way, whether they work or not. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.#inFlight)
  }
}
