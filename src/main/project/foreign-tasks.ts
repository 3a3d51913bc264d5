import { withForeignTasks } from '../../shared/tasks/foreign-tasks.ts'
import type { WorkspaceRecord } from '../../shared/workspace-record.ts'
import { rebaseFilePaths, type StoredWorkspaceRecord } from './stored-workspace.ts'
import { tabsWithData } from './tab-data.ts'

/**
 * The Tasks of a stored record that the window has never had, as a record of their own. A window that takes them gives
 * each its data file, so one whose data a synchronised folder hasn't brought yet has to wait.
 */
export async function foreignTasksOf(
  record: StoredWorkspaceRecord,
  workspacePath: string,
  shown: ReadonlySet<string>,
): Promise<WorkspaceRecord | null> {
  const tabs = await tabsWithData(workspacePath, record.tabs ?? [])
  const stored = rebaseFilePaths({ ...record, tabs }, undefined, workspacePath)
  const nothing: WorkspaceRecord = { activeTabId: null, layout: {}, schemaVersion: 1 }
  const found = withForeignTasks(nothing, stored, shown)
  return found === nothing ? null : found
}
