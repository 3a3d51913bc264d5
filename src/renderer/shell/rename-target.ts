import { setGroupTitle } from '../../shared/tasks/task-groups.ts'
import { findTask, renameTask } from '../../shared/tasks/task-model.ts'
import { clearTitleDraft } from '../sidebar/title-drafts.ts'
import { trackContentEdited, trackTaskMetadataEdit } from './analytics.ts'
import { sendWindowEvent, type TitleCommit } from './window-events.ts'
import { saveWorkspace } from './workspace-saving.ts'
import { getWorkspace, updateWorkspace, wakeTasks } from './workspace-store.ts'

/** Gives a Task or group the title that an editor committed, and ends what was typed in every view. */
export async function renameTarget({ preserveEmptyTitle, target, title: typed }: TitleCommit): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace || target.kind === 'file') return
  const { projectId } = workspace
  const title = typed.trim()
  if (target.kind === 'group') {
    if (title)
      updateWorkspace(projectId, ({ groups }) => ({ groups: setGroupTitle(groups, target.id, title) }))
    if (title) trackContentEdited('group', target.id, { origin: 'user' }, 'metadata')
  } else {
    const tab = findTask(workspace.tabs, target.id)
    if (tab && (title || tab.kind === 'browser')) {
      updateWorkspace(projectId, ({ tabs }) => ({ tabs: renameTask(tabs, target.id, title) }))
      trackTaskMetadataEdit(tab)
      if (tab.kind === 'document' && !tab.filePath) {
        // The note's heading is its title too. Unmounted, it would bring its old one back when it opens.
        wakeTasks(projectId, [tab.id])
        const applied = { preserveEmptyTitle, tabId: tab.id, title }
        sendWindowEvent('corvana:workspace-session-document-title-applied', applied)
      }
    }
  }
  // Stored and typed text may differ by a blank, and the draft would then hide every later title.
  clearTitleDraft(target)
  await saveWorkspace()
}
