import { lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises'
import path from 'node:path'
import type { z } from 'zod'
import {
  type AtomicWriteOptions,
  type FileContent,
  isAbandoned,
  serialiseRecord,
  temporaryFileOwner,
  writeVersion,
} from '../base/atomic-write.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { InvalidRecordError, NewerRecordError, readStoredJson } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'
import {
  isPathInside,
  PROJECT_DATA_DIRECTORY,
  projectDataDirectoryOf,
  resolveDataDirectoryPath,
  resolveProjectDataPath,
  WorkspacePathBoundaryError,
} from '../base/workspace-paths.ts'
import type { ProjectLock } from './project-lock.ts'
import { type ProjectManifest, ProjectManifestSchema } from './project-records.ts'

const STATE_ELSEWHERE = 'Corvana project state points outside the project workspace.'

export function conversationsFolderOf(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'sessions', 'conversations')
}

/** Where the store's own records lie; none of them may lead out of the data directory. */
const LAYOUT = [
  'project.json',
  'project.copy.json',
  'workspace.json',
  'workspace.copy.json',
  'tabs',
  'sessions',
  'sessions/index.json',
  'sessions/conversations',
  'agent-sessions.json',
  'entry-changes',
  'conversations',
  'assets',
  'assets/objects',
  'assets/index.json',
  'assets/index.log',
]

export function assetsFolderOf(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'assets')
}

/** Refuses a data directory whose records are links to somewhere else. */
export async function assertProjectLayout(
  workspacePath: string,
  dataDirectory: string = projectDataDirectoryOf(workspacePath),
): Promise<void> {
  const directory = await entryOf(dataDirectory)
  if (!directory) {
    // A workspace that is gone must show as missing, not as a project without data.
    await realpath(workspacePath)
    return
  }
  if (!directory.isDirectory()) throw new WorkspacePathBoundaryError(STATE_ELSEWHERE)
  await Promise.all(
    LAYOUT.map(async name => {
      const target = path.join(dataDirectory, name)
      // Only a link can lead out, so the full check is kept for links: this runs before every save.
      if (!(await entryOf(target))?.isSymbolicLink()) return
      await resolveDataDirectoryPath(dataDirectory, target, {
        allowMissing: true,
        boundaryErrorMessage: STATE_ELSEWHERE,
      })
    }),
  )
}

/** The entry itself, never what a link names; undefined when there is none. */
export async function entryOf(target: string) {
  try {
    return await lstat(target)
  } catch (error) {
    if (isNotFound(error) || fileErrorCode(error) === 'ENOTDIR') return undefined
    throw error
  }
}

/** The checked path of a file or folder in the project's data directory. It may be missing. */
export async function projectDataFile(workspacePath: string, ...segments: string[]): Promise<string> {
  const target = path.join(projectDataDirectoryOf(workspacePath), ...segments)
  return (await resolveProjectDataPath(workspacePath, target, { allowMissing: true })).canonicalPath
}

/** Writes a file below the workspace folder, creating the missing folders in between. Answers as `writeVersion`. */
export async function writeProjectFile(
  workspacePath: string,
  filePath: string,
  content: FileContent,
  options?: AtomicWriteOptions,
): Promise<string | undefined> {
  await createProjectFolder(workspacePath, path.dirname(filePath))
  return writeVersion(filePath, content, options)
}

export async function writeProjectRecord(
  workspacePath: string,
  filePath: string,
  record: unknown,
): Promise<void> {
  await writeProjectFile(workspacePath, filePath, serialiseRecord(record))
}

/** Creates a folder level by level, so that a link on the way never has folders made behind it. */
export async function createProjectFolder(workspacePath: string, folder: string): Promise<void> {
  const target = path.resolve(folder)
  const [realRoot, realTarget] = await Promise.all([
    realpath(workspacePath),
    realpath(target).catch(error => {
      if (isNotFound(error)) return undefined
      throw error
    }),
  ])
  const assertInside = (realFolder: string) => {
    if (!isPathInside(realRoot, realFolder))
      throw new UserError('The atomic write is outside its project root.')
  }
  if (realTarget !== undefined) return assertInside(realTarget)
  // Without this, a missing folder elsewhere would have its parents asked for one by one up to the root.
  if (!isPathInside(path.resolve(workspacePath), target)) assertInside(target)
  await createProjectFolder(workspacePath, path.dirname(target))
  await mkdir(target).catch(error => {
    if (fileErrorCode(error) !== 'EEXIST') throw error
  })
  assertInside(await realpath(target))
}

