import type { AgentConversation, ConversationBaseRevision } from '../../shared/conversation.ts'

/** `stale`: an older save that arrived late. `conflict`: another writer changed what this save was based on. */
export type ConversationSaveDecision = 'write' | 'stale' | 'conflict'

export function decideConversationSave(
  incoming: AgentConversation,
  stored: AgentConversation,
  base: ConversationBaseRevision | undefined,
  now = Date.now(),
): ConversationSaveDecision {
  if (stored.revision === undefined) {
    return incoming.revision !== undefined || isNewer(incoming, stored, now) ? 'write' : 'stale'
  }
  if (incoming.revision === undefined) return 'stale'
  const writer = incoming.revisionWriterId
  if (writer === undefined || base === undefined || writer === stored.revisionWriterId) {
    return incoming.revision > stored.revision ? 'write' : 'stale'
  }
  if (isAtRevision(stored, base)) return 'write'
  // The same change by two writers is no conflict.
  return incoming.revision === stored.revision && isSameConversation(incoming, stored, 'revisionWriterId')
    ? 'stale'
    : 'conflict'
}

export function isAtRevision(stored: AgentConversation, base: ConversationBaseRevision): boolean {
  return stored.revision === base.revision && stored.revisionWriterId === base.writerId
}

export function isSameConversation(
  left: AgentConversation,
  right: AgentConversation,
  apartFrom: 'id' | 'revisionWriterId',
): boolean {
  const textOf = (conversation: AgentConversation) =>
    JSON.stringify({ ...conversation, [apartFrom]: undefined }, withSortedKeys)
  return textOf(left) === textOf(right)
}

/** Conversations of older versions have no revision, only the time of their last change. */
function isNewer(incoming: AgentConversation, stored: AgentConversation, now: number): boolean {
  const incomingTime = Date.parse(incoming.updatedAt)
  const storedTime = Date.parse(stored.updatedAt)
  if (Number.isNaN(storedTime)) return true
  // A clock that once ran ahead must not lock the conversation.
  if (storedTime > now && !(incomingTime > now)) return true
  return !(incomingTime < storedTime)
}

function withSortedKeys(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
}
