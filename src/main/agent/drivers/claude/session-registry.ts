/*
 * Tracks which conversations have a run in progress and finds the record from which a later turn
 * can resume. A run acquires its conversation first, reads or forgets the record, writes the new
 * one and only then calls the release it was given. That order matters, because a retirement
 * during the run blocks the write only until the release.
 */
import type { AgentDriverId } from '../../../../shared/agent-drivers.ts'
import { UserError } from '../../../base/user-error.ts'
import {
  deleteSessionRecord,
  readSessionRecord,
  type SessionRecord,
  writeSessionRecord,
} from '../session-index.ts'

const MAX_RECORDS = 256

export interface Conversation {
  sessionId: string
  workspacePath?: string
}

const driverId: AgentDriverId = 'claude-code'
/**
 * An array keeps the two parts apart whatever characters they contain. Without a workspace the
 * first part becomes null, as in [null,"a"].
 */
const keyOf = ({ sessionId, workspacePath }: Conversation) => JSON.stringify([workspacePath, sessionId])

/**
 * Where Claude's sessions of the conversations are known: a project keeps its own, those without a project last until
 * the application ends. A conversation that is deleted while it runs leaves nothing behind.
 */
export class ClaudeSessionRegistry {
  readonly #activeRunIds = new Map<string, string>()
  readonly #records = new Map<string, SessionRecord>()
  /**
   * Holds only keys of running conversations; acquire and release both clear them, so a later run
   * under the same key can write again.
   */
  readonly #retiredKeys = new Set<string>()
  readonly #maxEntries: number

  constructor(maxEntries = 32) {
    if (!Number.isInteger(maxEntries) || maxEntries < 1) {
      throw new Error('Claude Agent session limit must be a positive integer.')
    }
    this.#maxEntries = maxEntries
  }

  /** Holds the conversation for one run and answers its release. */
  acquire(conversation: Conversation, runId: string): () => void {
    const key = keyOf(conversation)
    if (this.#activeRunIds.has(key)) throw new UserError('This Claude Agent session is already running.')
    if (this.#activeRunIds.size >= this.#maxEntries) {
      throw new UserError('Too many Claude Agent sessions are running. Wait for another one to finish.')
    }
    this.#activeRunIds.set(key, runId)
    this.#retiredKeys.delete(key)
    return () => {
      // A release called late must not free the conversation for a run that has acquired it since.
      if (this.#activeRunIds.get(key) === runId) this.#activeRunIds.delete(key)
      this.#retiredKeys.delete(key)
    }
  }

  isActive(conversation: Conversation): boolean {
    return this.#activeRunIds.has(keyOf(conversation))
  }

  async read(conversation: Conversation): Promise<SessionRecord | undefined> {
    const { sessionId: conversationId, workspacePath } = conversation
    const stored = workspacePath && (await readSessionRecord({ workspacePath, driverId, conversationId }))
    return stored || this.#records.get(keyOf(conversation))
  }

  async write(conversation: Conversation, record: SessionRecord): Promise<void> {
    const key = keyOf(conversation)
    if (this.#retiredKeys.has(key)) return
    const { sessionId: conversationId, workspacePath } = conversation
    if (workspacePath) {
      await writeSessionRecord({ workspacePath, driverId, conversationId }, record)
      return
    }
    // A Map keeps the place of a key that is set again, so deleting it first moves it to the end.
    // The first key is then the one written longest ago, and the 257th record pushes it out.
    // Reading doesn't renew a place.
    this.#records.delete(key)
    this.#records.set(key, record)
    const [oldest] = this.#records.keys()
    if (oldest !== undefined && this.#records.size > MAX_RECORDS) this.#records.delete(oldest)
  }

  /** Answers whether there was a record. */
  async forget(conversation: Conversation): Promise<boolean> {
    const { sessionId: conversationId, workspacePath } = conversation
    const known = this.#records.delete(keyOf(conversation))
    if (!workspacePath) return known
    return (await deleteSessionRecord({ workspacePath, driverId, conversationId })) || known
  }

  /** The conversation was deleted: its running turn must not be remembered either. */
  retire(conversation: Conversation): Promise<boolean> {
    const key = keyOf(conversation)
    // Marked before the deletion starts, so that a write beginning meanwhile is already refused.
    if (this.#activeRunIds.has(key)) this.#retiredKeys.add(key)
    return this.forget(conversation)
  }
}
