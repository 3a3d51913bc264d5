import { lastPathSegment } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension, fileTypeFromName } from '../../shared/file-types.ts'
import { taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { confirmed } from '../tasks/confirm-close.ts'
import { requestFocusFileTask } from '../workspace/editor-requests.ts'
import { getWorkspace, type OpenWorkspace } from '../workspace/workspace-store.ts'
import { followDeletedEntries, openFilesUnder, settleEditors } from './project-files.ts'
import { leaveMissingFile, withInHand } from './shown-files.ts'

/** Deletes the file that is shown, and tells the user when that fails. */
export async function deleteWorkspaceFile(
  filePath: string,
  title = lastPathSegment(filePath),
): Promise<boolean> {
  try {
    const fileType = fileTypeFromName(filePath)
    return await deleteWorkspaceEntries([{ fileType, kind: 'file', name: title, path: filePath }])
  } catch (error) {
    console.warn('Failed to delete the document.', error)
    toast.error('The file was not deleted', { description: error instanceof Error && error.message })
    return false
  }
}

/**
 * Moves files and folders to the Trash after a question, and closes what shows them. False when the user says no.
 * Fails when one of them could not be deleted; the others then are all the same.
 */
export async function deleteWorkspaceEntries(entries: readonly WorkspaceTreeEntry[]): Promise<boolean> {
  const workspace = getWorkspace()
  const isBlocked = entries
    .flatMap(entry => openFilesUnder(entry.path))
    .some(filePath => requestFocusFileTask({ filePath }))
  if (!workspace || entries.length === 0 || isBlocked) return false
  if (!(await confirmed(questionFor(entries)))) return false

  await withInHand(
    entries.map(entry => entry.path),
    () => deleteInHand(workspace, entries),
  )
  return true
}

/** One by one, hundreds would take a minute: after each the page has a long list to draw. */
const DELETED_TOGETHER = 32

async function deleteInHand(
  { projectId, rootPath }: OpenWorkspace,
  entries: readonly WorkspaceTreeEntry[],
): Promise<void> {
  for (const { path } of entries) await settleEditors(path)
  const deleted: string[] = []
  const failures: unknown[] = []
  const deleteEntry = async ({ kind, path: entryPath }: WorkspaceTreeEntry) => {
    try {
      // Said of a folder, its kind would keep one that isn't empty.
      const request = kind === 'file' ? { entryPath, kind, rootPath } : { entryPath, rootPath }
      await ipc.client.workspace.deleteWorkspaceEntry(request)
      deleted.push(entryPath)
    } catch (error) {
      failures.push(error)
    }
  }
  for (let start = 0; start < entries.length; start += DELETED_TOGETHER)
    await Promise.all(entries.slice(start, start + DELETED_TOGETHER).map(deleteEntry))
  sendWindowEvent('corvana:workspace-files-change', { rootPath })
  await Promise.all([leaveMissingFile(), followDeletedEntries(projectId, deleted)])
  if (failures.length > 0) throw failures[0]
}

function questionFor([entry, ...others]: readonly WorkspaceTreeEntry[]): WorkspaceCloseDialogRequest {
  const { fileType, kind, name } = entry!
  if (others.length > 0) {
    const count = others.length + 1
    const hasFolder = [entry!, ...others].some(one => one.kind === 'directory')
    return { count, kind: hasFolder ? 'directory' : 'file', title: `${count} selected items` }
  }
  return { kind, tabKind: taskKindForFileType(fileType), title: displayNameWithoutExtension(name, fileType) }
}
