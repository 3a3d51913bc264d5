/*
 * Brings a project's data from two earlier layouts into the present one. One step moves the whole
 * legacy folder to the data directory, the other moves session files within that directory into
 * its sessions folder. Both rename a folder in one go where the target is absent. Otherwise they
 * go file by file through a temporary copy that leaves existing targets alone, so a later run can
 * go on where an earlier one stopped.
 */
import { constants } from 'node:fs'
import { copyFile, readdir, rm, rmdir } from 'node:fs/promises'
import path from 'node:path'
import { newTemporaryId, renameWhenFree } from '../base/atomic-write.ts'
import { renameExclusively } from '../base/exclusive-copy.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { UserError } from '../base/user-error.ts'
import { projectDataDirectoryOf } from '../base/workspace-paths.ts'
import { conversationsFolderOf, createProjectFolder, entryOf, readManifest } from './project-directory.ts'
import type { ProjectManifest } from './project-records.ts'

/** Early versions kept a project's data in a visible folder of this name. */
export function legacyDataDirectoryOf(workspacePath: string): string {
  return path.join(path.resolve(workspacePath), 'corvana')
}

/** The folder that holds the project's data at the moment: `.corvana`, or the legacy one before it has moved. */
export async function currentDataDirectoryOf(workspacePath: string): Promise<string> {
  const dataDirectory = projectDataDirectoryOf(workspacePath)
  // The new place wins when both exist. When neither does, the answer is still the new path, so
  // callers may get a folder that isn't there yet.
  if (await entryOf(dataDirectory)) return dataDirectory
  const legacyDirectory = legacyDataDirectoryOf(workspacePath)
  return (await entryOf(legacyDirectory)) ? legacyDirectory : dataDirectory
}

/** Moves the legacy data directory to its new place, or fills in what is missing there. */
export async function migrateLegacyDataDirectory(workspacePath: string): Promise<void> {
  const legacyDirectory = legacyDataDirectoryOf(workspacePath)
  const legacy = await entryOf(legacyDirectory)
  if (!legacy) return
  const dataDirectory = projectDataDirectoryOf(workspacePath)
  const current = await entryOf(dataDirectory)
  if (legacy.isSymbolicLink()) {
    // A link is refused only if a manifest can be read through it; any other link of this name is
    // ignored.
    if (!(await manifestOrNone(legacyDirectory))) return
    throw new UserError(`"${legacyDirectory}" is a symbolic link; refusing to migrate it.`)
  }
  const legacyManifest = await manifestOrNone(legacyDirectory)
  // A folder of the user's own may have this name.
  if (!legacyManifest) return
  if (current?.isSymbolicLink())
    throw new UserError(`"${dataDirectory}" is a symbolic link; refusing to migrate through it.`)
  // With nothing at the new place the folder moves as a whole, assets included, unlike in the
  // merge below.
  if (!current) {
    await renameWhenFree(legacyDirectory, dataDirectory)
    return
  }
  // Without a readable manifest here the two identities can't be compared, so nothing is merged.
  const manifest = await manifestOrNone(dataDirectory)
  if (!manifest) return
  if (manifest.projectId !== legacyManifest.projectId)
    throw new UserError(
      `"${workspacePath}" contains both .corvana/ and corvana/ with different project identities; refusing to merge unrelated projects. Remove or rename one of the directories to open the folder.`,
    )
  const copied = await copyMissingFiles(workspacePath, legacyDirectory, dataDirectory)
  if (copied > 0)
    console.warn(
      `[corvana] Both corvana/ and .corvana/ exist in ${workspacePath}; ${copied} missing file(s) were copied over. The legacy folder was kept for manual review.`,
    )
}

/**
 * Any failure to read counts as no manifest, so a damaged one makes the migration leave the folder
 * as it is.
 */
async function manifestOrNone(dataDirectory: string): Promise<ProjectManifest | undefined> {
  return readManifest(dataDirectory).catch(() => undefined)
}

/** Assets are left out: the two indexes cannot be merged, and the legacy folder stays where it is. */
async function copyMissingFiles(workspacePath: string, source: string, target: string): Promise<number> {
  let copied = 0
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const from = path.join(source, entry.name)
    const to = path.join(target, entry.name)
    if (entry.isDirectory()) {
      // The name is tested at every depth. Entries that are neither folders nor plain files, such
      // as links, are passed over.
      if (entry.name !== 'assets') copied += await copyMissingFiles(workspacePath, from, to)
    } else if (entry.isFile() && !(await entryOf(to))) {
      // Created only once a file needs it, so empty legacy folders aren't reproduced.
      await createProjectFolder(workspacePath, target)
      if (await copyIfMissing(from, to)) copied += 1
    }
  }
  return copied
}

/** Whether the file was copied. The target appears whole, and an existing one is left alone. */
async function copyIfMissing(source: string, target: string): Promise<boolean> {
  // Lies beside the target, so that the rename stays within one folder. For `index.json` the name
  // is `.index.json.migration-<id>.tmp`.
  const temporary = path.join(
    path.dirname(target),
    `.${path.basename(target)}.migration-${newTemporaryId()}.tmp`,
  )
  try {
    await copyFile(source, temporary, constants.COPYFILE_EXCL)
    await renameExclusively(temporary, target)
    return true
  } catch (error) {
    // The source may have gone, or the target may have appeared since the caller looked. Neither
    // counts as copied, and neither stops the migration.
    if (isNotFound(error) || fileErrorCode(error) === 'EEXIST') return false
    throw error
  } finally {
    // After a successful rename the temporary file is gone already, which `force` tolerates.
    await rm(temporary, { force: true })
  }
}

/**
 * The source is deleted only once its copy is in place; on a conflict both files stay.
 */
async function moveIfMissing(source: string, target: string): Promise<void> {
  if (await copyIfMissing(source, target)) await rm(source)
}

/** Conversations and the agents' session index once lay directly in the data directory. */
export async function migrateLegacySessionFiles(workspacePath: string): Promise<void> {
  const dataDirectory = projectDataDirectoryOf(workspacePath)
  const legacyIndex = path.join(dataDirectory, 'agent-sessions.json')
  const legacyConversations = path.join(dataDirectory, 'conversations')
  const [index, conversations] = await Promise.all([entryOf(legacyIndex), entryOf(legacyConversations)])
  // Returns before the sessions folder is created, so a project without old files is left
  // untouched.
  if (!index && !conversations) return

  const sessions = path.join(dataDirectory, 'sessions')
  await createProjectFolder(workspacePath, sessions)
  // Comes before the check on conversations, which returns early when there is only an index to
  // move.
  if (index) await moveIfMissing(legacyIndex, path.join(sessions, 'index.json'))
  if (!conversations?.isDirectory()) return

  const target = conversationsFolderOf(workspacePath)
  if (!(await entryOf(target))) {
    await renameWhenFree(legacyConversations, target)
    return
  }
  for (const entry of await readdir(legacyConversations, { withFileTypes: true })) {
    if (entry.isFile())
      await moveIfMissing(path.join(legacyConversations, entry.name), path.join(target, entry.name))
  }
  // `rmdir` removes only an empty folder, so files that conflicted and subfolders make it fail and
  // are kept.
  await rmdir(legacyConversations).catch(() => {
    console.warn(
      `[corvana] ${legacyConversations} still holds entries that conflict with the sessions layout; they were kept for manual review.`,
    )
  })
}
