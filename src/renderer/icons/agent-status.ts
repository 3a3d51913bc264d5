/*
 * Works out which agent status a row of the task list or the file tree shows. Agent tasks are
 * looked up by task id; other tasks, groups and files by the key of their chat scope. For the
 * tree, fileStatusesFromChatScopes first turns the scope map into one by path, which the folder
 * and entry functions then read. Where a row stands for several statuses, a fixed priority picks
 * one.
 */
import { withoutTrailingSeparators } from '../../shared/file-paths.ts'
import {
  type ChatScopeKey,
  chatScopeKey,
  chatScopeKeyForTask,
  parseChatScopeKey,
} from '../../shared/tasks/chat-scope.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import type { AgentSessionStatus } from '../base/window-events.ts'

/** Which row shows that an agent is at work there, or has finished unseen. */

export type AgentSessionStatuses = ReadonlyMap<string, AgentSessionStatus>
export type ChatScopeStatuses = ReadonlyMap<ChatScopeKey, AgentSessionStatus>

/** Where several meet in one row, the first of these shows. */
const AGENT_STATUS_PRIORITY = ['running', 'failed', 'completed'] as const

export const AGENT_STATUS_NAMES: Record<AgentSessionStatus, string> = {
  completed: 'Completed',
  failed: 'Failed',
  running: 'Running',
  stopped: 'Stopped',
}

/**
 * The order of the input does not matter: completed, undefined, running gives running. Stopped is
 * not in the priority list, so stopped alone gives undefined, just as an empty input does.
 */
export function highestPriorityStatus(
  statuses: Iterable<AgentSessionStatus | undefined>,
): AgentSessionStatus | undefined {
  const present = new Set(statuses)
  return AGENT_STATUS_PRIORITY.find(status => present.has(status))
}

/** A grouped Task that is no chat shows nothing: it shares its group's chat, and the group's row shows that. */
export function taskRowStatus({
  agentSessionStatuses,
  chatScopeStatuses,
  groups,
  tab,
}: {
  agentSessionStatuses: AgentSessionStatuses
  chatScopeStatuses: ChatScopeStatuses
  groups: readonly TaskGroup[]
  tab: WorkspaceTab
}): AgentSessionStatus | undefined {
  if (tab.kind === 'agent') return agentSessionStatuses.get(tab.id)
  return groupOfTask(groups, tab.id) ? undefined : chatScopeStatuses.get(chatScopeKeyForTask(tab, groups))
}

/** A closed group speaks for its chats as well. */
export function taskGroupStatus({
  agentSessionStatuses,
  chatScopeStatuses,
  group,
  isExpanded,
}: {
  agentSessionStatuses: AgentSessionStatuses
  chatScopeStatuses: ChatScopeStatuses
  group: TaskGroup
  isExpanded: boolean
}): AgentSessionStatus | undefined {
  const own = chatScopeStatuses.get(chatScopeKey(group, group.projectId, ''))
  return isExpanded
    ? own
    : highestPriorityStatus([own, ...group.tabIds.map(tabId => agentSessionStatuses.get(tabId))])
}

export function fileStatusesFromChatScopes(
  chatScopeStatuses: ChatScopeStatuses,
): Map<string, AgentSessionStatus> {
  const statuses = new Map<string, AgentSessionStatus>()
  for (const [key, status] of chatScopeStatuses) {
    const scope = parseChatScopeKey(key)
    // Keys that do not parse, or that belong to something other than a file, are left out.
    if (scope?.kind === 'file') statuses.set(scope.path, status)
  }
  return statuses
}

export function directoryAgentStatus({
  directoryPath,
  statusByFilePath,
}: {
  directoryPath: string
  statusByFilePath: ReadonlyMap<string, AgentSessionStatus>
}): AgentSessionStatus | undefined {
  const folder = withoutTrailingSeparators(directoryPath)
  // With an empty folder the prefix would be a bare slash, which matches the absolute path of any
  // file on a POSIX system.
  if (folder === '') return undefined
  // The separator is part of the prefix, so /a/b takes in /a/b/deep/two.md but not /a/bc/x.md.
  // Both kinds are tried, which covers Windows paths too.
  const inside = [...statusByFilePath].filter(
    ([path]) => path.startsWith(`${folder}/`) || path.startsWith(`${folder}\\`),
  )
  return highestPriorityStatus(inside.map(([, status]) => status))
}

/** An open folder leaves it to the rows below it. */
export function fileTreeEntryStatus({
  entry,
  isExpanded,
  statusByFilePath,
}: {
  entry: Pick<WorkspaceTreeEntry, 'kind' | 'path'>
  isExpanded: boolean
  statusByFilePath: ReadonlyMap<string, AgentSessionStatus>
}): AgentSessionStatus | undefined {
  if (entry.kind === 'file') return statusByFilePath.get(entry.path)
  return isExpanded ? undefined : directoryAgentStatus({ directoryPath: entry.path, statusByFilePath })
}
