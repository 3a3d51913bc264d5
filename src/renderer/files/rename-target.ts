import { setMarkdownTitle } from '../../shared/document/index.ts'
import { setGroupTitle } from '../../shared/tasks/task-groups.ts'
import { findTask, renameTask } from '../../shared/tasks/task-model.ts'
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
      if (tab.kind === 'document') {
        retitled = retitleNote(projectId, { preserveEmptyTitle, tabId: tab.id, title })
      }
    }
  }
  // Stored and typed text may differ by a blank, and the draft would then hide every later title.
  clearTitleDraft(target)
  await Promise.all([workspaceSaved(), retitled])
  return undefined
}

/** A note's heading is its title too. One that isn't open would bring its old title back when it opens. */
async function retitleNote(
  projectId: string,
  applied: WindowEvents['corvana:workspace-session-document-title-applied'],
): Promise<void> {
  sendWindowEvent('corvana:workspace-session-document-title-applied', applied)
  if (applied.handled || applied.preserveEmptyTitle) return
  const note = { projectId, tabId: applied.tabId, tabKind: 'document' } as const
  const stored = await ipc.client.canvasStorage.readTabData(note)
  // One that was never written to takes the Task's title by itself.
  if (typeof stored?.data !== 'string') return
  await ipc.client.canvasStorage.saveTabData({ ...note, data: setMarkdownTitle(stored.data, applied.title) })
}
