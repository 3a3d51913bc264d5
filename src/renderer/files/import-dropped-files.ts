import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import { moveTaskNodes, type TaskMove, tabOrderNodeId } from '../../shared/tasks/sidebar-order.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackTaskCreated } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { toast } from '../controls/toast.tsx'
import { markTaskBegun } from '../tasks/begun-tasks.ts'
import { selectTask } from '../tasks/show-task.ts'
import { runInSaveChain, writeWorkspace } from '../workspace/workspace-saving.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  type OpenWorkspace,
  setGroupExpanded,
  updateWorkspace,
} from '../workspace/workspace-store.ts'

type DropTarget = Omit<TaskMove, 'nodeIds'>
type ImportedTask = Awaited<ReturnType<typeof ipc.client.canvasStorage.importTaskSessionResources>>[number]

/** Makes Tasks of files from outside, at the place where they were dropped. All of them come, or none. */
export async function importDroppedFiles(files: readonly File[], target: DropTarget): Promise<void> {
  const projectId = getWorkspace()?.projectId
  if (projectId === undefined || files.length === 0) return
  let selectionToken: string
  try {
    selectionToken = await window.workspaceFiles.stageForTaskImport([...files], projectId)
  } catch (error) {
    tellFailure(error)
    throw error
  }
  await importStagedFiles({ projectId, selectionToken }, target)
}

/** The same for files that the main process has opened already. */
export async function importStagedFiles(
  reference: { projectId: string; selectionToken: string },
  target: DropTarget,
): Promise<void> {
  const { projectId } = reference
  // The main process says by itself why files can't be imported.
  const imported = await ipc.client.canvasStorage.importTaskSessionResources(reference)
  const finalize = (outcome: 'commit' | 'rollback') =>
    ipc.client.canvasStorage.finalizeTaskSessionImport({ ...reference, outcome })
  const createdAt = new Date().toISOString()
  const tabs = imported.map(task => taskOf(task, projectId, createdAt))
  try {
    await saveData(imported, projectId)
    await runInSaveChain(async () => {
      const workspace = getWorkspaceOf(projectId)
      await writeWorkspace(withImportedTasks(workspace, tabs, target))
      // What the user changed while the record was written stays.
      updateWorkspace(projectId, current => withImportedTasks(current, tabs, target))
    })
  } catch (error) {
    tellFailure(error)
    await finalize('rollback')
    throw error
  }
  const committed = finalize('commit')
  tabs.forEach(markTaskBegun)
  if (target.targetGroupId) setGroupExpanded(projectId, target.targetGroupId, true)
  for (const tab of tabs) trackTaskCreated(tab.kind, target.targetGroupId !== undefined, 'task')
  // As soon as they stand in the sidebar: who has turned to another Task by then stays there.
  if (getWorkspaceOf(projectId) && tabs[0]) selectTask(tabs[0].id)
  await committed
}

function tellFailure(error: unknown): void {
  toast.error('Could not import dropped files', { description: error instanceof Error && error.message })
}

function taskOf(task: ImportedTask, projectId: string, createdAt: string): WorkspaceTab {
  const { fileName, kind, tabId } = task
  const title = kind === 'preview' ? fileName : displayNameWithoutExtension(fileName)
  const tab = { createdAt, id: tabId, kind, projectId, title }
  return task.kind === 'preview' ? { ...tab, sessionAsset: task.sessionAsset } : tab
}

async function saveData(imported: readonly ImportedTask[], projectId: string): Promise<void> {
  for (const task of imported) {
    if (task.kind === 'preview') continue
    const { data, kind, tabId } = task
    const tabKind = TASK_KINDS[kind].storedAs
    await ipc.client.canvasStorage.saveTabData({ data, projectId, tabId, tabKind })
  }
}

function withImportedTasks(
  workspace: OpenWorkspace | undefined,
  imported: WorkspaceTab[],
  target: DropTarget,
): OpenWorkspace {
  const nodeIds = imported.map(tab => tabOrderNodeId(tab.id))
  const placed =
    workspace && moveTaskNodes({ ...workspace, ...target, nodeIds, tabs: [...workspace.tabs, ...imported] })
  if (!placed) throw new Error('The Tasks drop target is no longer available.')
  const { groups, layout, tabs } = placed
  return { ...workspace, groups, layout, tabs }
}
