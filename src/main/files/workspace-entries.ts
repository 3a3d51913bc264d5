import { isUtf8 } from 'node:buffer'
import { lstat, readdir } from 'node:fs/promises'
import path from 'node:path'
import { isTitledAsFile, setMarkdownTitle } from '../../shared/document/index.ts'
import type { EntryNameConflict } from '../../shared/entry-names.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import type { WorkspaceFileType } from '../../shared/workspace-record.ts'
import { serialiseRecord, writeFileAtomically } from '../base/atomic-write.ts'
import { createFile, createFolder, moveEntry } from '../base/entry-changes.ts'
import { isNameTaken } from '../base/exclusive-copy.ts'
import { isSystemFile } from '../base/file-search-index.ts'
import { readFileBytes } from '../base/read-file.ts'
import { moveToTrash } from '../base/trash.ts'
import { UserError } from '../base/user-error.ts'
import { resolveWorkspaceEntryPath } from '../base/workspace-paths.ts'
import { projectServices } from '../project/project-services.ts'
import { projectStore } from '../project/project-store.ts'
import { moveProjectEntry } from './entry-transfers.ts'
import { trackRenamedFile } from './file-analytics.ts'
import { betweenSaves, moveWithClaims } from './file-claims.ts'
import { isEditable } from './preview-text.ts'
import { checkedDestination, checkedEntry, checkedNewPath, checkNameIn } from './workspace-entry-paths.ts'

/*
 * What the Files panel and the agents do with the project's files. `workspacePath` is always the open project's folder,
 * checked by the caller; every other path is checked here.
 */

/** A name that is taken is an answer, not a failure, so that the page can ask for another one. */
export type NameTaken = { status: 'conflict'; conflict: EntryNameConflict }

export async function createWorkspaceEntry(
  workspacePath: string,
  request: {
    directoryPath: string
    fileType?: WorkspaceFileType
    kind: 'directory' | 'file'
    name: string
  },
): Promise<
  | {
      status: 'completed'
      kind: 'directory' | 'file'
      name: string
      path: string
      fileType?: WorkspaceFileType
    }
  | NameTaken
> {
  const { kind } = request
  const fileType = kind === 'file' ? request.fileType : undefined
  const folder = (await checkedDestination(workspacePath, request.directoryPath)).entryPath
  const check = await checkNameIn(folder, request.name, { fileType })
  if (check.kind === 'conflict') return { conflict: check.conflict, status: 'conflict' }
  const name = check.candidateName
  const entryPath = await checkedNewPath(workspacePath, folder, name)
  try {
    if (kind === 'directory') await createFolder(workspacePath, entryPath)
    else await createFile(workspacePath, entryPath, contentOfNewFile(name, fileType))
  } catch (error) {
    return nameTaken(error, folder, name)
  }
  return { fileType, kind, name, path: entryPath, status: 'completed' }
}

function contentOfNewFile(name: string, fileType: WorkspaceFileType | undefined): string {
  if (fileType === 'document') return setMarkdownTitle('', displayNameWithoutExtension(name, fileType))
  return fileType ? serialiseRecord({ type: fileType, version: 1 }) : '{}\n'
}

/** Passes on every failure but that of a name which somebody took a moment ago. */
function nameTaken(error: unknown, folder: string, name: string): NameTaken {
  if (!isNameTaken(error)) throw error
  return {
    conflict: {
      candidateName: name,
      existingName: name,
      reason: 'existing-entry',
      targetDirectoryPath: folder,
    },
    status: 'conflict',
  }
}

export async function renameWorkspaceEntry(
  workspacePath: string,
  request: { entryPath: string; name: string },
): Promise<{ status: 'completed'; entryPath: string; name: string } | NameTaken> {
  const entry = await checkedEntry(workspacePath, request.entryPath, 'Symbolic links cannot be renamed.')
  const folder = path.dirname(entry.entryPath)
  const check = await checkNameIn(folder, request.name, { currentName: path.basename(entry.entryPath) })
  if (check.kind === 'conflict') return { conflict: check.conflict, status: 'conflict' }
  const name = check.candidateName
  const target = await checkedNewPath(workspacePath, folder, name)
  if (check.kind === 'available') {
    try {
      await moveProjectEntry(workspacePath, entry, target)
    } catch (error) {
      return nameTaken(error, folder, name)
    }
  }
  return { entryPath: target, name, status: 'completed' }
}

