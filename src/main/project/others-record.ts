import { mergeRecords } from '../../shared/tasks/merge-records.ts'
import { closedDraftTabs, type WorkspaceRecord } from '../../shared/workspace-record.ts'
import { rebaseFilePaths, type StoredWorkspaceRecord } from './stored-workspace.ts'
import { tabsWithData } from './tab-data.ts'

/**
 * The stored record as others left it, for a window that goes on from `base`. A Task that they have deleted for good, but
 * that was written to since, is still there.
 */
export async function othersRecord(
  stored: StoredWorkspaceRecord,
  workspacePath: string,
  base: WorkspaceRecord,
): Promise<WorkspaceRecord> {
  const record = rebaseFilePaths(stored, undefined, workspacePath)
  const { closedDrafts = [], tabs = [] } = record
  const present = new Set([...tabs, ...closedDrafts.flatMap(closedDraftTabs)].map(tab => tab.id))
  const deleted = base.tabs?.filter(tab => !present.has(tab.id)) ?? []
  if (deleted.length === 0) return record
  return { ...record, tabs: [...tabs, ...(await tabsWithData(workspacePath, deleted))] }
}

/**
 * The same for a window that wants to show it, or null when nothing is new. The window gives each Task its data file, so
 * a new one whose data a synchronised folder hasn't brought yet has to wait.
 */
export async function othersChanges(
  stored: StoredWorkspaceRecord,
  workspacePath: string,
  base: WorkspaceRecord,
): Promise<WorkspaceRecord | null> {
  const record = await othersRecord(stored, workspacePath, base)
  const { tabs = [] } = record
  const known = new Set(base.tabs?.map(tab => tab.id))
  const ready = new Set(await tabsWithData(workspacePath, tabs))
  const theirs = { ...record, tabs: tabs.filter(tab => known.has(tab.id) || ready.has(tab)) }
  return mergeRecords(base, base, theirs) === base ? null : theirs
}
