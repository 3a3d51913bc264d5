import { isPathInsideRoot, isSamePath, isStrictlyInsidePath, parentPath } from '../../shared/file-paths.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'

/** Where dragged files land in the tree. */

/** Each path once, and none that goes along with a folder among them. */
export function topmostPaths(paths: readonly string[]): string[] {
  const distinct = [...new Set(paths)]
  return distinct.filter(path => !distinct.some(other => isStrictlyInsidePath(other, path)))
}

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
