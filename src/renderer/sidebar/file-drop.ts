import { isPathInsideRoot, isSamePath, parentPath } from '../../shared/file-paths.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'

/** Where dragged files land in the tree. */

/** The folder that entries of the tree go to when they are dropped here. Undefined where they can't. */
export function folderForDraggedEntries(
  paths: readonly string[],
  hovered: WorkspaceTreeEntry | undefined,
  rootPath: string,
): string | undefined {
  // Between the files of a folder means into that folder.
  const folder = !hovered ? rootPath : hovered.kind === 'directory' ? hovered.path : parentPath(hovered.path)
  const isRefused = paths.some(path => isPathInsideRoot(path, folder) || isSamePath(parentPath(path), folder))
  return isRefused || paths.length === 0 ? undefined : folder
}

/** The same for files from outside. */
export function folderForOutsideFiles(hovered: WorkspaceTreeEntry | undefined, rootPath: string): string {
  return hovered?.kind === 'directory' ? hovered.path : rootPath
}
