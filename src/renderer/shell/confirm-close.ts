import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'

/** Asks in the confirmation window. True when the user agrees. */
export async function confirmed(request: WorkspaceCloseDialogRequest): Promise<boolean> {
  return (await window.browser.openWorkspaceCloseDialog(request)) === 'delete'
}
