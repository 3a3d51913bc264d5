import { closedDraftTabs, type WorkspaceRecord, type WorkspaceTab } from '../../shared/workspace-record.ts'
import { hasNativeFile } from './asset-references.ts'

export interface TaskChanges {
  /** Tasks that are neither open nor restorable any more: their data goes. */
  removed: WorkspaceTab[]
  /** Open Tasks that show another session asset than before, or none any more. */
  withOtherSessionAsset: WorkspaceTab[]
  /** Workspace files whose citations must be read again, because a Task began or ceased to show them. */
  files: string[]
}

/** What a save of the workspace record means for the data and the assets of its Tasks. */
export function taskChanges(previous: WorkspaceRecord | undefined, next: WorkspaceRecord): TaskChanges {
  const open = next.tabs ?? []
  const kept = new Set([...open, ...restorableTabs(next)].map(tab => tab.id))
  const previousOpen = new Map(previous?.tabs?.map(tab => [tab.id, tab]))
  const known = new Map(
    [...(previous ? restorableTabs(previous) : []), ...previousOpen.values()].map(tab => [tab.id, tab]),
  )

  const removed = [...known.values()].filter(tab => !kept.has(tab.id))
  const files = new Set(removed.filter(hasNativeFile).map(tab => tab.filePath))
  const withOtherSessionAsset: WorkspaceTab[] = []
  for (const tab of open) {
    const before = previousOpen.get(tab.id)
    if (before?.sessionAsset?.assetRef !== tab.sessionAsset?.assetRef) withOtherSessionAsset.push(tab)
    if (before?.filePath === tab.filePath) continue
    for (const task of [before, tab]) if (task && hasNativeFile(task)) files.add(task.filePath)
  }
  return { files: [...files], removed, withOtherSessionAsset }
}

function restorableTabs(record: WorkspaceRecord): WorkspaceTab[] {
  return (record.closedDrafts ?? []).flatMap(closedDraftTabs)
}
