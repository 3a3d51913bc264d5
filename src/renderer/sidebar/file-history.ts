import { isStrictlyInsidePath, lastPathSegment, parentPath, rebasePath } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import type { DeletedEntry } from '../files/delete-file.ts'
import { type MovedEntry, moveEntries, renameFolder } from '../files/project-files.ts'
import { renameFile } from '../files/rename-file.ts'
import { rebaseTreeEntries } from '../tasks/file-moves.ts'

/** What the user has done with the project's files, with the places where they are by now. */
export type FileChange =
  | { kind: 'created'; entries: readonly WorkspaceTreeEntry[] }
  | { kind: 'deleted'; entries: readonly DeletedEntry[] }
  | { kind: 'moved'; entries: readonly MovedEntry[] }
  | { kind: 'renamed'; entry: WorkspaceTreeEntry; oldName: string }

/** The same change after an entry was moved or renamed, perhaps with what the change is about in it. */
export function followMove(change: FileChange, { newPath, oldPath }: MovedEntry): FileChange {
  const present = (path: string) => rebasePath(path, oldPath, newPath)
  /** Nothing is there any more, so that only the folder around it can have moved. */
  const left = (path: string) => (isStrictlyInsidePath(oldPath, path) ? present(path) : path)
  switch (change.kind) {
    case 'created':
      return { ...change, entries: rebaseTreeEntries(change.entries, oldPath, newPath) }
    case 'deleted':
      return { ...change, entries: change.entries.map(entry => ({ ...entry, path: left(entry.path) })) }
    case 'moved':
      return {
        ...change,
        entries: change.entries.map(moved => ({
          newPath: present(moved.newPath),
          oldPath: left(moved.oldPath),
        })),
      }
    case 'renamed':
      return { ...change, entry: rebaseTreeEntries([change.entry], oldPath, newPath)[0]! }
  }
}

/** Answers where the entries are again. What was created is deleted by whoever can ask about it. */
export async function takeBack(
  change: Exclude<FileChange, { kind: 'created' }>,
  rootPath: string,
): Promise<string[]> {
  if (change.kind === 'moved') {
    const places = change.entries.map(entry => entry.oldPath)
    for (const folder of new Set(places.map(parentPath))) {
      const moved = change.entries.filter(({ oldPath }) => parentPath(oldPath) === folder)
      await moveEntries(
        moved.map(({ newPath }) => newPath),
        folder,
      )
    }
    return places
  }
  if (change.kind === 'deleted') {
    for (const { path, trashId } of change.entries) {
      // Only the system knows where it has put it.
      if (trashId === undefined) throw new Error(`“${lastPathSegment(path)}” can be put back from the Trash.`)
      await ipc.client.workspace.restoreWorkspaceEntry({ entryPath: path, rootPath, trashId })
    }
    sendWindowEvent('corvana:workspace-files-change', { rootPath })
    return change.entries.map(entry => entry.path)
  }
  const { entry, oldName } = change
  const title = displayNameWithoutExtension(oldName)
  const problem =
    entry.kind === 'file'
      ? await renameFile({ target: { filePath: entry.path, kind: 'file' }, title })
      : await renameFolder(entry.path, oldName)
  if (problem !== undefined) throw new Error(problem)
  return [entry.path.slice(0, -entry.name.length) + oldName]
}
