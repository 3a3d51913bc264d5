import { lstat, mkdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import { isGitName, isRefusedByWindows, nameCompareKey } from '../../shared/entry-names.ts'
import { fileErrorCode, isNotFound } from './file-errors.ts'
import { UserError } from './user-error.ts'

/*
 * Every path that comes from a page, an agent's tool or a stored record passes one of these checks before it is used.
 * Each looks at the path as written first, and then at real paths: a link inside the folder may lead out of it.
 */

export const PROJECT_DATA_DIRECTORY = '.corvana'
const OUTSIDE_WORKSPACE = 'The path is outside the current workspace.'
const RESERVED = 'The .corvana directory is reserved for Corvana project data.'
const RESERVED_FOR_GIT = 'The .git folder is reserved for Git. Its files are not changed by tools.'
const OUTSIDE_DATA_DIRECTORY = 'Corvana project state points outside its data directory.'
const DATA_DIRECTORY_ELSEWHERE = 'Corvana project state points outside the project workspace.'
const UNRESOLVABLE_LINK = 'The path contains a symbolic link that cannot be resolved safely.'

/** A refused path. Callers word the message for their own situation. */
export class WorkspacePathBoundaryError extends UserError {
  override name = 'WorkspacePathBoundaryError'

  constructor(message: string = OUTSIDE_WORKSPACE) {
    super(message)
  }
}

export interface ContainedPath {
  /** The target as the caller wrote it, made absolute. */
  resolvedPath: string
  /** The target with every link resolved. */
  canonicalPath: string
  canonicalRootPath: string
}

export interface ContainmentOptions {
  allowMissing?: boolean
  allowWorkspaceRoot?: boolean
  boundaryErrorMessage?: string
}

export interface WorkspaceEntryOptions extends ContainmentOptions {
  /**
   * Refuses what belongs to Git. It runs the programs that its folder names, so a text that an agent has read could have
   * it write there what the user's next command starts.
   */
  sparesGit?: boolean
  reservedPathErrorMessage?: string
}

export interface DataPathOptions {
  allowMissing?: boolean
  allowRoot?: boolean
  boundaryErrorMessage?: string
}

/** Whether the target is the root or lies below it, as the two paths are written. */
export function isPathInside(root: string, target: string): boolean {
  const relative = path.relative(root, target)
  return relative !== '..' && !relative.startsWith(`..${path.sep}`) && !path.isAbsolute(relative)
}

/** The real path that a file would have if it were created now. */
export async function realpathAllowingMissing(target: string): Promise<string> {
  const missing: string[] = []
  for (let current = path.resolve(target); ; current = path.dirname(current)) {
    const found = await realpathIfThere(current)
    if (found !== undefined) return path.join(found, ...missing)
    const name = path.basename(current)
    if (process.platform === 'win32' && isRefusedByWindows(name))
      throw new WorkspacePathBoundaryError(notForWindows(name))
    missing.unshift(name)
  }
}

/** Refuses a link to nowhere, which would let whoever creates its target choose where the file lands. */
async function realpathIfThere(target: string): Promise<string | undefined> {
  const lookUp = () =>
    realpath(target).catch(error => {
      if (isNotFound(error) && path.dirname(target) !== target) return undefined
      throw error
    })
  const found = await lookUp()
  if (found !== undefined || !(await entryExists(target))) return found
  // No link, somebody else has just made it, such as a folder for a file beside this one.
  const made = await lookUp()
  if (made === undefined) throw new WorkspacePathBoundaryError(UNRESOLVABLE_LINK)
  return made
}

function notForWindows(name: string): string {
  return `Windows does not take the name “${name}”. Leave out < > : " | ? * and a dot at the end, and reserved names such as CON.`
}

export async function resolveContainedPath(
  root: string,
  target: string,
  options: ContainmentOptions = {},
): Promise<ContainedPath> {
  const assertInside = (rootPath: string, targetPath: string) => {
    const isRoot = path.relative(rootPath, targetPath) === ''
    if (!isPathInside(rootPath, targetPath) || (isRoot && !options.allowWorkspaceRoot))
      throw new WorkspacePathBoundaryError(options.boundaryErrorMessage)
  }
  const resolvedRoot = path.resolve(root)
  const resolvedPath = path.resolve(target)
  assertInside(resolvedRoot, resolvedPath)
  const [canonicalRootPath, canonicalPath] = await Promise.all([
    realpath(resolvedRoot),
    options.allowMissing ? realpathAllowingMissing(resolvedPath) : realpath(resolvedPath),
  ])
  assertInside(canonicalRootPath, canonicalPath)
  return { canonicalPath, canonicalRootPath, resolvedPath }
}

export function projectDataDirectoryOf(workspaceRoot: string): string {
  return path.join(path.resolve(workspaceRoot), PROJECT_DATA_DIRECTORY)
}

/** Some file systems ignore case, so every spelling of the name is taken for the data directory. */
function isDataDirectoryName(name: string): boolean {
  return name.toLocaleLowerCase('en-US') === PROJECT_DATA_DIRECTORY
}

function hasReservedComponent(target: string): boolean {
  return path.resolve(target).split(path.sep).some(isDataDirectoryName)
}

/** Refuses a workspace folder inside any project's data directory. */
export async function assertRootNotReserved(root: string, message: string = RESERVED): Promise<void> {
  if (hasReservedComponent(root) || hasReservedComponent(await realpathAllowingMissing(root)))
    throw new WorkspacePathBoundaryError(message)
}

async function realDataDirectoryOf(workspaceRoot: string): Promise<string> {
  try {
    return await realpath(projectDataDirectoryOf(workspaceRoot))
  } catch (error) {
    if (!isNotFound(error)) throw error
    return path.join(await realpath(workspaceRoot), PROJECT_DATA_DIRECTORY)
  }
}

export async function assertNotReservedPath(
  root: string,
  target: string,
  message: string = RESERVED,
): Promise<void> {
  await assertRootNotReserved(root, message)
  const resolvedRoot = path.resolve(root)
  const resolvedTarget = path.resolve(target)
  const firstComponent = path.relative(resolvedRoot, resolvedTarget).split(path.sep)[0] ?? ''
  if (isPathInside(resolvedRoot, resolvedTarget) && isDataDirectoryName(firstComponent))
    throw new WorkspacePathBoundaryError(message)
  await realpath(resolvedRoot)
  let realTarget: string
  try {
    realTarget = await realpath(resolvedTarget)
  } catch (error) {
    if (isNotFound(error)) return
    throw error
  }
  if (isPathInside(await realDataDirectoryOf(resolvedRoot), realTarget))
    throw new WorkspacePathBoundaryError(message)
}

/**
 * The target below the root as that is spelled here; undefined outside. Agents work in the real folder and name files by
 * it, which is another path where a link or a network drive leads to the project.
 */
async function spelledFromRoot(root: string, target: string): Promise<string | undefined> {
  const resolvedRoot = path.resolve(root)
  const resolvedTarget = path.resolve(target)
  if (isPathInside(resolvedRoot, resolvedTarget)) return resolvedTarget
  const realRoot = await realpath(resolvedRoot)
  if (!isPathInside(realRoot, resolvedTarget)) return undefined
  return path.join(resolvedRoot, path.relative(realRoot, resolvedTarget))
}

/** The check for the user's files: inside the workspace, and never inside its data directory. */
export async function resolveWorkspaceEntryPath(
  workspaceRoot: string,
  targetPath: string,
  options: WorkspaceEntryOptions = {},
): Promise<ContainedPath> {
  const target = await spelledFromRoot(workspaceRoot, targetPath)
  // Before the disk is asked for it: a text may name a file of another machine, which Windows would sign in to.
  if (target === undefined) throw new WorkspacePathBoundaryError(options.boundaryErrorMessage)
  await assertNotReservedPath(workspaceRoot, target, options.reservedPathErrorMessage)
  const contained = await resolveContainedPath(workspaceRoot, target, options)
  // A missing file below a link into the data directory only shows itself here.
  if (isPathInside(await realDataDirectoryOf(workspaceRoot), contained.canonicalPath))
    throw new WorkspacePathBoundaryError(options.reservedPathErrorMessage ?? RESERVED)
  const names = path.relative(contained.canonicalRootPath, contained.canonicalPath).split(path.sep)
  if (options.sparesGit && names.some(isGitName)) throw new WorkspacePathBoundaryError(RESERVED_FOR_GIT)
  return contained
}

/**
 * A checked path as the disk spells it. Where other letter cases and accents name the same file, whoever knows files by
 * their paths would take it for another one.
 */
export function spelledOnDisk(root: string, entry: ContainedPath): string {
  const onDisk = path.join(path.resolve(root), path.relative(entry.canonicalRootPath, entry.canonicalPath))
  // Behind a link lies an entry of another name.
  return nameCompareKey(onDisk) === nameCompareKey(entry.resolvedPath) ? onDisk : entry.resolvedPath
}

/** The check for a data directory's own files. The directory may still be missing; it is never a link. */
export async function resolveDataDirectoryPath(
  dataDirectory: string,
  target: string,
  options: DataPathOptions = {},
): Promise<ContainedPath> {
  const boundaryErrorMessage = options.boundaryErrorMessage ?? OUTSIDE_DATA_DIRECTORY
  const root = path.resolve(dataDirectory)
  const resolvedPath = path.resolve(target)
  const entry = await entryStatus(root)
  if (entry) {
    if (!entry.isDirectory()) throw new WorkspacePathBoundaryError(boundaryErrorMessage)
    return resolveContainedPath(root, resolvedPath, {
      allowMissing: options.allowMissing,
      allowWorkspaceRoot: options.allowRoot,
      boundaryErrorMessage,
    })
  }
  const relative = path.relative(root, resolvedPath)
  if (!isPathInside(root, resolvedPath) || (relative === '' && !options.allowRoot))
    throw new WorkspacePathBoundaryError(boundaryErrorMessage)
  const { canonicalPath: canonicalRootPath } = await resolveContainedPath(path.dirname(root), root, {
    allowMissing: true,
    boundaryErrorMessage,
  })
  return { canonicalPath: path.join(canonicalRootPath, relative), canonicalRootPath, resolvedPath }
}

export function resolveProjectDataPath(
  workspaceRoot: string,
  target: string,
  options?: DataPathOptions,
): Promise<ContainedPath> {
  return resolveDataDirectoryPath(projectDataDirectoryOf(workspaceRoot), target, options)
}

/** The workspace's data directory, created when missing. */
export async function assertProjectDataDirectory(workspaceRoot: string): Promise<string> {
  const dataDirectory = projectDataDirectoryOf(workspaceRoot)
  await resolveContainedPath(workspaceRoot, dataDirectory, {
    allowMissing: true,
    boundaryErrorMessage: DATA_DIRECTORY_ELSEWHERE,
  })
  const existing = await entryStatus(dataDirectory)
  if (existing && !existing.isDirectory()) throw new WorkspacePathBoundaryError(DATA_DIRECTORY_ELSEWHERE)
  if (!existing) {
    // Not recursive: where a system allows no folders that never ends.
    await mkdir(dataDirectory).catch(error => {
      if (fileErrorCode(error) !== 'EEXIST') throw error
    })
  }
  // Looked at again, because another program may have put a link there in between.
  if (!(await entryStatus(dataDirectory))?.isDirectory())
    throw new WorkspacePathBoundaryError(DATA_DIRECTORY_ELSEWHERE)
  return dataDirectory
}

/** The entry itself: a link is never followed. */
async function entryStatus(target: string) {
  try {
    return await lstat(target)
  } catch (error) {
    if (isNotFound(error)) return undefined
    throw error
  }
}

async function entryExists(target: string): Promise<boolean> {
  return (await entryStatus(target)) !== undefined
}