/*
 * The records without which a project doesn't open are kept twice: agents and other programs reach the first one, and
 * what they make of it must not cost the user all his Tasks.
 */

const knownAsDamaged = new Set<string>()

const copyOf = (filePath: string) => filePath.replace(/\.json$/, '.copy.json')

export async function readRecordOrCopy<T>(
  filePath: string,
  schema: z.ZodType<T>,
  name: string,
): Promise<T | undefined> {
  let damage: InvalidRecordError | undefined
  try {
    const record = await readStoredJson(filePath, schema, name)
    if (record) return record
  } catch (error) {
    if (!(error instanceof InvalidRecordError)) throw error
    damage = error
  }
  const copy = await readStoredJson(copyOf(filePath), schema, name).catch(error => {
    if (error instanceof NewerRecordError) throw error
    return undefined
  })
  if (!copy && damage) throw damage
  // Until the next save, every check of the project comes through here.
  if (copy && !knownAsDamaged.has(filePath)) {
    console.warn(`[corvana] ${damage?.message ?? `${filePath} is missing.`} Its copy takes its place.`)
    knownAsDamaged.add(filePath)
  }
  return copy
}

export async function writeRecordAndCopy(
  lock: ProjectLock,
  workspacePath: string,
  filePath: string,
  record: unknown,
): Promise<void> {
  lock.assertHeld()
  // Side by side, because each waits for the disk. Each is replaced whole.
  const copied = writeProjectRecord(workspacePath, copyOf(filePath), record).catch(error => {
    // The record itself counts.
    console.warn(`[corvana] ${filePath} has no copy:`, error)
  })
  try {
    await writeProjectRecord(workspacePath, filePath, record)
  } finally {
    await copied
  }
}

const manifestFile = (dataDirectory: string) => path.join(dataDirectory, 'project.json')

export function readManifest(dataDirectory: string): Promise<ProjectManifest | undefined> {
  return readRecordOrCopy(manifestFile(dataDirectory), ProjectManifestSchema, 'This project')
}

export function writeManifest(
  lock: ProjectLock,
  workspacePath: string,
  manifest: ProjectManifest,
): Promise<void> {
  return writeRecordAndCopy(
    lock,
    workspacePath,
    manifestFile(projectDataDirectoryOf(workspacePath)),
    manifest,
  )
}

/** For the saves of Tasks' data, which are many and change nothing that the copy can't do without. */
export function updateManifest(
  lock: ProjectLock,
  workspacePath: string,
  manifest: ProjectManifest,
): Promise<void> {
  lock.assertHeld()
  return writeProjectRecord(workspacePath, manifestFile(projectDataDirectoryOf(workspacePath)), manifest)
}

/** The manifest that a save builds on. */
export async function requireManifest(workspacePath: string, projectId: string): Promise<ProjectManifest> {
  const manifest = await readManifest(projectDataDirectoryOf(workspacePath))
  if (!manifest)
    throw new UserError(`Project ${projectId} is missing ${PROJECT_DATA_DIRECTORY}/project.json.`)
  return manifest
}

/** Removes the temporary files that a killed run left behind. Another instance may be writing one right now. */
export async function removeLeftoverTemporaryFiles(directory: string, { isDeep = true } = {}): Promise<void> {
  for (const entry of await readdir(directory, { withFileTypes: true })) {
    const target = path.join(directory, entry.name)
    if (entry.isDirectory()) {
      // Asset objects are written beside their folders, not inside them: there may be thousands.
      const isObjectFolder = path.basename(directory) === 'objects' && /^[0-9a-f]{2}$/.test(entry.name)
      if (isDeep && !isObjectFolder) await removeLeftoverTemporaryFiles(target)
      continue
    }
    const owner = temporaryFileOwner(entry.name)
    if (owner !== undefined && (await isAbandoned(owner, target))) await rm(target, { force: true })
  }
}
