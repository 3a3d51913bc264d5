import { disposeAll } from '../../shared/disposers.ts'
import { errorMessage } from '../../shared/error-message.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { SaveToFilesRequest, SaveToFilesResult } from '../../shared/window-records.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { lendKeyboard } from '../base/keyboard.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { closeTask } from '../tasks/close-task.ts'
import { flushTaskData, requestFocusFileTask } from '../workspace/editor-requests.ts'
import { titleOnScreen } from '../workspace/title-drafts.ts'
import { workspaceSaved } from '../workspace/workspace-saving.ts'
import { getWorkspace, getWorkspaceOf } from '../workspace/workspace-store.ts'

/** Makes a file of the user's out of what only the project holds: a draft, or something that was imported. */

function requestFor(tab: WorkspaceTab, projectId: string): SaveToFilesRequest | undefined {
  const target = { projectId, tabId: tab.id, title: titleOnScreen(tab) || 'Untitled' }
  if (tab.filePath) return undefined
  if (tab.sessionAsset) {
    return { ...target, fileName: tab.sessionAsset.fileName, fileType: 'session-asset' }
  }
  const fileType = TASK_KINDS[tab.kind].file?.type
  return fileType && { ...target, fileType }
}

/** Asks where to, in a window of its own. */
export async function openSaveToFiles(tabId: string): Promise<void> {
  const workspace = getWorkspace()
  const tab = workspace && findTask(workspace.tabs, tabId)
  if (!tab || !requestFor(tab, workspace.projectId)) return
  try {
    await lendKeyboard(openDialog(tabId, workspace.projectId))
  } catch (error) {
    console.warn('Failed to open Save to Files.', error)
    toast.error('Your latest changes could not be written', {
      description: errorMessage(error, 'Please try again.'),
    })
  }
}

async function openDialog(tabId: string, projectId: string): Promise<void> {
  await flushTaskData({ tabId })
  // The main process looks the Task up in the stored record.
  await workspaceSaved()
  const tab = findTask(getWorkspaceOf(projectId)?.tabs ?? [], tabId)
  const request = tab && requestFor(tab, projectId)
  if (request) await window.browser.openSaveToFilesDialog(request)
}

/** The file takes the draft's place, unless something was written to the draft after it had been saved. */
async function leaveSavedDraft({ projectId, tabId }: SaveToFilesResult): Promise<void> {
  const tab = findTask(getWorkspaceOf(projectId)?.tabs ?? [], tabId)
  const request = tab && requestFor(tab, projectId)
  if (!request) return
  await flushTaskData({ tabId })
  if (requestFocusFileTask({ tabId })) return
  if (request.fileType !== 'session-asset') {
    const { fileType } = request
    const { isSaved } = await ipc.client.workspace.isWorkspaceDraftSaved({ fileType, projectId, tabId })
    if (!isSaved) throw new Error('It has changed since.')
  }
  if (getWorkspaceOf(projectId)) await closeTask(tabId, { retainInHistory: false })
}

export function connectSaveToFiles(): () => void {
  const stops = [
    onWindowEvent('corvana:workspace-save-draft-to-files', ({ tabId }) => void openSaveToFiles(tabId)),
    window.browser.onSaveToFilesCompleted(result => {
      leaveSavedDraft(result).catch(error => {
        console.warn('The draft stays beside its file.', error)
        toast.warning('The file was saved, and the draft stays', {
          description: 'It holds something that the file doesn’t.',
        })
      })
    }),
  ]
  return () => disposeAll(stops)
}
