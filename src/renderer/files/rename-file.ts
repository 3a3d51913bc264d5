import { NAME_EXISTS_MESSAGE, validateNameForType } from '../../shared/entry-names.ts'
import { fileTypeFromName } from '../../shared/file-types.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { syncTaskKindWithFile } from '../../shared/tasks/task-model.ts'
import { changeClosedTasks, type WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent, type TitleCommit, type WindowEvents } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { holdFileEditors } from '../workspace/editor-requests.ts'
import {
  clearTitleDraft,
  dispatchTitleDraftEvent,
  moveTitleDraft,
  settleTitleDraft,
} from '../workspace/title-drafts.ts'
import { currentCanvasSearch, showCanvas } from '../workspace/workspace-route.ts'
import { getWorkspace, type OpenWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { withInHand } from './shown-files.ts'

export interface FileTitleCommit extends TitleCommit {
  target: { kind: 'file'; filePath: string }
}

const renames = new SerialQueue()
/** The new paths of files renamed lately: the next title may have been committed under the old one. */
const renamedTo = new Map<string, string>()

/**
 * Gives a file the name that was committed as its title. Every editor of the title gets one answer: the file was
 * renamed, the name is taken, or the edit is cancelled. Answers why it was not renamed.
 */
export function renameFile(commit: FileTitleCommit): Promise<string | undefined> {
  const projectId = getWorkspace()?.projectId
  const result = renames.run(async () => {
    // Its project was left meanwhile, and its editors with it.
    if (getWorkspace()?.projectId !== projectId) return undefined
    const filePath = renamedTo.get(commit.target.filePath) ?? commit.target.filePath
    return withInHand([filePath], () => rename({ ...commit, target: { filePath, kind: 'file' } }))
  })
  void result.then(() => {
    if (renames.isEmpty) renamedTo.clear()
  })
  return result
}

async function rename(commit: FileTitleCommit): Promise<string | undefined> {
  const { operationId, target } = commit
  let release: (() => void) | undefined
  try {
    const workspace = getWorkspace()
    if (!workspace) throw new Error('No workspace folder is available for this rename.')
    if (fileTypeFromName(target.filePath) === 'table') {
      // The table itself bears the name too, and writes it before it is held.
      dispatchTitleDraftEvent('corvana:workspace-title-draft', { operationId, target, title: commit.title })
    }
    release = await holdFileEditors([target.filePath], workspace.tabs)
    const renamed = await renameOnDisk(workspace, commit)
    if (renamed.status === 'completed') {
      follow(workspace.projectId, commit, renamed)
      return undefined
    }
    clearTitleDraft(target)
    sendWindowEvent('corvana:workspace-title-conflict', commit)
    return tell(operationId, NAME_EXISTS_MESSAGE)
  } catch (failure) {
    console.warn('Failed to rename a file.', failure)
    const error =
      (failure instanceof Error && failure.message) || 'This name could not be saved. Please try again.'
    dispatchTitleDraftEvent('corvana:workspace-title-cancel', { error, operationId, target })
    return tell(operationId, error)
  } finally {
    release?.()
  }
}

/** Whoever numbers its edits is still there to show what went wrong. */
function tell(operationId: number | undefined, message: string): string {
  if (operationId === undefined) toast.error('The file was not renamed', { description: message })
  return message
}

async function renameOnDisk({ rootPath }: OpenWorkspace, commit: FileTitleCommit) {
  const { preserveEmptyTitle, target, title } = commit
  const { filePath: entryPath } = target
  const fileType = fileTypeFromName(entryPath)
  if (fileType === 'document') {
    return ipc.client.workspace.renameWorkspaceDocument({ entryPath, preserveEmptyTitle, rootPath, title })
  }
  const name = validateNameForType(fileType, title)
  return ipc.client.workspace.renameWorkspaceEntry({ entryPath, name, rootPath })
}

/** Everything that shows the file goes on with it under its new name. */
function follow(
  projectId: string,
  { operationId, preserveEmptyTitle, target, title: committed }: FileTitleCommit,
  renamed: { entryPath: string; name: string; title?: string },
): void {
  const { filePath: oldPath } = target
  const { entryPath: newPath, name } = renamed
  renamedTo.set(oldPath, newPath).delete(newPath)
  const newTarget = { filePath: newPath, kind: 'file' } as const
  moveTitleDraft(target, newTarget)
  const rename = (tabs: WorkspaceTab[]) =>
    tabs.map(tab =>
      tab.filePath === oldPath
        ? syncTaskKindWithFile({ ...tab, filePath: newPath, title: name }, fileTypeFromName(newPath))
        : tab,
    )
  // A closed Task may come back, and would find nothing under the old name.
  updateWorkspace(projectId, ({ closedDrafts, tabs }) => ({
    closedDrafts: changeClosedTasks(closedDrafts, rename),
    tabs: rename(tabs),
  }))
  settleTitleDraft(newTarget, committed)
  const detail: WindowEvents['corvana:workspace-file-renamed'] = {
    name,
    newPath,
    oldPath,
    operationId,
    title: renamed.title ?? name,
  }
  if (renamed.title !== undefined) detail.preserveEmptyTitle = preserveEmptyTitle
  sendWindowEvent('corvana:workspace-entry-moved', { newPath, oldPath })
  sendWindowEvent('corvana:workspace-file-renamed', detail)
  const search = currentCanvasSearch()
  if (search.previewFilePath === oldPath) {
    showCanvas({ ...search, previewFilePath: newPath, previewTitle: name })
  }
}
