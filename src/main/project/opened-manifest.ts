import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { temporaryFileOwner } from '../base/atomic-write.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'
import { projectDataDirectoryOf } from '../base/workspace-paths.ts'
import { legacyDataDirectoryOf } from './legacy-project-data.ts'
import { entryOf, readManifest } from './project-directory.ts'
import type { ProjectManifest } from './project-records.ts'

/** The manifest of the project that a folder holds, in its present or its legacy place. Strangers are refused. */
export async function findProjectData(workspacePath: string): Promise<ProjectManifest | undefined> {
  const dataDirectory = projectDataDirectoryOf(workspacePath)
  const entry = await entryOf(dataDirectory)
  if (!entry) return readManifest(legacyDataDirectoryOf(workspacePath)).catch(() => undefined)
  if (entry.isSymbolicLink())
    throw new UserError(`"${dataDirectory}" is a symbolic link; refusing to write through it.`)
  if (!entry.isDirectory())
    throw new UserError(`"${dataDirectory}" exists but is not a folder; refusing to overwrite it.`)
  const manifest = await readManifest(dataDirectory).catch(error => {
    if (error instanceof NewerRecordError) throw error
    return undefined
  })
  if (manifest) return manifest
  // A run that was killed while it began the project leaves the directory with at most a temporary file.
  const names = await readdir(dataDirectory).catch(() => undefined)
  if (names?.every(name => temporaryFileOwner(name) !== undefined)) return undefined
  throw new UserError(
    `"${workspacePath}" already contains a .corvana directory that is not a Corvana project (or could not be read); refusing to overwrite it. Remove or rename that directory to open the folder.`,
  )
}

/** The manifest of a project that is being opened: the stored one, under its new name if it gets one, or its first. */
export function openedManifest(
  stored: ProjectManifest | undefined,
  opened: { displayName?: string; now: Date; projectId: string; workspacePath: string },
): ProjectManifest {
  const displayName = opened.displayName?.trim()
  const updatedAt = opened.now.toISOString()
  if (stored)
    return displayName ? { ...stored, customName: displayName, name: displayName, updatedAt } : stored
  return {
    createdAt: updatedAt,
    customName: displayName || null,
    name: displayName || path.basename(opened.workspacePath) || 'Untitled',
    projectId: opened.projectId,
    revision: 0,
    schemaVersion: 1,
    updatedAt,
  }
}
