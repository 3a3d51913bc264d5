import { disposeAll } from '../../shared/disposers.ts'
import { NAME_EXISTS_MESSAGE } from '../../shared/entry-names.ts'
import {
  isPathInsideRoot,
  isSamePath,
  isStrictlyInsidePath,
  lastPathSegment,
  parentPath,
  rebasePath,
} from '../../shared/file-paths.ts'
import {
  changePinnedEntries,
  type PinnedFileEntry,
  rebasePinnedEntries,
  unpinDeletedEntries,
} from '../../shared/pinned-files.ts'
import { changeClosedTasks, closedDraftTabs, type WorkspaceTab } from '../../shared/workspace-record.ts'
import type { WorkspaceSyncEvent } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { logFailure } from '../base/log-failure.ts'
import { onWindowEvent, sendWindowEvent } from '../base/window-events.ts'
import { closeTasks } from '../tasks/close-task.ts'
import { rebaseTaskFilePaths, tasksUnderPath } from '../tasks/file-moves.ts'
import { flushFileEditors, holdFileEditors } from '../workspace/editor-requests.ts'
import { currentCanvasSearch, showCanvas } from '../workspace/workspace-route.ts'
import { workspaceSaved } from '../workspace/workspace-saving.ts'
import { getWorkspace, getWorkspaceOf, updateWorkspace } from '../workspace/workspace-store.ts'
import {
  changeRecentFiles,
  isFileMissing,
  isInHand,
  leaveMissingFile,
  recentFilesOf,
  withInHand,
} from './shown-files.ts'

/**
 * The project's files and folders as the workspace has them open: in Tasks, in previews and among the pinned ones.
 * Whoever moves or deletes an entry lets its editors write first, and takes everything that shows it along.
 */

/** The files at or below a path that may have an editor, as a Task or in a preview. */
export function openFilesUnder(entryPath: string): string[] {
  const { projectId = '', tabs = [] } = getWorkspace() ?? {}
  const paths = [
    entryPath,
    ...tasksUnderPath(tabs, entryPath).map(tab => tab.filePath!),
    ...recentFilesOf(projectId).map(file => file.path),
  ]
  return [...new Set(paths)].filter(path => isPathInsideRoot(entryPath, path))
}

/** A save that came later would bring the old file back. Fails when an editor can't write. */
export async function settleEditors(entryPath: string): Promise<void> {
  const tabs = getWorkspace()?.tabs ?? []
  await Promise.all(openFilesUnder(entryPath).map(filePath => flushFileEditors(filePath, tabs)))
}

/** Everything that shows an entry, or something in it, goes on with it at its new place. */
export function followMovedEntry(projectId: string, oldPath: string, newPath: string): void {
  if (!getWorkspaceOf(projectId)) return
  const openFiles = openFilesUnder(oldPath)
  const rebase = (tabs: WorkspaceTab[]) => rebaseTaskFilePaths(tabs, oldPath, newPath)
  updateWorkspace(projectId, ({ closedDrafts, tabs }) => ({
    closedDrafts: changeClosedTasks(closedDrafts, rebase),
    tabs: rebase(tabs),
  }))
  rebaseRecords(projectId, oldPath, newPath)
  sendWindowEvent('corvana:workspace-entry-moved', { newPath, oldPath })
  for (const path of openFiles) {
    const moved = rebasePath(path, oldPath, newPath)
    // Its title stays: only the place is another one.
    const file = { name: lastPathSegment(moved), newPath: moved, oldPath: path, title: '' }
    sendWindowEvent('corvana:workspace-file-renamed', file)
  }
  const search = currentCanvasSearch()
  const previewFilePath = search.previewFilePath && rebasePath(search.previewFilePath, oldPath, newPath)
  if (previewFilePath !== search.previewFilePath) {
    showCanvas({ ...search, previewFilePath })
  }
}

function rebaseRecords(projectId: string, oldPath: string, newPath: string): void {
  changePinnedFiles(projectId, entries => rebasePinnedEntries(entries, oldPath, newPath))
  changeRecentFiles(projectId, file => {
    const path = rebasePath(file.path, oldPath, newPath)
    return [path === file.path ? file : { ...file, name: lastPathSegment(path), path }]
  })
}

