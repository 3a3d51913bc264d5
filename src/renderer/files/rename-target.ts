import { withStoredTitle } from '../../shared/tasks/stored-title.ts'
import { setGroupTitle } from '../../shared/tasks/task-groups.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import { findTask, renameTask } from '../../shared/tasks/task-model.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import { trackContentEdited, trackTaskMetadataEdit } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent, type TitleCommit, type WindowEvents } from '../base/window-events.ts'
import { clearTitleDraft } from '../workspace/title-drafts.ts'
import { workspaceSaved } from '../workspace/workspace-saving.ts'
import { getWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { type FileTitleCommit, renameFile } from './rename-file.ts'

/**
 * Gives a Task, group or file the title that an editor committed, and ends what was typed in every view. Answers why a
 * file could not be renamed.
 */
export async function renameTarget(commit: TitleCommit): Promise<string | undefined> {
  const { preserveEmptyTitle, target } = commit
  const title = commit.title.trim()
  const workspace = getWorkspace()
  if (target.kind === 'file') {
    return title ? renameFile({ ...commit, target, title } satisfies FileTitleCommit) : undefined
  }
  if (!workspace) return undefined
  const { projectId } = workspace
  let retitled: Promise<void> | undefined
  if (target.kind === 'group') {
    if (title) {
      updateWorkspace(projectId, ({ groups }) => ({ groups: setGroupTitle(groups, target.id, title) }))
      trackContentEdited('group', target.id, { origin: 'user' }, 'metadata')
    }
  } else {
    const tab = findTask(workspace.tabs, target.id)
    if (tab && (title || tab.kind === 'browser')) {
      updateWorkspace(projectId, ({ tabs }) => ({ tabs: renameTask(tabs, target.id, title) }))
      trackTaskMetadataEdit(tab)
      if (tab.kind === 'document' || tab.kind === 'multi-table') {
        retitled = retitleContent(tab.kind, projectId, { preserveEmptyTitle, tabId: tab.id, title })
      }
    }
  }
  // Stored and typed text may differ by a blank, and the draft would then hide every later title.
  clearTitleDraft(target)
  await Promise.all([workspaceSaved(), retitled])
  return undefined
}

/** The title of a note or a table stands in it, too. Its editor changes it there, or nobody has it open. */
async function retitleContent(
  kind: TabKind,
  projectId: string,
  applied: WindowEvents['corvana:workspace-session-document-title-applied'],
): Promise<void> {
  sendWindowEvent('corvana:workspace-session-document-title-applied', applied)
  if (applied.handled || applied.preserveEmptyTitle) return
  const task = { projectId, tabId: applied.tabId, tabKind: TASK_KINDS[kind].storedAs }
  const stored = await ipc.client.canvasStorage.readTabData(task)
  // One that was never written to takes the Task's title by itself.
  if (!stored) return
  const data = withStoredTitle(kind, stored.data, applied.title)
  await ipc.client.canvasStorage.saveTabData({ ...task, data })
}
