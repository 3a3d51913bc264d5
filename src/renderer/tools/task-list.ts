/*
 * Turns an open workspace into the plain data that an agent reads: the groups with the ids of
 * their Tasks, then the tabs in sidebar order. A tab's entry names its group, so the two lists can
 * be joined by id, and both mark where the call came from with isRunOrigin. The check that sets a
 * tab's running mark also decides whether its deletion is turned down with a message.
 */
import { orderedSidebarTasks } from '../../shared/tasks/sidebar-order.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import { isTerminalRunning } from '../tasks/running-terminals.ts'
import { isAgentRunning } from '../workspace/agent-statuses.ts'
import type { OpenWorkspace } from '../workspace/workspace-store.ts'
import { groupOfOrigin, type ToolCallOrigin } from './call-origin.ts'

/** The Task space in an agent's words. Marks that don't apply are left out: the list is read often. */
export function describeTasksForTools(workspace: OpenWorkspace, origin: ToolCallOrigin) {
  const { groups, tabs } = workspace
  const runGroup = groupOfOrigin(workspace, origin)
  // Group members are filtered against the tabs at hand, so an id without a tab is not handed to
  // the agent.
  const ids = new Set(tabs.map(tab => tab.id))
  return {
    groups: groups.map(group => ({
      id: group.id,
      ...(group === runGroup && { isRunOrigin: true }),
      ...(group.pinned && { pinned: true }),
      taskIds: group.tabIds.filter(id => ids.has(id)),
      title: group.title,
    })),
    tasks: orderedSidebarTasks(workspace).map(tab => describeTask(tab, groupOfTask(groups, tab.id), origin)),
  }
}

function describeTask(tab: WorkspaceTab, group: TaskGroup | undefined, { sourceTabId }: ToolCallOrigin) {
  const { filePath, id, kind, pinned } = tab
  const location = kind === 'browser' && tab.url ? addressWithoutQuery(tab.url) : undefined
  // A group wins over a pin: a pinned tab inside a group reports zone 'group' and still carries
  // pinned: true.
  return {
    ...(filePath && { filePath }),
    ...(group && { groupId: group.id }),
    id,
    ...(id === sourceTabId && { isRunOrigin: true }),
    kind,
    ...(location && { location }),
    ...(pinned && { pinned: true }),
    ...(isRunning(tab) && { running: true }),
    title: shownTaskTitle(tab),
    zone: group ? 'group' : pinned ? 'pinned' : 'recents',
  }
}

/** What follows the path may hold tokens and searches. */
function addressWithoutQuery(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const { origin, pathname } = new URL(address)
  // Schemes such as about: and data: have an opaque origin, which URL spells as the string 'null';
  // they get no location. Otherwise /b?q=1#c is cut to /b behind its origin.
  return origin === 'null' ? undefined : origin + pathname
}

function isRunning(tab: WorkspaceTab): boolean {
  // Tabs of every kind but agent go to the terminal check, documents and browser pages included.
  return tab.kind === 'agent' ? isAgentRunning(tab.id) : isTerminalRunning(tab)
}

/** Why an agent may not delete a Task: work is under way in it. */
export function taskDeleteBlocker(tab: WorkspaceTab): string | undefined {
  if (!isRunning(tab)) return undefined
  const what = tab.kind === 'agent' ? 'Agent session' : 'terminal'
  return `Task ${tab.id} is a running ${what}. Ask the user to stop it before deleting it.`
}
