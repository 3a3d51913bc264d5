import type { ConversationMessage, SavedConversation } from '../../shared/conversation.ts'
import { type Revised, saveInNextRevision } from '../workspace/next-revision.ts'
import type { ChatClient } from './messages/chat-client.ts'

export interface ConversationContent {
  id: string
  title: string
  createdAt: string
  messages: ConversationMessage[]
  hasFailed?: boolean
  scopeId?: string
  unread?: boolean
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
  #base: Revised | undefined
  #sent = 0

  constructor(client: ChatClient['conversations'], projectPath: string, loaded: SavedConversation | null) {
    this.#client = client
    this.#projectPath = projectPath
    this.rebase(loaded)
  }

  /** Goes on from a record that somebody else has written and that this chat knows. */
  rebase(record: SavedConversation | null): void {
    // Not the whole of it, which may be megabytes.
    this.#base = record ? { revision: record.revision, revisionWriterId: record.revisionWriterId } : undefined
  }

  async save(content: ConversationContent): Promise<SavedConversation> {
    const saving = saveInNextRevision(
      content,
      { base: this.#base, projectPath: this.#projectPath, sent: this.#sent, writerId: this.#writerId },
      this.#client,
    )
    this.#sent = Math.max(this.#base?.revision ?? 0, this.#sent) + 1
    this.#inFlight.add(saving)
    try {
      const stored = await saving
      if ((stored.revision ?? -1) >= (this.#base?.revision ?? 0)) this.rebase(stored)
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
