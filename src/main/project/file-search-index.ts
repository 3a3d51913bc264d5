import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { fileTypeFromName } from '../../shared/file-types.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'

const MAX_DIRECTORIES = 2_000
const MAX_FILES = 20_000
/** Read at the same time. More only makes them wait for each other. */
const READ_TOGETHER = 32

const GENERATED = new Set(['build', 'coverage', 'dist', 'node_modules', 'out', 'target'])
const UNREADABLE = new Set(['EACCES', 'ENOENT', 'ENOTDIR', 'EPERM'])

/** Whether programs fill the folder, not people. */
export function isGeneratedFolder(name: string): boolean {
  return GENERATED.has(name)
}

async function readEntries(folder: string): Promise<Dirent[]> {
  try {
    return await readdir(folder, { withFileTypes: true })
  } catch (error) {
    if (UNREADABLE.has((error as NodeJS.ErrnoException).code ?? '')) return []
    throw error
  }
}

/** All files of a project for searching by name, from the outside in until the limits are reached. */
export async function buildFileSearchIndex(root: string): Promise<WorkspaceTreeEntry[]> {
  const files: WorkspaceTreeEntry[] = []
  const queue = [root]
  for (let read = 0; read < queue.length && read < MAX_DIRECTORIES && files.length < MAX_FILES; ) {
    const folders = queue.slice(read, Math.min(read + READ_TOGETHER, MAX_DIRECTORIES))
    read += folders.length
    const listings = await Promise.all(folders.map(readEntries))
    for (const [index, entries] of listings.entries()) {
      for (const entry of entries) {
        if (entry.name.startsWith('.')) continue
        const entryPath = path.join(folders[index]!, entry.name)
        if (entry.isDirectory()) {
          if (!isGeneratedFolder(entry.name)) queue.push(entryPath)
        } else if (entry.isFile() && files.length < MAX_FILES) {
          const fileType = fileTypeFromName(entry.name)
          files.push({ kind: 'file', name: entry.name, path: entryPath, ...(fileType && { fileType }) })
        }
      }
    }
  }
  const byPath = new Intl.Collator()
  return files.sort((a, b) => byPath.compare(a.path, b.path))
}
