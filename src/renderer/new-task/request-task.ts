import { sendWindowEvent, type WindowEvents } from '../base/window-events.ts'

/** Asks the workspace for a new Task. It becomes the shown one. */
export function requestNewTaskResource(request: WindowEvents['corvana:workspace-new-task-resource-create']) {
  sendWindowEvent('corvana:workspace-new-task-resource-create', request)
}
