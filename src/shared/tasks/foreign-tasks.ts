import {
  changeClosedTasks,
  closedDraftTabs,
  terminalSessionIds,
  type WorkspaceRecord,
  type WorkspaceTab,
} from '../workspace-record.ts'
import { groupOfTask } from './task-groups.ts'

type TaskLists = Pick<WorkspaceRecord, 'closedDrafts' | 'groups' | 'tabs'>

/** The ids of all Tasks in a record, open or restorable. */
export function taskIdsOf(record: TaskLists): Set<string> {
  const restorable = (record.closedDrafts ?? []).flatMap(closedDraftTabs)
  return new Set([...(record.tabs ?? []), ...restorable].map(tab => tab.id))
}

/**
 * What a window saves, together with the Tasks that somebody else has put into the stored record since the window read
 * it: another instance, or another machine through a synchronised folder. The window never had them (`known` holds
 * all that it ever had), so it can't have closed them.
 */
export function withForeignTasks<Saved extends TaskLists>(
  saved: Saved,
  stored: TaskLists,
  known: ReadonlySet<string>,
): Saved {
  const own = taskIdsOf(saved)
  const ownSessions = new Set(terminalSessionIds(saved.tabs ?? []))
  const isForeign = (tab: WorkspaceTab) =>
    !known.has(tab.id) &&
    !own.has(tab.id) &&
    // Two Tasks with one terminal session make a record that can't be stored.
    !terminalSessionIds([tab]).some(id => ownSessions.has(id))
  // Both have opened the same file in the same place.
  const ownFiles = new Set((saved.tabs ?? []).map(tab => placeOfFile(saved, tab)))
  const isOpen = (tab: WorkspaceTab) => tab.filePath !== undefined && ownFiles.has(placeOfFile(stored, tab))
  const tabs = (stored.tabs ?? []).filter(tab => isForeign(tab) && !isOpen(tab))
  // A group that the other one has closed may hold Tasks that the window still shows.
  const drafts = changeClosedTasks(stored.closedDrafts ?? [], closed => closed.filter(isForeign)).filter(
    draft => closedDraftTabs(draft).length > 0,
  )
  if (tabs.length === 0 && drafts.length === 0) return saved

  const foreignIds = new Set(tabs.map(tab => tab.id))
  const groups = new Map((saved.groups ?? []).map(group => [group.id, group]))
  for (const group of stored.groups ?? []) {
    const members = group.tabIds.filter(id => foreignIds.has(id))
    if (members.length === 0) continue
    const present = groups.get(group.id) ?? { ...group, tabIds: [] }
    groups.set(group.id, { ...present, tabIds: [...present.tabIds, ...members] })
  }
  return {
    ...saved,
    closedDrafts: [...(saved.closedDrafts ?? []), ...drafts],
    groups: [...groups.values()],
    tabs: [...(saved.tabs ?? []), ...tabs],
  }
}

function placeOfFile({ groups = [] }: TaskLists, { filePath, id }: WorkspaceTab): string {
  return JSON.stringify([filePath, groupOfTask(groups, id)?.id])
}
