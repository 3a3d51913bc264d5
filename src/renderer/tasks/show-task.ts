import { lastPathSegment } from '../../shared/file-paths.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceFileType, WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackSurfaceUsed, trackTaskSurfaceUsed } from '../base/analytics.ts'
import { noteReplacement, turnKeyboard } from '../base/keyboard.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { type CanvasSearch, canvasSearchForTask } from '../workspace/canvas-search.ts'
import { currentCanvasSearch, showCanvas } from '../workspace/workspace-route.ts'
import {
  getWorkspace,
  type OpenWorkspace,
  setGroupExpanded,
  updateWorkspace,
  wakeTasks,
} from '../workspace/workspace-store.ts'
import { openTargetForEntry } from './file-moves.ts'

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

/** The user turns to a Task of the open project, and goes on there. */
export function selectTask(tabId: string): void {
  showTask(tabId)
  turnKeyboard()
}

/** Shows it to who goes on where he is, as in the list that he has chosen it from. */
export function showTask(tabId: string): void {
  const workspace = getWorkspace()
  const tab = workspace && findTask(workspace.tabs, tabId)
  if (!tab) return
  activate(workspace, tab)
  showCanvas(canvasSearchForTask(workspace.projectId, workspace.tabs, tab.id))
}

/** Shows a Task that may stand in a closed group, and opens that group. */
export function revealTask(tabId: string): void {
  const workspace = getWorkspace()
  const group = workspace && groupOfTask(workspace.groups, tabId)
  if (group) setGroupExpanded(workspace.projectId, group.id, true)
  selectTask(tabId)
}

/** What is shown first in a project, or because its words can't be saved, is the active Task from then on. */
export function followRoute(search: CanvasSearch): void {
  const workspace = getWorkspace()
  if (!workspace || search.projectId !== workspace.projectId) return
  const tab = findTask(workspace.tabs, shownTabIdOf(search))
  if (!tab || (tab.id === workspace.activeTabId && workspace.awakeTabIds.has(tab.id))) return
  activate(workspace, tab)
}

export function openNewTaskPage(): void {
  showNewTaskPage()
  turnKeyboard()
}

function showNewTaskPage(): void {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  trackSurfaceUsed('new_task')
  showCanvas({ projectId, sidebarPage: 'new-task' })
}

export function openScheduledPage(): void {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  showCanvas({ projectId, sidebarPage: 'scheduled' })
  turnKeyboard()
}

/** Shows a file without making a Task of it. */
export function openFilePreview(filePath: string, knownType?: WorkspaceFileType): void {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId } = workspace
  const name = lastPathSegment(filePath)
  const { fileType, kind } = openTargetForEntry({ fileType: knownType, name, path: filePath })
  updateWorkspace(projectId, () => ({ activeTabId: null, activeGroupId: undefined }))
  sendWindowEvent('corvana:file-access', { file: { fileType, name, path: filePath } })
  const preview = { previewFilePath: filePath, previewKind: kind, previewTitle: name }
  showCanvas({ projectId, ...preview })
}

/** After the shown Task went: its neighbour, which the caller made active, or the New Task page. */
export function leaveClosedTask(projectId: string): void {
  const workspace = getWorkspace()
  if (workspace?.projectId !== projectId) return
  const shown = shownTabIdOf(currentCanvasSearch())
  if (shown === undefined || findTask(workspace.tabs, shown)) return
  noteReplacement()
  if (workspace.activeTabId === null) showNewTaskPage()
  else {
    wakeTasks(projectId, [workspace.activeTabId])
    showCanvas(canvasSearchForTask(projectId, workspace.tabs, workspace.activeTabId))
  }
}
