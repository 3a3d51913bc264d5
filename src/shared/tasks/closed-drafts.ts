import {
  type ClosedDraft,
  closedDraftKey,
  closedDraftTabs,
  type TabKind,
  type TaskGroup,
  type WorkspaceRecord,
  type WorkspaceTab,
} from '../workspace-record.ts'
import { groupOfTask, moveTaskToGroup } from './task-groups.ts'
import { belongsToProject, hasUniqueTerminalSessionIds, isUnsavedDraftTask } from './task-model.ts'

/** Closed Tasks can be reopened for 30 days; the store deletes their data after that. */
export const CLOSED_DRAFT_TTL_MS = 30 * 24 * 60 * 60 * 1000
/** The most entries that one workspace record keeps; the newest stay. */
export const CLOSED_DRAFT_HISTORY_LIMIT = 1000

const GONE_MESSAGE = 'This closed Task has expired or is no longer available.'

export function closedDraftTimes(now = Date.now()): Pick<ClosedDraft, 'closedAt' | 'expiresAt'> {
  return {
    closedAt: new Date(now).toISOString(),
    expiresAt: new Date(now + CLOSED_DRAFT_TTL_MS).toISOString(),
  }
}

/** The earlier drafts without those that hold one of these Tasks: a Task is closed once. */
export function withoutDraftsOf(drafts: readonly ClosedDraft[], tabIds: ReadonlySet<string>): ClosedDraft[] {
  return drafts.filter(draft => !closedDraftTabs(draft).some(tab => tabIds.has(tab.id)))
}

/** Newest first. */
export function addClosedDrafts(
  added: readonly ClosedDraft[],
  previous: readonly ClosedDraft[],
): ClosedDraft[] {
  const tabIds = new Set(added.flatMap(closedDraftTabs).map(tab => tab.id))
  return [...added, ...withoutDraftsOf(previous, tabIds)].slice(0, CLOSED_DRAFT_HISTORY_LIMIT)
}

/** One draft for each Task being closed, which remembers its group. */
export function recordClosedDrafts({
  closing,
  groups,
  previousDrafts,
  now,
}: {
  closing: readonly WorkspaceTab[]
  groups: readonly TaskGroup[]
  previousDrafts: readonly ClosedDraft[]
  now?: number
}): ClosedDraft[] {
  const times = closedDraftTimes(now)
  const drafts = closing.map(tab => {
    const groupId = groupOfTask(groups, tab.id)?.id
    return groupId === undefined ? { ...times, tab } : { ...times, groupId, tab }
  })
  return addClosedDrafts(drafts, previousDrafts)
}

/** A whole group with those of its Tasks that can come back. */
export function closedGroupDraft(group: TaskGroup, tabs: WorkspaceTab[], now?: number): ClosedDraft {
  return {
    ...closedDraftTimes(now),
    groupSnapshot: { ...group, tabIds: group.tabIds.filter(id => tabs.some(tab => tab.id === id)) },
    tabs,
  }
}

export function isClosedDraftExpired(draft: ClosedDraft, now = Date.now()): boolean {
  return !(Date.parse(draft.expiresAt) > now)
}

export function unexpiredClosedDrafts(drafts: readonly ClosedDraft[], now = Date.now()): ClosedDraft[] {
  return drafts.filter(draft => !isClosedDraftExpired(draft, now))
}

export interface RestorableDraftRow {
  closedAt: string
  draft: ClosedDraft
  expiresAt: string
  kind: TabKind
  memberCount: number
  title: string
}

/** What the archive lists: closed Tasks whose content lives nowhere else. */
export function listRestorableClosedDrafts(drafts: readonly ClosedDraft[]): RestorableDraftRow[] {
  return drafts
    .flatMap(draft => {
      const tabs = closedDraftTabs(draft)
      const content = tabs.find(isUnsavedDraftTask)
      if (!content) return []
      const { closedAt, expiresAt, groupSnapshot } = draft
      const title = groupSnapshot?.title ?? content.title
      return { closedAt, draft, expiresAt, kind: content.kind, memberCount: tabs.length, title }
    })
    .sort((a, b) => (a.closedAt < b.closedAt ? 1 : a.closedAt > b.closedAt ? -1 : 0))
}

