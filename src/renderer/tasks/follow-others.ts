import { mergeRecords } from '../../shared/tasks/merge-records.ts'
import { withResolvedOrder } from '../../shared/tasks/sidebar-order.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { logFailure } from '../base/log-failure.ts'
import { isAgentRunning } from '../workspace/agent-statuses.ts'
import { flushTaskData, hasUnsavableChanges } from '../workspace/editor-requests.ts'
import { runInSaveChain } from '../workspace/workspace-saving.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  type OpenWorkspace,
  updateWorkspace,
  workspaceFromRecord,
} from '../workspace/workspace-store.ts'
import { withoutTasks } from './archive-tasks.ts'
import { isTerminalRunning } from './running-terminals.ts'
import { leaveClosedTask } from './show-task.ts'

/**
 * Two applications may have the same project open. Whoever turns from one to the other finds the Tasks as he left them
 * there: begun, named, closed and sorted.
 */
export function followOthers(): () => void {
  const handleFocus = () => logFailure('Failed to look for the Tasks of another application.', takeOver())
  window.addEventListener('focus', handleFocus)
  return () => window.removeEventListener('focus', handleFocus)
}

async function takeOver(): Promise<void> {
  const projectId = getWorkspace()?.projectId
  if (projectId === undefined) return
  await runInSaveChain(async () => {
    const before = getWorkspaceOf(projectId)
    if (!before?.stored) return
    const theirs = await ipc.client.canvasStorage.readOthersChanges({ base: before.stored, projectId })
    if (!theirs) return
    // What somebody has just written in a Task that closes now is found when it is opened again.
    const closed = closedBy(before, theirs).filter(tab => before.awakeTabIds.has(tab.id))
    await Promise.allSettled(closed.map(({ id }) => flushTaskData({ tabId: id })))
    updateWorkspace(projectId, current => withChangesOf(theirs, current))
  })
  leaveClosedTask(projectId)
}

function closedBy(workspace: OpenWorkspace, theirs: WorkspaceRecord): WorkspaceTab[] {
  const open = new Set(theirs.tabs?.map(tab => tab.id))
  return workspace.tabs.filter(tab => !open.has(tab.id))
}

/** Work that would end or be lost with its Task holds it open here, and so there, too. */
const isAtWork = (tab: WorkspaceTab) =>
  isAgentRunning(tab.id) ||
  isTerminalRunning(tab) ||
  hasUnsavableChanges({ filePath: tab.filePath, tabId: tab.id })

function withChangesOf(theirs: WorkspaceRecord, current: OpenWorkspace): Partial<OpenWorkspace> {
  const { projectId, rootPath, stored } = current
  if (!stored) return {}
  const held = closedBy(current, theirs).filter(isAtWork)
  const heldIds = new Set(held.map(tab => tab.id))
  const base = { ...stored, tabs: stored.tabs?.filter(tab => !heldIds.has(tab.id)) }
  const { closedDrafts, groups, layout, tabs } = workspaceFromRecord(projectId, rootPath, theirs)
  const merged = mergeRecords(
    base,
    { ...current, ...withResolvedOrder(current) },
    { closedDrafts, groups, layout, tabs: tabs.map(tab => withOwnContent(tab, current)) },
  )
  const closing = current.tabs.filter(tab => !findTask(merged.tabs, tab.id))
  const left = withoutTasks(current, new Set(closing.map(tab => tab.id)))
  const twin = twinOf(findTask(closing, current.activeTabId), merged.tabs)
  return {
    activeTabId: twin?.id ?? left.activeTabId,
    awakeTabIds: left.awakeTabIds,
    closedDrafts: merged.closedDrafts,
    groups: merged.groups,
    layout: merged.layout,
    stored: theirs,
    tabs: merged.tabs,
  }
}

/** An open page or terminal goes on as it is here, wherever the other one has been led. */
function withOwnContent(tab: WorkspaceTab, { awakeTabIds, tabs }: OpenWorkspace): WorkspaceTab {
  const own = awakeTabIds.has(tab.id) && findTask(tabs, tab.id)
  if (!own) return tab
  const { browserPageTitle, faviconUrl, status, terminalLayout, url } = own
  return { ...tab, browserPageTitle, faviconUrl, status, terminalLayout, url }
}

/** Both had opened one file: the Task that stays shows it now. */
function twinOf(closed: WorkspaceTab | undefined, tabs: readonly WorkspaceTab[]): WorkspaceTab | undefined {
  return closed?.filePath === undefined ? undefined : tabs.find(tab => tab.filePath === closed.filePath)
}
