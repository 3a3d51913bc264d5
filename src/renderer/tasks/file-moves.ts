import { isStrictlyInsidePath, lastPathSegment, rebasePath } from '../../shared/file-paths.ts'
import { fileOpenTarget, fileTypeFromName } from '../../shared/file-types.ts'
import { taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { TabKind, WorkspaceFileType, WorkspaceTab } from '../../shared/workspace-record.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'

/** Following files that are moved, renamed or deleted, and going back to files that were looked at. */

/** Entries that did not move stay the same objects. */
export function rebaseTreeEntries(
  entries: readonly WorkspaceTreeEntry[],
  oldRoot: string,
  newRoot: string,
): WorkspaceTreeEntry[] {
  return entries.map(entry => {
    const path = rebasePath(entry.path, oldRoot, newRoot)
    if (path === entry.path) return entry
    return entry.path === oldRoot ? { ...entry, name: lastPathSegment(path), path } : { ...entry, path }
  })
}

/** The same list when no Task shows a file that moved. */
export function rebaseTaskFilePaths(tabs: WorkspaceTab[], oldRoot: string, newRoot: string): WorkspaceTab[] {
  const rebased = tabs.map(tab => {
    const filePath = tab.filePath && rebasePath(tab.filePath, oldRoot, newRoot)
    return filePath === tab.filePath ? tab : { ...tab, filePath }
  })
  return rebased.some((tab, index) => tab !== tabs[index]) ? rebased : tabs
}

/** The Tasks that show an entry or something in it. */
export function tasksUnderPath(tabs: readonly WorkspaceTab[], path: string): WorkspaceTab[] {
  return tabs.filter(
    ({ filePath }) => filePath && (filePath === path || isStrictlyInsidePath(path, filePath)),
  )
}

export interface RecentFile {
  kind: 'file'
  name: string
  path: string
  fileType?: WorkspaceFileType
}

const RECENT_FILES_LIMIT = 50

/** Newest last, each file once. */
export function rememberRecentPath(history: readonly RecentFile[], entry: RecentFile): RecentFile[] {
  return [...history.filter(other => other.path !== entry.path), entry].slice(-RECENT_FILES_LIMIT)
}

/** Where to go when the file that was looked at has gone: back to the last one that is still there. */
export async function findProjectFolderFallback({
  currentPath,
  history,
  isMissing,
}: {
  currentPath: string
  history: readonly RecentFile[]
  isMissing: (path: string) => Promise<boolean>
}): Promise<{ status: 'present' } | { status: 'missing'; missingPaths: string[]; next?: RecentFile }> {
  if (!(await isMissing(currentPath))) return { status: 'present' }
  const missingPaths = [currentPath]
  for (const entry of history.toReversed()) {
    if (entry.path === currentPath) continue
    if (!(await isMissing(entry.path))) return { status: 'missing', missingPaths, next: entry }
    missingPaths.push(entry.path)
  }
  return { status: 'missing', missingPaths }
}

/** The kind of Task or preview that shows a project file. */
export function openTargetForEntry(entry: Pick<RecentFile, 'fileType' | 'name' | 'path'>): {
  kind: TabKind
  fileType?: WorkspaceFileType
} {
  const fileType = entry.fileType ?? fileTypeFromName(entry.path) ?? fileTypeFromName(entry.name)
  const target = fileOpenTarget({ fileName: entry.name, fileType, kind: 'file' })
  if (target?.kind !== 'native') return { kind: 'preview' }
  return { fileType: target.fileType, kind: taskKindForFileType(target.fileType) }
}
