import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { ChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import { MAX_FIRST_PROMPT_LENGTH, type NamedSession } from '../../shared/tasks/group-names.ts'
import { cleanTitleText } from '../../shared/title-text.ts'
import { ValueStore } from '../base/value-store.ts'

/** What the chats of a group tell about it: groups that nobody named are named from it. */
export interface GroupNamingContext {
  readonly titles: ReadonlyMap<ChatScopeKey, readonly NamedSession[]>
  readonly drivers: ReadonlyMap<ChatScopeKey, AgentDriverId>
  readonly firstPrompts: ReadonlyMap<ChatScopeKey, string>
}

const MAX_SCOPES = 100

export const groupNamingContext = new ValueStore<GroupNamingContext>({
  drivers: new Map(),
  firstPrompts: new Map(),
  titles: new Map(),
})

function report<Field extends keyof GroupNamingContext>(
  field: Field,
  scope: ChatScopeKey,
  value: GroupNamingContext[Field] extends ReadonlyMap<ChatScopeKey, infer Value> ? Value : never,
): void {
  const context = groupNamingContext.get()
  const next = new Map<ChatScopeKey, unknown>(context[field])
  next.delete(scope)
  next.set(scope, value)
  const [oldest] = next.keys()
  if (next.size > MAX_SCOPES && oldest !== undefined) next.delete(oldest)
  groupNamingContext.set({ ...context, [field]: next })
}

/** The titled conversations of a chat beside the group's pages. */
export function reportChatTitles(scope: ChatScopeKey, sessions: readonly NamedSession[]): void {
  if (JSON.stringify(groupNamingContext.get().titles.get(scope) ?? []) === JSON.stringify(sessions)) return
  report('titles', scope, sessions)
}

/** The agent that a chat speaks with: it names the group, too. */
export function reportChatDriver(scope: ChatScopeKey, driverId: AgentDriverId): void {
  if (groupNamingContext.get().drivers.get(scope) !== driverId) report('drivers', scope, driverId)
}

/** The first request of a new conversation. What a group was begun for is its first one. */
export function queueGroupNamingPrompt(scope: ChatScopeKey, prompt: string): void {
  const text = cleanTitleText(prompt).slice(0, MAX_FIRST_PROMPT_LENGTH)
  if (text && !groupNamingContext.get().firstPrompts.has(scope)) report('firstPrompts', scope, text)
}
