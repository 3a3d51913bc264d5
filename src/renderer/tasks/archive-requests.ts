import type { ArchivedAgentTab } from '../../shared/conversation.ts'
import { isUnsavedDraftTask } from '../../shared/tasks/task-model.ts'
import { type ClosedDraft, closedDraftTabs } from '../../shared/workspace-record.ts'
import { contentObjectOf, trackContentDeleted } from '../base/analytics.ts'
import { sendWindowEvent } from '../base/window-events.ts'

/*
 * What the archive asks of the workspace that is open. Each answers false when the project isn't open: its stored
 * record can then be changed directly, which would be overwritten otherwise.
 */

export async function dispatchClosedDraftArchiveRequest(request: {
  action: 'delete' | 'restore'
  draft: ClosedDraft
  projectId: string
}): Promise<boolean> {
  const handlers: (() => Promise<unknown>)[] = []
  sendWindowEvent('corvana:workspace-closed-draft-archive-request', { ...request, handlers })
  return runOnly(handlers, 'More than one workspace accepted the Archive request.')
}

export async function dispatchAgentArchiveRestoreRequest(request: {
  archive: ArchivedAgentTab
  projectId: string
  restoreConversation: () => Promise<unknown>
}): Promise<boolean> {
  const restorations: (() => Promise<unknown>)[] = []
  sendWindowEvent('corvana:workspace-agent-archive-restore-request', { ...request, restorations })
  return runOnly(restorations, 'More than one workspace accepted the restore.')
}

async function runOnly(accepted: readonly (() => Promise<unknown>)[], tooMany: string): Promise<boolean> {
  if (accepted.length > 1) throw new Error(tooMany)
  await accepted[0]?.()
  return accepted.length === 1
}

/** For a closed Task or group that was deleted for good. */
export function trackClosedDraftContentDeleted(draft: ClosedDraft): void {
  for (const tab of closedDraftTabs(draft).filter(isUnsavedDraftTask)) {
    const content = contentObjectOf(tab.kind)
    if (content) trackContentDeleted(content, 'user', tab.id)
  }
}