export function findRestorableClosedDraft(
  draft: ClosedDraft,
  stored: readonly ClosedDraft[],
  now = Date.now(),
): ClosedDraft {
  const key = closedDraftKey(draft)
  const found = stored.find(other => closedDraftKey(other) === key)
  if (!found || isClosedDraftExpired(found, now)) throw new Error(GONE_MESSAGE)
  return found
}

/**
 * Deletes a draft for good, which the store does with expired ones. One that is only left out would come back: the store
 * takes it for another instance's, of which this window doesn't know.
 */
export function withDraftDeleted(
  draft: ClosedDraft,
  drafts: readonly ClosedDraft[],
  now = Date.now(),
): ClosedDraft[] {
  const key = closedDraftKey(draft)
  const deleted = { ...draft, expiresAt: new Date(now).toISOString() }
  return [...drafts.filter(other => closedDraftKey(other) !== key), deleted]
}

export interface RestoredDraft {
  closedDrafts: ClosedDraft[]
  groups: TaskGroup[]
  tabs: WorkspaceTab[]
  /** None when every Task of the draft is open already. */
  restoredTabId?: string
}

/**
 * Puts a draft's Tasks back, a group with its members and a single Task into its former group. Undefined when two
 * terminals would then share a shell: reopening changes nothing in that case.
 */
export function reopenClosedDraft(
  draft: ClosedDraft,
  projectId: string,
  space: { closedDrafts: readonly ClosedDraft[]; groups: TaskGroup[]; tabs: WorkspaceTab[] },
): RestoredDraft | undefined {
  const open = new Set(space.tabs.map(tab => tab.id))
  const restored = closedDraftTabs(draft)
    .filter(tab => belongsToProject(tab, projectId) && !open.has(tab.id))
    // Old records leave it out, and without it the Task's data isn't found.
    .map(tab => ({ ...tab, projectId }))
  const tabs = [...space.tabs, ...restored]
  if (!hasUniqueTerminalSessionIds(tabs)) return undefined
  const key = closedDraftKey(draft)
  return {
    closedDrafts: space.closedDrafts.filter(other => closedDraftKey(other) !== key),
    groups: regroup(draft, restored, space.groups),
    tabs,
    restoredTabId: restored[0]?.id,
  }
}

function regroup(draft: ClosedDraft, restored: readonly WorkspaceTab[], groups: TaskGroup[]): TaskGroup[] {
  const ids = restored.map(tab => tab.id)
  const { groupSnapshot } = draft
  if (!groupSnapshot) {
    const formerGroup = groups.some(group => group.id === draft.groupId)
    return formerGroup && ids[0] ? moveTaskToGroup(groups, ids[0], draft.groupId) : groups
  }
  // A group of the same id may have been made again meanwhile; its members stay in it.
  const present = groups.find(group => group.id === groupSnapshot.id)
  const tabIds = [...(present?.tabIds ?? []), ...groupSnapshot.tabIds.filter(id => ids.includes(id))]
  const group = { ...groupSnapshot, tabIds }
  return present ? groups.map(other => (other === present ? group : other)) : [group, ...groups]
}

/** The same over a stored record, for a project that no window has open. */
export function restoreClosedDraft({
  draft,
  projectId,
  workspace,
}: {
  draft: ClosedDraft
  projectId: string
  workspace: WorkspaceRecord
}): { restoredTabId?: string; workspace: WorkspaceRecord } {
  const { closedDrafts = [], groups = [], tabs = [] } = workspace
  const found = findRestorableClosedDraft(draft, closedDrafts)
  const reopened = reopenClosedDraft(found, projectId, { closedDrafts, groups, tabs })
  if (!reopened) throw new Error(GONE_MESSAGE)
  const { restoredTabId, ...changed } = reopened
  return { restoredTabId, workspace: { ...workspace, ...changed } }
}