/** Closes what showed these entries, or something in them. Reopening it could only say that the file is gone. */
export async function followDeletedEntries(projectId: string, paths: readonly string[]): Promise<void> {
  const workspace = getWorkspaceOf(projectId)
  if (!workspace) return
  changePinnedFiles(projectId, entries => paths.reduce(unpinDeletedEntries, entries))
  const isGone = ({ filePath }: WorkspaceTab) =>
    filePath !== undefined && paths.some(path => isPathInsideRoot(path, filePath))
  const withoutGone = (tabs: WorkspaceTab[]) => tabs.filter(tab => !isGone(tab))
  updateWorkspace(projectId, ({ closedDrafts }) => ({
    closedDrafts: changeClosedTasks(closedDrafts, withoutGone).filter(
      draft => closedDraftTabs(draft).length > 0,
    ),
  }))
  const tabIds = workspace.tabs.filter(isGone).map(tab => tab.id)
  await closeTasks(tabIds, { retainInHistory: false })
  await workspaceSaved()
}

export function changePinnedFiles(
  projectId: string,
  change: (entries: PinnedFileEntry[]) => PinnedFileEntry[],
): void {
  updateWorkspace(projectId, ({ layout }) => ({ layout: changePinnedEntries(layout, change) }))
}

/** True when a change on disk may have taken the entry away. */
export function refreshAffectsPath(event: WorkspaceSyncEvent, path: string): boolean {
  if (event.requiresFullRefresh) return isPathInsideRoot(event.rootPath, path)
  return event.refreshes.some(
    ({ children, directoryPath }) =>
      isStrictlyInsidePath(directoryPath, path) &&
      !children.some(child => isSamePath(child.path, path) || isStrictlyInsidePath(child.path, path)),
  )
}

/** Tells whenever a file may have changed on disk. The answered function ends it. */
export function onChangeAround(filePath: string, listener: () => void): () => void {
  return onWindowEvent('corvana:workspace-sync', ({ refreshes, requiresFullRefresh }) => {
    const isAround = refreshes.some(({ directoryPath }) => isStrictlyInsidePath(directoryPath, filePath))
    if (requiresFullRefresh || isAround) listener()
  })
}

/** Tells when anything may have changed: the project's folder was away and is back. The answered function ends it. */
export function onProjectReadAnew(listener: () => void): () => void {
  return onWindowEvent('corvana:workspace-sync', ({ requiresFullRefresh }) => {
    if (requiresFullRefresh) listener()
  })
}

/** Follows what happens to the files from elsewhere. The answered function ends it. */
export function followProjectFiles(): () => void {
  const stops = [
    onWindowEvent('corvana:workspace-sync', event => {
      const { previewFilePath } = currentCanvasSearch()
      if (!previewFilePath || !refreshAffectsPath(event, previewFilePath)) return
      if (isInHand(previewFilePath)) return
      logFailure('Failed to recover the removed file preview.', leaveMissingFile({ notice: true }))
    }),
    onWindowEvent('corvana:workspace-file-renamed', ({ newPath, oldPath }) => {
      const projectId = getWorkspace()?.projectId
      if (projectId !== undefined) rebaseRecords(projectId, oldPath, newPath)
    }),
  ]
  return () => disposeAll(stops)
}

/** Answers what is wrong with the name, if it can't be taken. */
export function renameFolder(folderPath: string, name: string): Promise<string | undefined> {
  return withInHand([folderPath], () => renameFolderInHand(folderPath, name))
}

async function renameFolderInHand(folderPath: string, name: string): Promise<string | undefined> {
  const workspace = getWorkspace()
  if (!workspace) return undefined
  const { projectId, rootPath, tabs } = workspace
  const release = await holdFileEditors(openFilesUnder(folderPath), tabs)
  try {
    const renamed = await ipc.client.workspace.renameWorkspaceEntry({ entryPath: folderPath, name, rootPath })
    if (renamed.status === 'conflict') return NAME_EXISTS_MESSAGE
    followMovedEntry(projectId, folderPath, renamed.entryPath)
    return undefined
  } finally {
    release()
  }
}

/** Moves entries to another folder of the project. When it can't, the main process has told the user why. */
export function moveEntries(paths: readonly string[], targetFolder: string): Promise<void> {
  return withInHand(paths, () => moveEntriesInHand(paths, targetFolder))
}

async function moveEntriesInHand(paths: readonly string[], targetFolder: string): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace) return
  const { projectId, rootPath, tabs } = workspace
  const release = await holdFileEditors([...new Set(paths.flatMap(openFilesUnder))], tabs)
  try {
    const { status } = await ipc.client.workspace.moveWorkspaceEntries({
      entryPaths: [...paths],
      rootPath,
      targetDirectoryPath: targetFolder,
    })
    for (const oldPath of paths) {
      const newPath = rebasePath(oldPath, parentPath(oldPath), targetFolder)
      // Stopped halfway, it has moved some of them all the same.
      const hasMoved = status === 'completed' || (await isFileMissing(oldPath))
      if (hasMoved && newPath !== oldPath) followMovedEntry(projectId, oldPath, newPath)
    }
  } finally {
    release()
  }
}
