import { checkEntryName, type FileNameCheck, NAME_EXISTS_MESSAGE } from '../../shared/entry-names.ts'
import { lastPathSegment, parentPath } from '../../shared/file-paths.ts'
import { fileTypeFromName } from '../../shared/file-types.ts'
import { ipc } from '../base/ipc.ts'
import { directoryListings, recordListing } from './directory-listings.ts'

/** Reads the names that a file's new one must differ from. */
export async function readNamesBeside(filePath: string, rootPath: string): Promise<void> {
  const directoryPath = parentPath(filePath)
  try {
    const { children } = await ipc.client.workspace.readWorkspaceDirectory({ directoryPath, rootPath })
    recordListing(directoryPath, children)
  } catch (error) {
    console.warn('The names beside a file could not be read.', error)
  }
}

/** Judges what somebody wants to call a file, or a folder, whose names beside it are known. */
export function checkNewName(
  path: string,
  value: string,
  siblings: readonly { name: string }[],
  kind: 'directory' | 'file' = 'file',
): FileNameCheck {
  return checkEntryName({
    currentName: lastPathSegment(path),
    fileType: kind === 'file' ? fileTypeFromName(path) : undefined,
    siblingNames: siblings.map(entry => entry.name),
    targetDirectoryPath: parentPath(path),
    value,
  })
}

/** Judges a title as its file's name. Undefined while the names beside the file are not known. */
export function checkFileTitle(
  filePath: string,
  value: string,
  listings = directoryListings.get(),
): FileNameCheck | undefined {
  const siblings = listings.get(parentPath(filePath))
  return siblings && checkNewName(filePath, value, siblings)
}

/** What to tell the user of a name that can't be used. */
export function refusalOf(check: FileNameCheck | undefined): string | undefined {
  if (check?.kind === 'conflict') return NAME_EXISTS_MESSAGE
  return check?.kind === 'invalid' ? check.message : undefined
}
