import { LAST_SAVES_PATIENCE_MS } from '../../shared/last-saves.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import {
  resolveTaskSidebarOrder,
  unpinGroupedTabs,
  withTaskSidebarOrder,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup, normalizeTaskGroups, setGroupTitle } from '../../shared/tasks/task-groups.ts'
import {
  renameTask,
  storableClosedDrafts,
  storableGroup,
  storableTab,
} from '../../shared/tasks/task-model.ts'
import type { WorkspaceRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { isNewerVersion } from './project-client.ts'
import { subscribeTitleDrafts, typedTitle } from './title-drafts.ts'
import {
  editedWorkspace,
  getWorkspace,
  getWorkspaceOf,
  notedWorkspace,
  type OpenWorkspace,
  updateWorkspace,
} from './workspace-store.ts'

/** All writes of workspace records by this window, one after the other. */
const writes = new SerialQueue()

/** Runs a step after all earlier ones, whether they worked or not. */
export function runInSaveChain<Result>(step: () => Promise<Result>): Promise<Result> {
  return writes.run(step)
}

/** A title is stored as it is being typed, or a crash would take it along. A file gets its name only at the end. */
function withTypedTitles({ groups, tabs }: OpenWorkspace): Pick<OpenWorkspace, 'groups' | 'tabs'> {
  const typed = { groups, tabs }
  for (const { id } of groups) {
    const title = typedTitle({ id, kind: 'group' })
    if (title) typed.groups = setGroupTitle(typed.groups, id, title)
  }
  for (const { id } of tabs) {
    const title = typedTitle({ id, kind: 'tab' })
    if (title) typed.tabs = renameTask(typed.tabs, id, title)
  }
  return typed
}

/** The record as it goes to disk, with what older or foreign data could have broken put right. */
export function recordOfWorkspace(workspace: OpenWorkspace): WorkspaceRecord {
  const titled = withTypedTitles(workspace)
  const groups = normalizeTaskGroups(titled.tabs, titled.groups).map(storableGroup)
  const tabs = unpinGroupedTabs(titled.tabs, groups).map(storableTab)
  const order = resolveTaskSidebarOrder({ groups, layout: workspace.layout, tabs })
  const activeGroup =
    workspace.activeTabId === null ? findTaskGroup(groups, workspace.activeGroupId) : undefined
  const record: WorkspaceRecord = {
    schemaVersion: 1,
    activeTabId: workspace.activeTabId,
    groups,
    layout: withTaskSidebarOrder(workspace.layout, order),
    tabs,
  }
  if (activeGroup) record.activeGroupId = activeGroup.id
  if (workspace.closedDrafts.length > 0) record.closedDrafts = storableClosedDrafts(workspace.closedDrafts)
  return record
}

/** Answers the record that is stored now: what the window goes on with stands on it. */
export async function writeWorkspace(workspace: OpenWorkspace): Promise<WorkspaceRecord> {
  const { projectId, stored: base } = workspace
  const stored = recordOfWorkspace(workspace)
  await ipc.client.canvasStorage.saveWorkspace({ base, projectId, workspace: stored })
  updateWorkspace(projectId, () => ({ stored }))
  const waiting = unsaved.get(projectId)
  if (waiting) unsaved.set(projectId, { ...waiting, stored })
  return stored
}

const SAVE_TOAST_ID = 'workspace-save'

/** The projects that still have to be written, each as it was when it was last open and changed. */
const unsaved = new Map<string, OpenWorkspace>()

/** An open project is written as it is by now: a step before this one may have changed it. */
function newest(workspace: OpenWorkspace): OpenWorkspace {
  return getWorkspaceOf(workspace.projectId) ?? workspace
}

/** The last attempt to save failed: what is in `unsaved` then exists in this window only. */
let failed = false

/** What is on its way to the disk, which may take its time. */
let underWay: OpenWorkspace | undefined

/** What was last changed in a project and isn't saved yet. It is newer than the stored record. */
export function unsavedWorkspace(projectId: string): OpenWorkspace | undefined {
  return unsaved.get(projectId) ?? (underWay?.projectId === projectId ? underWay : undefined)
}

/** Then the disk may have room again, or the folder may be back, and nobody needs to change something for it. */
const RETRY_MS = 15_000

let retry: ReturnType<typeof setTimeout> | undefined

async function writeUnsaved(isRetry = false): Promise<void> {
  clearTimeout(retry)
  if (unsaved.size > 0) lastWriteAt = performance.now()
  let anyFailed = false
  for (const projectId of [...unsaved.keys()]) {
    const workspace = newest(unsaved.get(projectId)!)
    unsaved.delete(projectId)
    underWay = workspace
    try {
      await writeWorkspace(workspace)
    } catch (error) {
      console.warn('Failed to save project workspace tabs.', error)
      anyFailed = true
      if (!unsaved.has(projectId)) unsaved.set(projectId, workspace)
      // One that was left was told about when it was open, and its folder may never come back.
      if (isRetry || getWorkspace()?.projectId !== projectId) continue
      toast.error("Your latest changes to the Tasks weren't saved", {
        id: SAVE_TOAST_ID,
        description: isNewerVersion(error) ? error.message : 'They are saved as soon as that is possible.',
        duration: 10_000,
      })
    } finally {
      underWay = undefined
    }
  }
  failed = anyFailed
  if (failed) retry = setTimeout(() => void runInSaveChain(() => writeUnsaved(true)), RETRY_MS)
  else toast.dismiss(SAVE_TOAST_ID)
}

/** A change after a quiet time is written at once; those that follow it closely are written together. */
const WRITE_PAUSE_MS = 200
const TYPING_PAUSE_MS = 1000
/** What Tasks tell of themselves may wait longer, and costs no more writes than this. */
const NOTE_PAUSE_MS = 5000

let lastWriteAt = Number.NEGATIVE_INFINITY
let timer: ReturnType<typeof setTimeout> | undefined
let dueAt = Number.POSITIVE_INFINITY

function saveAfterPause(pause: number): void {
  const wanted = Math.max(performance.now(), lastWriteAt + pause)
  if (wanted >= dueAt) return
  clearTimeout(timer)
  dueAt = wanted
  timer = setTimeout(workspaceSaved, wanted - performance.now())
}

/**
 * Has a project written with the next save, as it is by then. Changes of the open project come here by themselves: only
 * who wrote a record of their own and then failed has to say that it no longer holds.
 */
export function markUnsaved(workspace: OpenWorkspace, pause = WRITE_PAUSE_MS): void {
  unsaved.set(workspace.projectId, workspace)
  saveAfterPause(pause)
}

// The project's folder was away and is back.
onWindowEvent('corvana:workspace-sync', ({ requiresFullRefresh }) => {
  // A write that is still under way may have met the missing folder, and tells so only after this.
  if (requiresFullRefresh)
    void runInSaveChain(async () => {
      if (failed) await writeUnsaved(true)
    })
})

// For as long as the page lives: no change may find nobody listening.
editedWorkspace.subscribe(() => markUnsaved(editedWorkspace.get()!))
notedWorkspace.subscribe(() => markUnsaved(notedWorkspace.get()!, NOTE_PAUSE_MS))
subscribeTitleDrafts(() => {
  const workspace = getWorkspace()
  if (workspace) markUnsaved(workspace, TYPING_PAUSE_MS)
})

/**
 * Saves all changes now and waits until everything that can be saved is. A failure is told to the user once; what was not
 * saved stays noted and goes with the next save, whichever project is open by then.
 */
export function workspaceSaved(): Promise<void> {
  clearTimeout(timer)
  dueAt = Number.POSITIVE_INFINITY
  return runInSaveChain(() => writeUnsaved())
}

/** The same before the open workspace is left. A drive that has gone keeps nobody there: it answers false. */
export function workspaceSavedOrLate(): Promise<boolean> {
  return settlesWithin(workspaceSaved(), LAST_SAVES_PATIENCE_MS)
}

/** A change of the Tasks stands only here, also while it is being saved. */
export const isWorkspaceUnsaved = (): boolean => unsaved.size > 0 || underWay !== undefined

/** Sees to it that closing the window loses nothing: what waits is sent at once, what can't be saved is asked about. */
export function guardUnsavedWorkspace(): () => void {
  const send = () => {
    for (const workspace of unsaved.values()) writeWorkspace(newest(workspace)).catch(() => undefined)
  }
  const ask = (event: BeforeUnloadEvent) => {
    // A call takes a moment to leave the page, and after `pagehide` there may be none left.
    send()
    if (failed) event.preventDefault()
  }
  window.addEventListener('beforeunload', ask)
  window.addEventListener('pagehide', send)
  return () => {
    window.removeEventListener('beforeunload', ask)
    window.removeEventListener('pagehide', send)
  }
}
