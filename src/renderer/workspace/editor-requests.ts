import { disposeAll } from '../../shared/disposers.ts'
import { isUntouchedDocument } from '../../shared/document/index.ts'
import { LAST_SAVES_PATIENCE_MS } from '../../shared/last-saves.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import { isUnsavedDraftTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent, type WindowEvents } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'

/** What the shell asks of open editors, without knowing them: each answers for its own Task or file. */

/** Waits until every open editor of a Task or file has written its pending changes. Fails when one can't. */
export async function flushTaskData(
  owner: { tabId: string } | { filePath: string },
  isMove = false,
): Promise<void> {
  const flushes: (() => Promise<unknown>)[] = []
  sendWindowEvent('corvana:workspace-tab-flush-request', { ...owner, flushes, isMove })
  await Promise.all(flushes.map(flush => flush()))
}

/** The same for every editor that has a file open, as a Task or in a preview. */
export async function flushFileEditors(
  filePath: string,
  tabs: readonly WorkspaceTab[],
  isMove = false,
): Promise<void> {
  const tasks = tabs.filter(tab => tab.filePath === filePath)
  await Promise.all([
    flushTaskData({ filePath }, isMove),
    ...tasks.map(({ id }) => flushTaskData({ tabId: id }, isMove)),
  ])
}

/**
 * Lets every open editor of these files write, and holds their saves until the answered function is called: one that
 * came while a file is renamed or moved would bring the old file back. Fails when an editor can't write.
 */
export async function holdFileEditors(
  filePaths: readonly string[],
  tabs: readonly WorkspaceTab[],
): Promise<() => void> {
  await Promise.all(filePaths.map(filePath => flushFileEditors(filePath, tabs, true)))
  const renameStarts: (() => Promise<unknown>)[] = []
  const renameEnds: (() => void)[] = []
  for (const filePath of filePaths)
    sendWindowEvent('corvana:workspace-document-title-flush', { filePath, renameEnds, renameStarts })
  const release = () => disposeAll(renameEnds)
  const held = await Promise.allSettled(renameStarts.map(start => start()))
  const failure = held.find(result => result.status === 'rejected')
  if (!failure) return release
  release()
  throw failure.reason
}

/** Whoever names none asks every open editor. */
interface EditorOwner {
  filePath?: string
  tabId?: string
}

/** The Task or file whose open editor holds changes that it can't save by itself. */
function findUnsavable(asked: EditorOwner & { isOverdue?: boolean }): WorkspaceTab | undefined {
  const detail: WindowEvents['corvana:workspace-document-close-guard-request'] = { ...asked }
  sendWindowEvent('corvana:workspace-document-close-guard-request', detail)
  return detail.blocked
}

export function hasUnsavableChanges(owner: EditorOwner): boolean {
  return findUnsavable(owner) !== undefined
}

/** All open editors write what they can, and whoever else is named. False where that takes too long. */
export async function saveOpenEditors(others: readonly (() => Promise<unknown>)[] = []): Promise<boolean> {
  const flushes = [...others]
  sendWindowEvent('corvana:workspace-tab-flush-request', { flushes })
  return settlesWithin(Promise.allSettled(flushes.map(flush => flush())), LAST_SAVES_PATIENCE_MS)
}

/** Before their project is left, all open editors write. Answers the one that can't, which then stands in the way. */
export async function requestFocusUnsaved(): Promise<WorkspaceTab | undefined> {
  const isOverdue = !(await saveOpenEditors())
  const unsaved = findUnsavable({ isOverdue })
  if (unsaved) focusUnsavable({ filePath: unsaved.filePath, tabId: unsaved.id })
  return unsaved
}

/** The same before something is closed: the editor takes the focus and says so. */
export function requestFocusFileTask(owner: EditorOwner): boolean {
  if (!hasUnsavableChanges(owner)) return false
  focusUnsavable(owner)
  return true
}

function focusUnsavable(owner: EditorOwner): void {
  sendWindowEvent('corvana:workspace-document-conflict-focus', { ...owner })
  toast.error('Some changes are not saved yet', { description: 'Closing now would lose them.' })
}

/** Undefined when no open editor knows. */
export function queryTaskEmpty(tabId: string): boolean | undefined {
  const detail = { tabId, handled: false, isEmpty: false }
  sendWindowEvent('corvana:workspace-tab-empty-state-request', detail)
  return detail.handled ? detail.isEmpty : undefined
}

export async function isDraftTaskEmpty(tab: WorkspaceTab): Promise<boolean> {
  if (!isUnsavedDraftTask(tab) || !tab.projectId || tab.sessionAsset) return false
  await flushTaskData({ tabId: tab.id })
  const answer = queryTaskEmpty(tab.id)
  if (answer !== undefined) return answer
  if (tab.kind !== 'document') return false
  const stored = await ipc.client.canvasStorage.readTabData({
    projectId: tab.projectId,
    tabId: tab.id,
    tabKind: 'document',
  })
  return typeof stored?.data !== 'string' || isUntouchedDocument(stored.data, tab.title)
}

/** When in doubt it asks: closing without a question is only for what holds nothing. */
export async function draftNeedsCloseConfirmation(tab: WorkspaceTab): Promise<boolean> {
  if (TASK_KINDS[tab.kind].closesUnasked !== 'when-empty') return true
  try {
    return !(await isDraftTaskEmpty(tab))
  } catch {
    return true
  }
}
