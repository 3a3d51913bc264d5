import { lstat, readdir, stat } from 'node:fs/promises'
import path from 'node:path'
import { checkEntryName, type FileNameCheck, nameCompareKey } from '../../shared/entry-names.ts'
import type { WorkspaceFileType } from '../../shared/workspace-record.ts'
import { UserError } from '../base/user-error.ts'
import { isPathInside, resolveWorkspaceEntryPath, spelledOnDisk } from '../base/workspace-paths.ts'
import { WORKSPACE_CHANGED } from '../project/current-workspace.ts'

/** An entry of the project, or the folder that one goes to, after its path has been checked. */
export interface CheckedEntry {
  entryPath: string
  /** With every link on the way resolved. */
  realPath: string
  isFolder: boolean
}

const DESTINATION_OUTSIDE = 'The destination is outside the current workspace.'

/** What the user wants to change. Links are left alone, because what they name may be anywhere. */
export async function checkedEntry(
  workspacePath: string,
  target: string,
  linkMessage: string,
): Promise<CheckedEntry> {
  if (path.relative(workspacePath, target) === '') throw new UserError(WORKSPACE_CHANGED)
  const checked = await resolveWorkspaceEntryPath(workspacePath, target, {
    boundaryErrorMessage: 'The entry is outside the current workspace.',
  })
  const entry = await lstat(checked.resolvedPath)
  if (entry.isSymbolicLink()) throw new UserError(linkMessage, { code: 'BAD_REQUEST' })
  return {
    entryPath: spelledOnDisk(workspacePath, checked),
    isFolder: entry.isDirectory(),
    realPath: checked.canonicalPath,
  }
}

export async function checkedDestination(workspacePath: string, folder: string): Promise<CheckedEntry> {
  const checked = await resolveWorkspaceEntryPath(workspacePath, folder, {
    allowWorkspaceRoot: true,
    boundaryErrorMessage: DESTINATION_OUTSIDE,
  })
  if (!(await stat(checked.canonicalPath)).isDirectory())
    throw new UserError('The destination is not a folder.', { code: 'BAD_REQUEST' })
  return { entryPath: spelledOnDisk(workspacePath, checked), isFolder: true, realPath: checked.canonicalPath }
}

/** Where an entry of that name would stand. It may exist. */
export async function checkedNewPath(
  workspacePath: string,
  folder: string,
  name: string,
  boundaryErrorMessage: string = DESTINATION_OUTSIDE,
): Promise<string> {
  const target = path.join(folder, name)
  const options = { allowMissing: true, boundaryErrorMessage }
  return (await resolveWorkspaceEntryPath(workspacePath, target, options)).resolvedPath
}

export function assertNotIntoItself(entry: CheckedEntry, destination: CheckedEntry, message: string): void {
  if (entry.isFolder && isPathInside(entry.realPath, destination.realPath))
    throw new UserError(message, { code: 'BAD_REQUEST' })
}

/** Judges a name against what stands in the folder. Names that can't be used at all are refused. */
export async function checkNameIn(
  folder: string,
  value: string,
  options: { currentName?: string; fileType?: WorkspaceFileType } = {},
): Promise<Exclude<FileNameCheck, { kind: 'invalid' }>> {
  const siblingNames = await readdir(folder)
  const check = checkEntryName({ ...options, siblingNames, targetDirectoryPath: folder, value })
  if (check.kind === 'invalid') throw new UserError(check.message, { code: 'BAD_REQUEST' })
  return check
}

/** The names that stand in the way of new entries, be it in the folder already or among the new ones. */
export async function collidingNames(folder: string, names: readonly string[]): Promise<string[]> {
  const taken = new Map((await readdir(folder)).map(name => [nameCompareKey(name), name]))
  return names.flatMap(name => {
    const existing = taken.get(nameCompareKey(name))
    if (existing === undefined) taken.set(nameCompareKey(name), name)
    return existing ?? []
  })
}
