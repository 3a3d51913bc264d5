/*
 * Moves, copies and imports files and folders within a project's workspace. The operations share
 * one course: check the entry and the destination, refuse a folder that would land in itself, look
 * for taken names, then make the change together with its claims on pictures. A name can still be
 * taken between the look and the change, so the change itself fails on a taken name too, and
 * isNameTaken tells that failure from others. How a conflict is reported differs: moving one entry
 * and copying throw, while moving several and importing return a cancelled result.
 */
import { lstat, readdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import { copyNameOf } from '../../shared/entry-names.ts'
import { topmostPaths } from '../../shared/file-paths.ts'
import { copyEntry, importEntry, moveEntry } from '../base/entry-changes.ts'
import { isNameTaken } from '../base/exclusive-copy.ts'
import { listEntries } from '../base/list-entries.ts'
import { UserError } from '../base/user-error.ts'
import { assertNotReservedPath, isPathInside } from '../base/workspace-paths.ts'
import { projectServices } from '../project/project-services.ts'
import { projectStore } from '../project/project-store.ts'
import { trackRenamedFile } from './file-analytics.ts'
import { copyWithClaims, moveWithClaims } from './file-claims.ts'
import {
  assertNotIntoItself,
  type CheckedEntry,
  checkedDestination,
  checkedEntry,
  checkedNewPath,
  collidingNames,
} from './workspace-entry-paths.ts'

/* Files and folders that go to another folder of the project, or come into it. Nothing there is ever replaced. */

const INTO_ITSELF = 'A folder cannot be moved into itself or one of its children.'

export async function moveWorkspaceEntry(
  workspacePath: string,
  request: { entryPath: string; targetDirectoryPath: string },
): Promise<{ entryPath: string; targetDirectoryPath: string }> {
  const entry = await checkedEntry(workspacePath, request.entryPath, 'Symbolic links cannot be moved.')
  const destination = await checkedDestination(workspacePath, request.targetDirectoryPath)
  assertNotIntoItself(entry, destination, INTO_ITSELF)
  const name = path.basename(entry.entryPath)
  const target = await checkedNewPath(workspacePath, destination.entryPath, name)
  // An entry that is in the destination already has its own path as the target. Nothing is moved
  // then, and the call still succeeds; without this test its own name would count as a conflict.
  if (target !== entry.entryPath) {
    const nameExists = (cause?: unknown) =>
      new UserError('A file or folder with that name already exists in the destination.', {
        cause,
        code: 'CONFLICT',
      })
    if ((await collidingNames(destination.entryPath, [name])).length > 0) throw nameExists()
    // Covers a name that was taken after the look above. The caller gets the same CONFLICT either
    // way, here with the original error as its cause.
    await moveProjectEntry(workspacePath, entry, target).catch(error => {
      throw isNameTaken(error) ? nameExists(error) : error
    })
  }
  return { entryPath: entry.entryPath, targetDirectoryPath: destination.entryPath }
}

/**
 * 'name-conflict' was found before anything moved, 'name-conflict-race' during the moves. 'failed'
 * carries any other error of that stage.
 */
export type SeveralMoved =
  | { status: 'completed' }
  | { status: 'cancelled'; reason: 'name-conflict' | 'name-conflict-race'; names: string[] }
  | { status: 'cancelled'; reason: 'failed'; error: unknown }

/** Moves what the user has selected: nothing at all when one of the names is taken. */
export async function moveWorkspaceEntries(
  workspacePath: string,
  request: { entryPaths: readonly string[]; targetDirectoryPath: string },
): Promise<SeveralMoved> {
  // These checks throw, in contrast to what goes wrong during the moves. All entries pass them
  // before the first one is moved.
  const destination = await checkedDestination(workspacePath, request.targetDirectoryPath)
  const entries: CheckedEntry[] = []
  for (const entryPath of topmostPaths(request.entryPaths.map(entryPath => path.resolve(entryPath)))) {
    const entry = await checkedEntry(workspacePath, entryPath, 'Symbolic links cannot be moved.')
    assertNotIntoItself(entry, destination, INTO_ITSELF)
    // What lies in the destination already is left out, or it would collide with itself.
    if (path.dirname(entry.entryPath) !== destination.entryPath) entries.push(entry)
  }
  const names = entries.map(entry => path.basename(entry.entryPath))
  const collisions = await collidingNames(destination.entryPath, names)
  if (collisions.length > 0) return { names: collisions, reason: 'name-conflict', status: 'cancelled' }
  try {
    for (const entry of entries) {
      const name = path.basename(entry.entryPath)
      const target = await checkedNewPath(workspacePath, destination.entryPath, name)
      await moveProjectEntry(workspacePath, entry, target)
    }
    return { status: 'completed' }
  } catch (error) {
    // The failure does not say here which entry it was, so the names hold a general phrase that
    // fits into a message.
    return isNameTaken(error)
      ? { names: ['A file or folder'], reason: 'name-conflict-race', status: 'cancelled' }
      : { error, reason: 'failed', status: 'cancelled' }
  }
}

/** The claims on pictures and the open Office documents go along. Fails when the name is taken, as `isNameTaken` tells. */
export async function moveProjectEntry(
  workspacePath: string,
  { entryPath, isFolder }: CheckedEntry,
  target: string,
): Promise<void> {
  const files = { from: entryPath, to: target, workspacePath }
  // From the outside in: the Office editors, the claims, the move on disk. The target holds claims
  // before the move starts, and the old path loses its claims after it has worked. When the move
  // fails, the target's claims are dropped and the error is passed on.
  await projectServices.moveWithOfficeEditors(entryPath, target, () =>
    moveWithClaims(projectStore(), files, () => moveEntry(workspacePath, entryPath, target)),
  )
  // Reached after a successful move alone, and skipped for folders.
  if (!isFolder) trackRenamedFile(entryPath)
}

const COPY_ATTEMPTS = 8

/** Copies an entry under a name of its own, which it may find in its own folder too. */
export async function copyWorkspaceEntry(
  workspacePath: string,
  request: { entryPath: string; targetDirectoryPath: string },
): Promise<{ entryPath: string; name: string; targetDirectoryPath: string }> {
  const entry = await checkedEntry(workspacePath, request.entryPath, 'Symbolic links cannot be copied.')
  // lstat looks at the entry itself, so pipes, sockets and devices are turned away here.
  if (!entry.isFolder && !(await lstat(entry.entryPath)).isFile())
    throw new UserError('Only files and folders can be copied.', { code: 'BAD_REQUEST' })
  const destination = await checkedDestination(workspacePath, request.targetDirectoryPath)
  assertNotIntoItself(entry, destination, 'A folder cannot be copied into itself or one of its children.')
  const folder = destination.entryPath
  // Another program may take the chosen name before the copy does. Each attempt reads the folder
  // again, so that the next name takes the newcomer into account. Any error but a taken name ends
  // the loop at once.
  for (let attempt = 1; attempt <= COPY_ATTEMPTS; attempt++) {
    const name = copyNameOf(path.basename(entry.entryPath), await readdir(folder))
    // No name to offer ends in the same CONFLICT as eight lost attempts.
    if (name === undefined) break
    const target = await checkedNewPath(workspacePath, folder, name)
    try {
      const files = { from: entry.entryPath, to: target, workspacePath }
      await copyWithClaims(projectStore(), files, () => copyEntry(workspacePath, entry.entryPath, target))
      return { entryPath: target, name, targetDirectoryPath: folder }
    } catch (error) {
      if (!isNameTaken(error)) throw error
    }
  }
  throw new UserError('Unable to create a unique name for the copy.', { code: 'CONFLICT' })
}

export interface EntriesImported {
  status: 'completed' | 'cancelled'
  importedPaths: string[]
  /** The names that stood in the way. */
  names: string[]
  reason?: 'name-conflict' | 'name-conflict-race'
  targetDirectoryPath: string
}

/** Copies files and folders from anywhere into the project. */
export async function importWorkspaceEntries(
  workspacePath: string,
  request: { sourcePaths: readonly string[]; targetDirectoryPath: string },
): Promise<EntriesImported> {
  const destination = await checkedDestination(workspacePath, request.targetDirectoryPath)
  const folder = destination.entryPath
  // Resolved before duplicates are dropped, so '/x/a' and '/x/./a' count as one source.
  const given = [...new Set(request.sourcePaths.map(source => path.resolve(source)))]
  // Every source is checked before the first is copied, so one bad source leaves the project as it
  // was.
  for (const source of given) {
    await assertNotReservedPath(workspacePath, source)
    await assertNoLinks(source)
    // Both sides are real paths. Otherwise a link further up in the source's path could hide that
    // the destination lies within it.
    if (isPathInside(await realpath(source), destination.realPath))
      throw new UserError('A folder cannot be imported into itself.', { code: 'BAD_REQUEST' })
  }
  // What stands in the folder already needs no copy.
  const sources = given.filter(source => path.relative(path.dirname(source), folder) !== '')
  // `cancelled` reads this list when it is called. If 'a' is copied and the name 'b' turns out to
  // be taken, the result lists the path of 'a' as imported and 'b' as the name in the way, and
  // what follows 'b' is not tried.
  const importedPaths: string[] = []
  const cancelled = (reason: 'name-conflict' | 'name-conflict-race', names: string[]): EntriesImported => ({
    importedPaths,
    names,
    reason,
    status: 'cancelled',
    targetDirectoryPath: folder,
  })
  const collisions = await collidingNames(
    folder,
    sources.map(source => path.basename(source)),
  )
  if (collisions.length > 0) return cancelled('name-conflict', collisions)
  for (const source of sources) {
    const target = await checkedNewPath(workspacePath, folder, path.basename(source))
    try {
      // Looked at once more on the way, because the source is not ours and may change meanwhile.
      await copyWithClaims(projectStore(), { from: source, to: target, workspacePath }, () =>
        importEntry(workspacePath, source, target, assertNoLink),
      )
    } catch (error) {
      if (!isNameTaken(error)) throw error
      return cancelled('name-conflict-race', [path.basename(source)])
    }
    // Added after the copy has succeeded, so a source that failed is not listed.
    importedPaths.push(target)
  }
  return { importedPaths, names: [], status: 'completed', targetDirectoryPath: folder }
}

const NO_LINKS = 'Symbolic links cannot be imported.'

/**
 * lstat, because stat would follow the link and describe what it points to.
 */
async function assertNoLink(entryPath: string): Promise<void> {
  if ((await lstat(entryPath)).isSymbolicLink()) throw new UserError(NO_LINKS, { code: 'BAD_REQUEST' })
}

/**
 * Walks the whole tree, the source itself included, and throws at the first link. A plain file
 * ends the walk at once.
 */
async function assertNoLinks(source: string): Promise<void> {
  await assertNoLink(source)
  if (!(await lstat(source)).isDirectory()) return
  for (const entry of await listEntries(source)) {
    if (entry.isSymbolicLink()) throw new UserError(NO_LINKS, { code: 'BAD_REQUEST' })
    // A link to a folder is refused above, so the walk stays within the source and cannot run in
    // circles.
    if (entry.isDirectory()) await assertNoLinks(path.join(source, entry.name))
  }
}
