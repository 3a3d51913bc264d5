import { lastPathSegment } from '../../shared/file-paths.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceFileType, WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackSurfaceUsed, trackTaskSurfaceUsed } from '../base/analytics.ts'
import { endHold, giveKeyboard } from '../base/keyboard.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { type CanvasSearch, canvasSearchForTask, EMPTY_CANVAS_SEARCH } from '../workspace/canvas-search.ts'
import { currentCanvasSearch, isWorkspaceShown, showCanvas } from '../workspace/workspace-route.ts'
import {
  getWorkspace,
  type OpenWorkspace,
  setGroupExpanded,
  updateWorkspace,
  wakeTasks,
} from '../workspace/workspace-store.ts'
import { openTargetForEntry } from './file-moves.ts'
import { shownPlaceId } from './shown-keyboard.ts'

/** Moving between the Tasks and pages of the open project. */

export function shownTabIdOf(search: CanvasSearch): string | undefined {
  return search.canvasTabId ?? search.workspaceTabId
}

function activate(workspace: OpenWorkspace, tab: WorkspaceTab): void {
  const { projectId } = workspace
  wakeTasks(projectId, [tab.id])
  updateWorkspace(projectId, () => ({ activeTabId: tab.id, activeGroupId: undefined }))
  if (workspace.activeTabId !== tab.id) trackTaskSurfaceUsed(tab.kind)
}

/** Shows a Task of the open project, and gives it the keyboard. */
export async function selectTask(tabId: string): Promise<void> {
  if (isWorkspaceShown() && findTask(getWorkspace()?.tabs ?? [], tabId)) giveKeyboard(tabId)
  await showTask(tabId)
}

/** Shows it to who goes on where he is, as in the list that he has chosen it from. */
export async function showTask(tabId: string): Promise<void> {
  const workspace = getWorkspace()
  const tab = workspace && findTask(workspace.tabs, tabId)
  if (!tab) return
  activate(workspace, tab)
  await showCanvas(
    canvasSearchForTask(workspace.projectId, workspace.tabs, tab.id),
    tab.kind === 'canvas' ? 'Failed to select the canvas tab.' : 'Failed to select the workspace tab.',
  )
}

/** Shows a Task that may stand in a closed group, and opens that group. */
export async function revealTask(tabId: string): Promise<void> {
  const workspace = getWorkspace()
  const group = workspace && groupOfTask(workspace.groups, tabId)
  if (group) setGroupExpanded(workspace.projectId, group.id, true)
  await selectTask(tabId)
}

/** Other pages also navigate to a Task by themselves: the open project follows. */
export function followRoute(search: CanvasSearch): void {
  const workspace = getWorkspace()
  if (!workspace || search.projectId !== workspace.projectId) return
  const tab = findTask(workspace.tabs, shownTabIdOf(search))
  if (!tab || (tab.id === workspace.activeTabId && workspace.awakeTabIds.has(tab.id))) return
  activate(workspace, tab)
}

export async function openNewTaskPage(): Promise<void> {
  if (isWorkspaceShown()) giveKeyboard('new-task')
  await showNewTaskPage()
}

async function showNewTaskPage(): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  trackSurfaceUsed('new_task')
  const search = { ...EMPTY_CANVAS_SEARCH, projectId, sidebarPage: 'new-task' } as const
  await showCanvas(search, 'Failed to open the New Chat page.')
}

export async function openScheduledPage(): Promise<void> {
  if (isWorkspaceShown()) giveKeyboard('scheduled')
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  const search = { ...EMPTY_CANVAS_SEARCH, projectId, sidebarPage: 'scheduled' } as const
  await showCanvas(search, 'Could not open Scheduled tasks. Please try again.')
}

/** Shows a file without making a Task of it. */
export async function openFilePreview(filePath: string, knownType?: WorkspaceFileType): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  const name = lastPathSegment(filePath)
  const { fileType, kind } = openTargetForEntry({ fileType: knownType, name, path: filePath })
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  sendWindowEvent('corvana:file-access', { file: { fileType, name, path: filePath } })
  const preview = { previewFilePath: filePath, previewKind: kind, previewTitle: name }
  await showCanvas({ ...EMPTY_CANVAS_SEARCH, projectId, ...preview }, 'Failed to open the file.')
}

/** After the shown Task went: its neighbour, which the caller made active, or the New Task page. */
export async function leaveClosedTask(projectId: string): Promise<void> {
  const workspace = getWorkspace()
  if (workspace?.projectId !== projectId) return
  const shown = shownTabIdOf(currentCanvasSearch())
  if (shown === undefined || findTask(workspace.tabs, shown)) return
  if (workspace.activeTabId === null) await showNewTaskPage()
  else {
    wakeTasks(projectId, [workspace.activeTabId])
    const search = canvasSearchForTask(projectId, workspace.tabs, workspace.activeTabId)
    await showCanvas(search, 'Failed to leave the closed task.')
  }
  endHold(shownPlaceId())
}
