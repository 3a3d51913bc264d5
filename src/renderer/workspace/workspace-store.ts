import { groupOfTask, normalizeTaskGroups } from '../../shared/tasks/task-groups.ts'
import { findTask, normalizeProjectTasks } from '../../shared/tasks/task-model.ts'
import type { ClosedDraft, TaskGroup, WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import { workspaceSidebarSectionOf } from './canvas-search.ts'

/** What a change of the open project is saved for. */
interface StoredWorkspace {
  readonly projectId: string
  readonly rootPath: string
  readonly tabs: WorkspaceTab[]
  readonly groups: TaskGroup[]
  readonly closedDrafts: ClosedDraft[]
  readonly layout: Record<string, unknown>
  readonly activeTabId: string | null
  /** The group that is selected while no Task is. */
  readonly activeGroupId?: string
}

/** Whoever adds a field to what is stored is told by the compiler to name it here. */
const STORED_FIELDS = Object.keys({
  activeGroupId: true,
  activeTabId: true,
  closedDrafts: true,
  groups: true,
  layout: true,
  projectId: true,
  rootPath: true,
  tabs: true,
} satisfies Record<keyof StoredWorkspace, true>) as (keyof StoredWorkspace)[]

/**
 * The open project as this window works with it. The workspace shell writes it, everyone reads it.
 *
 * A project is here only with its whole record: saving a list deletes the data of every Task that the list no
 * longer names, so a list that was not fully loaded must not exist.
 */
export interface OpenWorkspace extends StoredWorkspace {
  /** The record as this window last read or saved it. What differs from it was changed here, the rest others may change. */
  readonly stored?: WorkspaceRecord
  readonly expandedGroupIds: ReadonlySet<string>
  /**
   * The Tasks whose surfaces are mounted. A surface mounts when it is first needed and then stays, so that a
   * project of hundreds of Tasks opens at once and no shell starts for a terminal that was never shown.
   */
  readonly awakeTabIds: ReadonlySet<string>
  /** The Pinned block of the sidebar shows its rows. */
  readonly pinnedOpen: boolean
  /** What is chosen in the sidebar, beside the Task that was shown then: showing another one ends the choice. */
  readonly selection: { nodeIds: readonly string[]; besideTabId: string | null }
  /** The row that has to enter renaming. */
  readonly renameRequest?: { kind: 'group' | 'tab'; id: string }
}

/** Null when no project is open, undefined while the last one is being restored. */
const store = new ValueStore<OpenWorkspace | null | undefined>(undefined)

/** The open project as it was when something was last changed that has to be saved. What was only read isn't here. */
export const editedWorkspace = new ValueStore<OpenWorkspace | undefined>(undefined)
/** The same for what Tasks tell of themselves, such as the titles of web pages: some change all the time. */
export const notedWorkspace = new ValueStore<OpenWorkspace | undefined>(undefined)

export const getWorkspace = store.get
export const subscribeWorkspace = store.subscribe

/** The open project, only if it is still the one that the caller started with. */
export function getWorkspaceOf(projectId: string): OpenWorkspace | undefined {
  const workspace = store.get()
  return workspace?.projectId === projectId ? workspace : undefined
}

export function workspaceFromRecord(
  projectId: string,
  rootPath: string,
  record: WorkspaceRecord | null | undefined,
): OpenWorkspace {
  const tabs = normalizeProjectTasks(record?.tabs, projectId)
  const showsFiles = workspaceSidebarSectionOf(record?.layout) === 'files'
  const activeTabId = (!showsFiles && findTask(tabs, record?.activeTabId)?.id) || null
  const groups = normalizeTaskGroups(tabs, record?.groups)
  const shownGroup = activeTabId === null ? undefined : groupOfTask(groups, activeTabId)
  return {
    projectId,
    rootPath,
    tabs,
    groups,
    closedDrafts: record?.closedDrafts ?? [],
    layout: record?.layout ?? {},
    activeTabId,
    activeGroupId: activeTabId === null ? record?.activeGroupId : undefined,
    // The shown Task's row can be seen, as after choosing it.
    expandedGroupIds: new Set(shownGroup && [shownGroup.id]),
    awakeTabIds: new Set(),
    pinnedOpen: true,
    selection: { nodeIds: [], besideTabId: null },
    stored: record ?? undefined,
  }
}

/** Replaces the open project by one that was read, or by none. */
export function showWorkspace(workspace: OpenWorkspace | null): void {
  store.set(workspace)
}

function withChanges(workspace: OpenWorkspace, changes: Partial<OpenWorkspace>): OpenWorkspace {
  const fields = Object.keys(changes) as (keyof OpenWorkspace)[]
  return fields.some(field => changes[field] !== workspace[field]) ? { ...workspace, ...changes } : workspace
}

/**
 * Changes the open project, if it still is the given one. Answers whether it was. What is stored of it saves itself, see
 * `workspaceSaved`.
 */
export function updateWorkspace(
  projectId: string,
  change: (workspace: OpenWorkspace) => Partial<OpenWorkspace>,
  changes = editedWorkspace,
): boolean {
  const workspace = getWorkspaceOf(projectId)
  if (!workspace) return false
  const changed = withChanges(workspace, change(workspace))
  // First: who hears of the change may change the project again, or leave it.
  if (STORED_FIELDS.some(field => changed[field] !== workspace[field])) changes.set(changed)
  store.set(changed)
  return true
}

const RECORD_LISTS = ['closedDrafts', 'groups', 'layout', 'tabs'] as const

/**
 * Takes over the lists of a record that was read while `before` was open. What was changed here meanwhile is newer, and
 * what the window shows stays.
 */
export function takeOverRecord(before: OpenWorkspace, record: WorkspaceRecord): void {
  const workspace = getWorkspaceOf(before.projectId)
  if (!workspace || RECORD_LISTS.some(list => workspace[list] !== before[list])) return
  const read = workspaceFromRecord(workspace.projectId, workspace.rootPath, record)
  const { closedDrafts, groups, layout, stored, tabs } = read
  store.set({ ...workspace, closedDrafts, groups, layout, stored, tabs })
}

/** Mounts the surfaces of these Tasks. */
export function wakeTasks(projectId: string, tabIds: readonly string[]): void {
  updateWorkspace(projectId, ({ awakeTabIds }) =>
    tabIds.every(id => awakeTabIds.has(id)) ? {} : { awakeTabIds: new Set([...awakeTabIds, ...tabIds]) },
  )
}

export function setGroupExpanded(projectId: string, groupId: string, expanded: boolean): void {
  updateWorkspace(projectId, ({ expandedGroupIds }) => {
    if (expandedGroupIds.has(groupId) === expanded) return {}
    const next = new Set(expandedGroupIds)
    if (expanded) next.add(groupId)
    else next.delete(groupId)
    return { expandedGroupIds: next }
  })
}

/** The row has entered renaming and left it again. */
export function clearRenameRequest(target: { kind: 'group' | 'tab'; id: string }): void {
  const workspace = store.get()
  const request = workspace?.renameRequest
  if (!workspace || request?.kind !== target.kind || request.id !== target.id) return
  updateWorkspace(workspace.projectId, () => ({ renameRequest: undefined }))
}

/** Reads from the open project; the component is drawn again only when what it reads changes, see `useStoreValue`. */
export function useWorkspace<Selected>(
  select: (workspace: OpenWorkspace | null | undefined) => Selected,
  isSame?: (a: Selected, b: Selected) => boolean,
): Selected {
  return useStoreValue(store, select, isSame)
}
