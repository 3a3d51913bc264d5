import { useCallback, useRef, useSyncExternalStore } from 'react'
import { normalizeTaskGroups } from '../../shared/tasks/task-groups.ts'
import { findTask, normalizeProjectTasks } from '../../shared/tasks/task-model.ts'
import type { ClosedDraft, TaskGroup, WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { workspaceSidebarSectionOf } from './canvas-search.ts'

/**
 * The open project as this window works with it. The workspace shell writes it, everyone reads it.
 *
 * A project is here only with its whole record: saving a list deletes the data of every Task that the list no
 * longer names, so a list that was not fully loaded must not exist.
 */
export interface OpenWorkspace {
  readonly projectId: string
  readonly rootPath: string
  readonly tabs: WorkspaceTab[]
  readonly groups: TaskGroup[]
  readonly closedDrafts: ClosedDraft[]
  readonly layout: Record<string, unknown>
  readonly activeTabId: string | null
  /** The group that is selected while no Task is. */
  readonly activeGroupId?: string

  // Not stored:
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

interface WorkspaceState {
  /** Null when no project is open, undefined while the last one is being restored. */
  readonly workspace: OpenWorkspace | null | undefined
}

let state: WorkspaceState = { workspace: undefined }
const subscribers = new Set<() => void>()

function setState(next: WorkspaceState): void {
  state = next
  for (const subscriber of subscribers) subscriber()
}

export function subscribeWorkspace(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  return () => subscribers.delete(subscriber)
}

export function getWorkspace(): OpenWorkspace | null | undefined {
  return state.workspace
}

/** The open project, only if it is still the one that the caller started with. */
export function getWorkspaceOf(projectId: string): OpenWorkspace | undefined {
  return state.workspace?.projectId === projectId ? state.workspace : undefined
}

export function workspaceFromRecord(
  projectId: string,
  rootPath: string,
  record: WorkspaceRecord | null | undefined,
): OpenWorkspace {
  const tabs = normalizeProjectTasks(record?.tabs, projectId)
  const showsFiles = workspaceSidebarSectionOf(record?.layout) === 'files'
  const activeTabId = (!showsFiles && findTask(tabs, record?.activeTabId)?.id) || null
  return {
    projectId,
    rootPath,
    tabs,
    groups: normalizeTaskGroups(tabs, record?.groups),
    closedDrafts: record?.closedDrafts ?? [],
    layout: record?.layout ?? {},
    activeTabId,
    activeGroupId: activeTabId === null ? record?.activeGroupId : undefined,
    expandedGroupIds: new Set(),
    awakeTabIds: new Set(),
    pinnedOpen: true,
    selection: { nodeIds: [], besideTabId: null },
  }
}

/** Replaces the open project. */
export function showWorkspace(workspace: OpenWorkspace | null): void {
  setState({ workspace })
}

/** Changes the open project, if it still is the given one. Answers whether it was. */
export function updateWorkspace(
  projectId: string,
  change: (workspace: OpenWorkspace) => Partial<OpenWorkspace>,
): boolean {
  const workspace = getWorkspaceOf(projectId)
  if (!workspace) return false
  const changes = change(workspace)
  const changed = (Object.keys(changes) as (keyof OpenWorkspace)[]).some(
    key => changes[key] !== workspace[key],
  )
  if (changed) setState({ workspace: { ...workspace, ...changes } })
  return true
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
  const { workspace } = state
  const request = workspace?.renameRequest
  if (!workspace || request?.kind !== target.kind || request.id !== target.id) return
  updateWorkspace(workspace.projectId, () => ({ renameRequest: undefined }))
}

/**
 * Reads from the open project; the component is drawn again only when what it reads changes. A selector that makes
 * a new list each time needs its own way to tell when that list is the same.
 */
export function useWorkspace<Selected>(
  select: (workspace: OpenWorkspace | null | undefined) => Selected,
  isSame: (a: Selected, b: Selected) => boolean = Object.is,
): Selected {
  const last = useRef<{ value: Selected }>(undefined)
  const read = useCallback(() => {
    const value = select(state.workspace)
    if (!last.current || !isSame(last.current.value, value)) last.current = { value }
    return last.current.value
  }, [select, isSame])
  return useSyncExternalStore(subscribeWorkspace, read)
}
