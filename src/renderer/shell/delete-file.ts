import { lastPathSegment } from '../../shared/file-paths.ts'
import { fileTypeFromName } from '../../shared/file-types.ts'
import { taskKindForFileType } from '../../shared/tasks/task-model.ts'
import { toast } from '../controls/toast.tsx'
import { closeTasks } from './close-task.ts'
import { confirmed } from './confirm-close.ts'
import { flushFileEditors, requestFocusFileTask } from './editor-requests.ts'
import { tasksUnderPath } from './file-moves.ts'
import { ipc } from './ipc.ts'
import { openNewTaskPage } from './show-task.ts'
import { sendWindowEvent } from './window-events.ts'
import { currentCanvasSearch } from './workspace-route.ts'
import { getWorkspace, getWorkspaceOf } from './workspace-store.ts'

/** Moves a file to the Trash after a question, and closes the Tasks that show it. */
export async function deleteWorkspaceFile(
  filePath: string,
  title = lastPathSegment(filePath),
): Promise<boolean> {
  const workspace = getWorkspace()
  if (!workspace || requestFocusFileTask({ filePath })) return false
  const { projectId, rootPath } = workspace
  const kind = taskKindForFileType(fileTypeFromName(filePath))
  const tabKind = kind === 'canvas' || kind === 'document' || kind === 'multi-table' ? kind : undefined
  if (!(await confirmed({ kind: 'file', tabKind, title }))) return false
  try {
    // What an editor writes after this would bring the file back.
    await flushFileEditors(filePath, workspace.tabs)
    await ipc.client.workspace.deleteWorkspaceEntry({ entryPath: filePath, kind: 'file', rootPath })
  } catch (error) {
    console.warn('Failed to delete the document.', error)
    toast.error('The file was not deleted', { description: error instanceof Error && error.message })
    return false
  }
  sendWindowEvent('corvana:workspace-files-change', { rootPath })
  const tabs = tasksUnderPath(getWorkspaceOf(projectId)?.tabs ?? [], filePath)
  // Reopening them could only say that the file is gone.
  await closeTasks(
    tabs.map(tab => tab.id),
    { retainInHistory: false },
  )
  if (currentCanvasSearch().previewFilePath === filePath) await openNewTaskPage()
  return true
}
