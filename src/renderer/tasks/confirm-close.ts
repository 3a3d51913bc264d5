import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'

/** A note may begin with a whole paragraph. A question about a longer name is refused, which reads as "cancel". */
const TITLE_LIMIT = 512

/** Asks in the confirmation window. True when the user agrees. */
export async function confirmed(request: WorkspaceCloseDialogRequest): Promise<boolean> {
  const title = request.title.slice(0, TITLE_LIMIT)
  return (await window.browser.openWorkspaceCloseDialog({ ...request, title })) === 'delete'
}
