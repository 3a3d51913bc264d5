import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'

/** The chat that a task goes on in. */
export function findReusableScheduledTaskTab(
  { id, lastError, lastTabId, newChatEachRun }: ScheduledTaskRecord,
  tabs: readonly WorkspaceTab[],
): WorkspaceTab | undefined {
  const chats = tabs.filter(({ kind }) => kind === 'agent')
  const own = chats.filter(({ scheduledTaskId }) => scheduledTaskId === id)
  // A run that couldn't start goes on in the chat that was made for it.
  if (newChatEachRun) return lastError ? own.find(tab => tab.id === lastTabId) : undefined
  const isFree = (tab: WorkspaceTab) => tab.id === lastTabId && tab.scheduledTaskId === undefined
  return own.find(tab => tab.id === lastTabId) ?? own.at(-1) ?? chats.find(isFree)
}

export interface ChatsInUse {
  activeTabId: string | null
  groups: readonly TaskGroup[]
  tabs: readonly WorkspaceTab[]
  /** Chats that are at work, or have answered what nobody has read yet. */
  marked: ReadonlyMap<string, unknown>
}

/**
 * Chats that a task has left for another one, such as a full one. What the user looks at, has given a place or hasn't
 * read yet isn't taken from him.
 */
export function extraScheduledTaskTabs(
  tasks: readonly ScheduledTaskRecord[],
  { activeTabId, groups, marked, tabs }: ChatsInUse,
): WorkspaceTab[] {
  const isInUse = ({ id, pinned }: WorkspaceTab) =>
    id === activeTabId || pinned || marked.has(id) || groupOfTask(groups, id) !== undefined
  return tasks.flatMap(task => {
    const used = findReusableScheduledTaskTab(task, tabs)
    if (!used || task.newChatEachRun) return []
    return tabs.filter(
      tab => tab.kind === 'agent' && tab.scheduledTaskId === task.id && tab !== used && !isInUse(tab),
    )
  })
}
