import { isOfficeTask } from '../../shared/file-types.ts'
import { recordClosedDrafts, withoutDraftsOf } from '../../shared/tasks/closed-drafts.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackTabClosed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { awaitChange } from '../base/keyboard.ts'
import { isAgentRunning } from '../workspace/agent-statuses.ts'
import { flushTaskData, requestFocusFileTask } from '../workspace/editor-requests.ts'
import { workspaceSaved } from '../workspace/workspace-saving.ts'
import { getWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { archiveAgentTask, withoutTasks } from './archive-tasks.ts'
import { closeQuestion, confirmed } from './confirm-close.ts'
import { leavesPage } from './page-leaving.ts'
import { leaveClosedTask } from './show-task.ts'

/*
 * Closing. `requestClose` asks the user where something could be lost; `closeTask` and the others only remove.
 * Nothing of the user's is deleted here: notes, canvases and tables stay restorable, chats go to the archive, files
 * stay in their folder.
 */

/** Closes Tasks without a question. Chats are archived instead, see `archiveAgentTask`. */
export async function closeTasks(
  tabIds: readonly string[],
  { retainInHistory = true }: { retainInHistory?: boolean } = {},
): Promise<boolean> {
  const workspace = getWorkspace()
  const closing = workspace?.tabs.filter(tab => tabIds.includes(tab.id)) ?? []
  if (!workspace || closing.length === 0) return false
  const { projectId } = workspace
  updateWorkspace(projectId, current => {
    const closingIds = new Set(closing.map(tab => tab.id))
    const { closedDrafts: previousDrafts, groups } = current
    const closedDrafts = retainInHistory
      ? recordClosedDrafts({ closing, groups, previousDrafts })
      : withoutDraftsOf(previousDrafts, closingIds)
    return { ...withoutTasks(current, closingIds), closedDrafts }
  })
  closing.forEach(trackTabClosed)
  leaveClosedTask(projectId)
  await workspaceSaved()
  return true
}

export function closeTask(tabId: string, options?: { retainInHistory?: boolean }): Promise<boolean> {
  return closeTasks([tabId], options)
}

/** The editor asks by itself about what isn't saved. True when it has closed, or when there is none. */
async function closeOfficeEditor({ id: tabId, projectId }: WorkspaceTab): Promise<boolean> {
  return projectId === undefined || ipc.client.office.close({ projectId, tabId })
}

/**
 * Closes a Task as the user asks for it: after a question where work would end or content would go. An agent's request
 * may have lost its right by the time of the answer: `assertAllowed` then throws, and nothing is closed.
 */
export function requestClose(tabId: string, assertAllowed?: () => void): Promise<boolean> {
  const closing = closeAfterQuestion(tabId, assertAllowed)
  // What its user types until it is known which Task is shown instead is for that one.
  return tabId === getWorkspace()?.activeTabId && !assertAllowed ? awaitChange(closing) : closing
}

async function closeAfterQuestion(tabId: string, assertAllowed?: () => void): Promise<boolean> {
  const workspace = getWorkspace()
  const tab = workspace && findTask(workspace.tabs, tabId)
  if (!tab) return false
  if (tab.kind === 'agent') return archiveAgentTask(tabId, isAgentRunning(tabId), assertAllowed)
  // Whether the latest changes can be saved shows only when it is tried. The editor then stands in the way.
  await flushTaskData({ tabId }).catch(() => undefined)
  if (requestFocusFileTask({ filePath: tab.filePath, tabId })) return false
  if (isOfficeTask(tab) && !(await closeOfficeEditor(tab))) return false
  const question = await closeQuestion(tab)
  if (question && !(await confirmed(question, assertAllowed !== undefined))) return false
  if (!(await leavesPage(tabId))) return false
  assertAllowed?.()
  return closeTask(tabId)
}
