import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import { groupOfTask, groupProjectId } from './task-groups.ts'

/**
 * What a chat belongs to: a loose Task, a Task group (with every Task in it) or a project file. The key is stored
 * in conversations and compared as text, so its form must never change.
 */
export type ChatScopeKey = string

export type ChatScope =
  | { kind: 'file'; path: string }
  | { kind: 'group'; groupId: string; projectId: string | null }
  | { kind: 'tab'; projectId: string | null; tabId: string }

export function chatScopeKey(
  group: Pick<TaskGroup, 'id'> | undefined,
  projectId: string | null | undefined,
  tabId: string,
): ChatScopeKey {
  return JSON.stringify(group ? ['group', projectId ?? null, group.id] : ['tab', projectId ?? null, tabId])
}

export function chatScopeKeyForTask(
  tab: WorkspaceTab,
  groups: readonly TaskGroup[],
  tabs: readonly WorkspaceTab[] = [tab],
): ChatScopeKey {
  const group = groupOfTask(groups, tab.id)
  return chatScopeKey(group, group ? groupProjectId(group, tabs) : tab.projectId, tab.id)
}

export function fileChatScopeKey(file: { path: string }): ChatScopeKey {
  return JSON.stringify(['file', file.path])
}

export function parseChatScopeKey(text: string): ChatScope | null {
  let parts: unknown
  try {
    parts = JSON.parse(text)
  } catch {
    return null
  }
  if (!Array.isArray(parts)) return null
  const [kind, second, id] = parts
  if (kind === 'file') return typeof second === 'string' ? { kind, path: second } : null
  if (typeof id !== 'string') return null
  const projectId = typeof second === 'string' ? second : null
  if (kind === 'group') return { kind, groupId: id, projectId }
  return kind === 'tab' ? { kind, projectId, tabId: id } : null
}

/** A group keeps its chat when its project becomes known or unknown. */
export function isSameChatScope(a: ChatScopeKey | undefined, b: ChatScopeKey | undefined): boolean {
  if (a === undefined || b === undefined) return false
  if (a === b) return true
  const [first, second] = [parseChatScopeKey(a), parseChatScopeKey(b)]
  return first?.kind === 'group' && second?.kind === 'group' && first.groupId === second.groupId
}
