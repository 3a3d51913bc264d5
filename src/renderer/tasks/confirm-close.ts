import { isOfficeTask } from '../../shared/file-types.ts'
import { isDraftableKind, TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import { isUnsavedDraftTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { typingPause } from '../base/typing-pause.ts'
import { draftNeedsCloseConfirmation } from '../workspace/editor-requests.ts'
import { isTerminalRunning } from './running-terminals.ts'

/** A note may begin with a whole paragraph. A question about a longer name is refused, which reads as "cancel". */
const TITLE_LIMIT = 512

/** Asks in the confirmation window. True when the user agrees. */
export async function confirmed(request: WorkspaceCloseDialogRequest, isUnasked = false): Promise<boolean> {
  if (isUnasked) await typingPause()
  const title = request.title.slice(0, TITLE_LIMIT)
  return (await window.browser.openWorkspaceCloseDialog({ ...request, isUnasked, title })) === 'delete'
}

/** What closing a Task asks first. Undefined where no work would end and no content would go. */
export async function closeQuestion(tab: WorkspaceTab): Promise<WorkspaceCloseDialogRequest | undefined> {
  const { filePath, kind, title } = tab
  if (TASK_KINDS[kind].closesUnasked === 'when-exited') {
    return isTerminalRunning(tab) ? { kind: 'terminal', title } : undefined
  }
  if (isUnsavedDraftTask(tab)) {
    const tabKind = isDraftableKind(kind) ? kind : undefined
    return (await draftNeedsCloseConfirmation(tab)) ? { kind: 'session-draft', tabKind, title } : undefined
  }
  return filePath && !isOfficeTask(tab) ? { kind: 'file-tab', title } : undefined
}