/** A document's title is both its file's name and its heading, unless someone gave it a heading of its own. */
export async function renameWorkspaceDocument(
  workspacePath: string,
  request: {
    entryPath: string
    title: string
    /** The user left the title empty: the file is called "Untitled", and its text stays without a title. */
    preserveEmptyTitle?: boolean
  },
): Promise<{ status: 'completed'; entryPath: string; name: string; title: string } | NameTaken> {
  const notRegular = 'Only regular document files can be renamed.'
  const source = await checkedEntry(workspacePath, request.entryPath, notRegular)
  if (!(await lstat(source.entryPath)).isFile()) throw new UserError(notRegular, { code: 'BAD_REQUEST' })
  const wanted = request.title.trim()
  if (/[\r\n]/.test(wanted))
    throw new UserError('Document titles cannot contain line breaks.', { code: 'BAD_REQUEST' })
  const keepsText = request.preserveEmptyTitle === true && wanted === 'Untitled'
  const folder = path.dirname(source.entryPath)
  const currentName = path.basename(source.entryPath)

  for (let count = 1; ; count++) {
    const title = count === 1 ? wanted : `${wanted} (${count})`
    const check = await checkNameIn(folder, title, { currentName, fileType: 'document' })
    if (check.kind === 'conflict') {
      if (keepsText) continue
      return { conflict: check.conflict, status: 'conflict' }
    }
    const name = check.candidateName
    const target = await checkedNewPath(workspacePath, folder, name)
    const retitle = async () => {
      if (!keepsText)
        await writeTitle(workspacePath, target, displayNameWithoutExtension(currentName, 'document'), title)
    }
    try {
      if (check.kind === 'unchanged') await betweenSaves(projectStore(), workspacePath, retitle)
      else await moveDocument(workspacePath, source.entryPath, target, retitle)
    } catch (error) {
      const taken = nameTaken(error, folder, name)
      if (keepsText) continue
      return taken
    }
    trackRenamedFile(source.entryPath)
    return { entryPath: target, name, status: 'completed', title }
  }
}

/** The text is changed under the new name, so that there is one file at every moment, and always a whole one. */
async function moveDocument(
  workspacePath: string,
  source: string,
  target: string,
  retitle: () => Promise<void>,
): Promise<void> {
  const files = { from: source, to: target, workspacePath }
  await moveWithClaims(projectStore(), files, async () => {
    await moveEntry(workspacePath, source, target)
    try {
      await retitle()
    } catch (error) {
      await moveEntry(workspacePath, target, source)
      throw error
    }
  })
}

async function writeTitle(
  workspacePath: string,
  entryPath: string,
  oldTitle: string,
  title: string,
): Promise<void> {
  const { canonicalPath: filePath } = await resolveWorkspaceEntryPath(workspacePath, entryPath)
  const content = await readFileBytes(filePath, { isChecked: true })
  // Too long to be opened, so that nobody has seen its title.
  if (!isEditable(content.length)) return
  // In another encoding the text would not survive being read and written.
  if (!isUtf8(content)) return
  const text = content.toString('utf8')
  if (!isTitledAsFile(text, oldTitle)) return
  const titled = setMarkdownTitle(text, title)
  if (titled !== text) await writeFileAtomically(filePath, titled, { isChecked: true, isOfUser: true })
}

/** Moves the entry to the system's trash. Whatever goes wrong, it is then still there. */
export async function deleteWorkspaceEntry(
  workspacePath: string,
  request: {
    entryPath: string
    /** What the caller takes the entry for. */
    kind?: 'directory' | 'file'
    recursive?: boolean
  },
  trashItem: (entryPath: string) => Promise<void>,
): Promise<{ entryPath: string }> {
  const refuse = (message: string) => new UserError(message, { code: 'BAD_REQUEST' })
  const { entryPath, isFolder } = await checkedEntry(
    workspacePath,
    request.entryPath,
    'Symbolic links cannot be deleted.',
  )
  if (request.kind === 'file' && isFolder) throw refuse('This path is a folder, not a file.')
  if (request.kind === 'directory') {
    if (!isFolder) throw refuse('This path is a file, not a folder.')
    if (!request.recursive && !(await readdir(entryPath)).every(isSystemFile))
      throw refuse('The folder is not empty. Confirm the delete to move it to the Trash with its contents.')
  }
  if (!(await projectServices.closeOfficeEditors(entryPath)))
    throw new UserError('The file operation was cancelled because an Office document is still open.')
  try {
    await moveToTrash(workspacePath, entryPath, trashItem)
  } catch (error) {
    const name = path.basename(entryPath)
    throw new UserError(`"${name}" could not be moved to the Trash, so it was not deleted.`, { cause: error })
  }
  if (!isFolder) projectServices.analytics.track('Content Deleted', { object_kind: 'file', origin: 'user' })
  return { entryPath }
}
