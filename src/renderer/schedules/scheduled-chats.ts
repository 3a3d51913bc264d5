import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'

/** The chat that a task goes on in. */
export function findReusableScheduledTaskTab(
  { id, lastTabId, newChatEachRun }: ScheduledTaskRecord,
  tabs: readonly WorkspaceTab[],
): WorkspaceTab | undefined {
  if (newChatEachRun) return undefined
  const chats = tabs.filter(({ kind }) => kind === 'agent')
  const own = chats.filter(({ scheduledTaskId }) => scheduledTaskId === id)
  const isFree = (tab: WorkspaceTab) => tab.id === lastTabId && tab.scheduledTaskId === undefined
  return own.find(tab => tab.id === lastTabId) ?? own.at(-1) ?? chats.find(isFree)
}

/** Chats that a task has left for another one, such as a full one. What the user looks at isn't taken from him. */
export function needlessScheduledChats(
  tasks: readonly ScheduledTaskRecord[],
  { activeTabId, tabs }: { activeTabId: string | null; tabs: readonly WorkspaceTab[] },
): WorkspaceTab[] {
  return tasks.flatMap(task => {
    const used = findReusableScheduledTaskTab(task, tabs)
    if (!used) return []
    return tabs.filter(
      tab =>
        tab.kind === 'agent' && tab.scheduledTaskId === task.id && tab !== used && tab.id !== activeTabId,
    )
  })
}
