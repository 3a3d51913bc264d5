import type { SavedConversation } from '../../../shared/conversation.ts'
import { lastPathSegment, rebasePath } from '../../../shared/file-paths.ts'
import { displayNameWithoutExtension } from '../../../shared/file-types.ts'
import {
  type ChatScopeKey,
  chatScopeKeyForTask,
  fileChatScopeKey,
  isSameChatScope,
  parseChatScopeKey,
} from '../../../shared/tasks/chat-scope.ts'
import { findTaskGroup } from '../../../shared/tasks/task-groups.ts'
import { findTask, shownTaskTitle } from '../../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../../shared/workspace-record.ts'
import { agentConversationId } from '../../workspace/agent-session-archive.ts'

/** Which page a stored conversation stands beside. */

export interface TaskRecords {
  groups: readonly TaskGroup[]
  tabs: readonly WorkspaceTab[]
}

type Listed = Pick<SavedConversation, 'id' | 'recoveredFrom' | 'scopeId'>

/** The scope whose chat is shown there now: a Task that has joined a group shares the group's. */
export function currentScope(scope: ChatScopeKey, { groups, tabs }: TaskRecords): ChatScopeKey {
  const parsed = parseChatScopeKey(scope)
  const tab = parsed?.kind === 'tab' ? findTask(tabs, parsed.tabId) : undefined
  return tab ? chatScopeKeyForTask(tab, groups, tabs) : scope
}

/** Whether a conversation is one of the page's own. What was saved from a conflict is looked for where one is. */
export function standsBeside(
  { recoveredFrom, scopeId }: Listed,
  scope: ChatScopeKey,
  records: TaskRecords,
): boolean {
  if (scopeId === undefined) return recoveredFrom !== undefined
  return isSameChatScope(currentScope(scopeId, records), scope)
}

export type ConversationOwner = { label: string; scope?: ChatScopeKey } & (
  | { filePath: string }
  | { tabId: string }
)

/** Where a conversation can be opened; nothing once that is gone. */
export function conversationHistoryOwner(
  { id, scopeId }: Listed,
  records: TaskRecords,
  fileExists: (path: string) => boolean,
): ConversationOwner | undefined {
  const { groups, tabs } = records
  if (scopeId === undefined) {
    // A chat that is a Task itself.
    const tab = tabs.find(tab => tab.kind === 'agent' && agentConversationId(tab.id) === id)
    return tab && { label: shownTaskTitle(tab), tabId: tab.id }
  }
  const scope = currentScope(scopeId, records)
  const parsed = parseChatScopeKey(scope)
  if (parsed?.kind === 'file') {
    const { path } = parsed
    if (!fileExists(path)) return undefined
    return { filePath: path, label: displayNameWithoutExtension(lastPathSegment(path)), scope }
  }
  if (parsed?.kind === 'group') {
    const group = findTaskGroup(groups, parsed.groupId)
    // Beside a chat there is no other one.
    const members = group?.tabIds.flatMap(id => findTask(tabs, id) ?? []) ?? []
    const member = members.find(({ kind }) => kind !== 'agent')
    return group && member && { label: group.title, scope, tabId: member.id }
  }
  const tab = parsed && findTask(tabs, parsed.tabId)
  return tab ? { label: shownTaskTitle(tab), scope, tabId: tab.id } : undefined
}

/** The same scope unless it is a file that was moved, or that lies in a moved folder. */
export function rebaseScope(scope: ChatScopeKey, oldPath: string, newPath: string): ChatScopeKey {
  const parsed = parseChatScopeKey(scope)
  if (parsed?.kind !== 'file') return scope
  const path = rebasePath(parsed.path, oldPath, newPath)
  return path === parsed.path ? scope : fileChatScopeKey({ path })
}
