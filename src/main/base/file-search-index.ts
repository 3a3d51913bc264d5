import path from 'node:path'
import { fileTypeFromName } from '../../shared/file-types.ts'
import type { WorkspaceFileType } from '../../shared/workspace-record.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { fileErrorCode } from './file-errors.ts'
import { type ListedEntry, listEntries } from './list-entries.ts'

const SEARCH_LIMITS = { directories: 2_000, files: 20_000 }

const GENERATED = new Set(['build', 'coverage', 'dist', 'node_modules', 'out', 'target'])
const UNREADABLE = ['EACCES', 'ENOENT', 'ENOTDIR', 'EPERM']

/** Whether programs fill the folder, not people. */
export function isGeneratedFolder(name: string): boolean {
  return GENERATED.has(name)
}

/** What file managers and office programs keep beside the user's files, and hide from him themselves. */
export function isSystemFile(name: string): boolean {
  return /^(?:\.DS_Store|desktop\.ini|thumbs\.db|icon\r|~\$.*)$/i.test(name)
}

/** A folder on the way. Its name ends with the separator, as it stands in the paths of what it holds. */
class IndexedFolder {
  readonly files: FoundFile[] = []
  readonly folders: IndexedFolder[] = []

  constructor(
    readonly name: string,
    readonly path: string,
  ) {}
}

class FoundFile implements WorkspaceTreeEntry {
  readonly kind = 'file'
  declare readonly fileType?: WorkspaceFileType

  constructor(
    readonly name: string,
    readonly path: string,
  ) {
    const fileType = fileTypeFromName(name)
    if (fileType) this.fileType = fileType
  }
}

/** The files of a project for searching by name, from the outside in until the limits are reached; in order of path. */
export function buildFileSearchIndex(rootPath: string): Promise<WorkspaceTreeEntry[]> {
  return findFiles(rootPath, SEARCH_LIMITS)
}

/** The same without limits, for what must not miss one. */
export async function findFiles(
  rootPath: string,
  limits = { directories: Number.POSITIVE_INFINITY, files: Number.POSITIVE_INFINITY },
): Promise<WorkspaceTreeEntry[]> {
  const root = new IndexedFolder('', rootPath.endsWith(path.sep) ? rootPath : rootPath + path.sep)
  let level = [root]
  let directoryCount = 0
  let fileCount = 0
  while (level.length > 0 && fileCount < limits.files) {
    const folders = level.slice(0, limits.directories - directoryCount)
    directoryCount += folders.length
    await Promise.all(folders.map(readFolder))
    for (const { files } of folders) {
      files.splice(limits.files - fileCount)
      fileCount += files.length
    }
    level = folders.flatMap(folder => folder.folders)
  }
  return filesInOrder(root, [])
}

async function readFolder(folder: IndexedFolder): Promise<void> {
  for (const entry of await readEntries(folder.path)) {
    const { name } = entry
    if (name[0] === '.' || isSystemFile(name)) continue
    if (entry.isFile()) folder.files.push(new FoundFile(name, folder.path + name))
    else if (entry.isDirectory() && !isGeneratedFolder(name))
      folder.folders.push(new IndexedFolder(name + path.sep, folder.path + name + path.sep))
  }
}

async function readEntries(folder: string): Promise<ListedEntry[]> {
  try {
    return await listEntries(folder)
  } catch (error) {
    if (UNREADABLE.includes(fileErrorCode(error) ?? '')) return []
    throw error
  }
}

const { compare } = new Intl.Collator()

/** Folder by folder, because comparing whole paths would take longer than reading the disk. */
function filesInOrder({ files, folders }: IndexedFolder, all: WorkspaceTreeEntry[]): WorkspaceTreeEntry[] {
  // Taken out: what is done with a folder would else keep its files in memory for some time.
  const entries = [...files.splice(0), ...folders]
    // The language's own order is slow to tell, and has little left to do after this one.
    .sort((a, b) => (a.name < b.name ? -1 : 1))
    .sort((a, b) => compare(a.name, b.name))
  for (const entry of entries) {
    if ('folders' in entry) filesInOrder(entry, all)
    else all.push(entry)
  }
  return all
}
