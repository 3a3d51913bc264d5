import { disposeAll } from '../../shared/disposers.ts'
import { isPathInsideRoot } from '../../shared/file-paths.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { trackSurfaceUsed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { noteReplacement, turnKeyboard } from '../base/keyboard.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { findProjectFolderFallback, type RecentFile, rememberRecentPath } from '../tasks/file-moves.ts'
import { openFilePreview, openNewTaskPage, selectTask, shownTabIdOf } from '../tasks/show-task.ts'
import {
  type CanvasSearch,
  type SidebarSection,
  withWorkspaceSidebarSection,
  workspaceSidebarSectionOf,
} from '../workspace/canvas-search.ts'
import { flushTaskData, hasUnsavableChanges } from '../workspace/editor-requests.ts'
import { currentCanvasSearch, showCanvas } from '../workspace/workspace-route.ts'
import { getWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'

/** The sidebar's two sections, and the files that are looked at without a Task of their own. */

/** What stands beside the sidebar decides which section it shows. */
export function sidebarSectionOf(search: CanvasSearch): SidebarSection {
  return search.sidebarPage || shownTabIdOf(search) ? 'tasks' : 'files'
}

/** What stood beside each project's Tasks last, to come back to. */
const lastShownTasks = new Map<string, CanvasSearch>()
/** The files that were looked at in each project, the newest last. */
const recentFiles = new Map<string, readonly RecentFile[]>()

export function recentFilesOf(projectId: string): readonly RecentFile[] {
  return recentFiles.get(projectId) ?? []
}

export function changeRecentFiles(projectId: string, change: (file: RecentFile) => RecentFile[]): void {
  recentFiles.set(projectId, recentFilesOf(projectId).flatMap(change))
}

/** Remembers what is shown now. The project opens again in the section in which it was left. */
export function followShownSection(search: CanvasSearch): void {
  const workspace = getWorkspace()
  if (!workspace || search.projectId !== workspace.projectId) return
  const { layout, projectId } = workspace
  const section = sidebarSectionOf(search)
  if (section === 'tasks') lastShownTasks.set(projectId, search)
  const { previewFilePath: path, previewTitle: name } = search
  if (path && name) {
    recentFiles.set(projectId, rememberRecentPath(recentFilesOf(projectId), { kind: 'file', name, path }))
  }
  if ((workspaceSidebarSectionOf(layout) ?? 'tasks') === section) return
  updateWorkspace(projectId, ({ layout }) => ({ layout: withWorkspaceSidebarSection(layout, section) }))
}

export function showTasksSection(): void {
  trackSurfaceUsed('sidebar_home')
  const workspace = getWorkspace()
  const last = workspace && lastShownTasks.get(workspace.projectId)
  const tabId = last && shownTabIdOf(last)
  if (tabId && findTask(workspace.tabs, tabId)) selectTask(tabId)
  else if (last?.sidebarPage) {
    showCanvas(last)
    turnKeyboard()
  } else openNewTaskPage()
}

export function showFilesSection(): Promise<void> {
  trackSurfaceUsed('sidebar_files')
  return turnKeyboard(showLastFile())
}

async function showLastFile(): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace) return
  const last = recentFilesOf(workspace.projectId).at(-1)
  if (last && !(await isFileMissing(last.path))) openFilePreview(last.path)
  else showNoFile(workspace.projectId)
}

function showNoFile(projectId: string): void {
  updateWorkspace(projectId, () => ({ activeGroupId: undefined, activeTabId: null }))
  showCanvas({ projectId })
}

/** When in doubt a file is there: its preview can say more. */
export async function isFileMissing(filePath: string): Promise<boolean> {
  return ipc.client.workspace.isWorkspaceFilePathContained({ filePath }).then(
    ({ missing }) => missing,
    () => false,
  )
}

/** Entries that the user is moving or deleting here. Whoever does that takes along what shows them. */
const inHand = new Map<readonly string[], Promise<unknown>>()

export function isInHand(filePath: string): boolean {
  return [...inHand.keys()].some(paths => paths.some(path => isPathInsideRoot(path, filePath)))
}

export async function withInHand<Result>(
  paths: readonly string[],
  work: () => Promise<Result>,
): Promise<Result> {
  const done = Promise.resolve().then(work)
  inHand.set(paths, done)
  try {
    return await done
  } finally {
    inHand.delete(paths)
  }
}

/** Closing the window may have ended a name that was being written: it waits until that is its file's. */
export function finishBeforeLeaving(): () => void {
  const stay = (event: BeforeUnloadEvent) => inHand.size > 0 && event.preventDefault()
  window.addEventListener('beforeunload', stay)
  const stops = [
    () => window.removeEventListener('beforeunload', stay),
    onWindowEvent('corvana:workspace-tab-flush-request', ({ filePath, flushes, tabId }) => {
      // Everybody is asked.
      if (filePath === undefined && tabId === undefined)
        flushes.push(() => Promise.allSettled(inHand.values()))
    }),
  ]
  return () => disposeAll(stops)
}

/** Leaves a file that has gone for the last one that is still there. `notice`: the user doesn't know yet. */
export async function leaveMissingFile({ notice = false } = {}): Promise<void> {
  const { previewFilePath, previewTitle, projectId } = currentCanvasSearch()
  if (!previewFilePath || !projectId) return
  // What was typed there has no other place.
  await flushTaskData({ filePath: previewFilePath }).catch(() => undefined)
  if (hasUnsavableChanges({ filePath: previewFilePath })) return
  const found = await findProjectFolderFallback({
    currentPath: previewFilePath,
    history: recentFilesOf(projectId),
    isMissing: isFileMissing,
  })
  if (found.status === 'present') return
  changeRecentFiles(projectId, file => (found.missingPaths.includes(file.path) ? [] : [file]))
  if (getWorkspace()?.projectId !== projectId || currentCanvasSearch().previewFilePath !== previewFilePath)
    return
  if (notice) toast.info(`“${previewTitle}” was moved or deleted.`)
  noteReplacement()
  if (found.next) openFilePreview(found.next.path)
  else showNoFile(projectId)
}
