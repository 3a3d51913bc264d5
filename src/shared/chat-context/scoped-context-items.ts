import type { ChatScopeKey } from '../tasks/chat-scope.ts'
import type { ContextItem } from './context-item.ts'

/** The selection that waits in each chat for its next message. What doesn't change it answers the same map. */
export type ScopedContextItems = ReadonlyMap<ChatScopeKey, ContextItem>

export interface ScopedContextChange {
  /** Null when nothing is selected any more. */
  item: ContextItem | null
  /** The id that all selections of one owner have: an owner has one selection, in one chat. */
  ownerId: string
  scopeId: ChatScopeKey | undefined
}

export function setScopedContextItem(
  items: ScopedContextItems,
  { item, ownerId, scopeId }: ScopedContextChange,
): ScopedContextItems {
  if (!item || scopeId === undefined) return removeScopedContextItem(items, ownerId)
  const held = items.get(scopeId)
  const isHeld = held && COMPARED_FIELDS.every(field => held[field] === item[field])
  return isHeld ? items : new Map(removeScopedContextItem(items, ownerId)).set(scopeId, item)
}

const COMPARED_FIELDS = ['id', 'label', 'displayLabel', 'text'] as const

export function removeScopedContextItem(items: ScopedContextItems, itemId: string): ScopedContextItems {
  const kept = [...items].filter(([, item]) => item.id !== itemId)
  return kept.length === items.size ? items : new Map(kept)
}

export function readScopedContextItem(
  items: ScopedContextItems,
  scopeId: ChatScopeKey | undefined,
): ContextItem | null {
  return (scopeId !== undefined && items.get(scopeId)) || null
}
