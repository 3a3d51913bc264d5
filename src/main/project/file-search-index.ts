import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { fileTypeFromName } from '../../shared/file-types.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { fileErrorCode } from './file-errors.ts'

const MAX_DIRECTORIES = 2_000
const MAX_FILES = 20_000

const GENERATED = new Set(['build', 'coverage', 'dist', 'node_modules', 'out', 'target'])
const UNREADABLE = ['EACCES', 'ENOENT', 'ENOTDIR', 'EPERM']

/** Whether programs fill the folder, not people. */
export function isGeneratedFolder(name: string): boolean {
  return GENERATED.has(name)
}

/** What the walk has found in a folder, each under the text that gives it its place among the others. */
type Content = [place: string, entry: WorkspaceTreeEntry | Content][]

/** All files of a project for searching by name, from the outside in until the limits are reached; in order of path. */
export async function buildFileSearchIndex(root: string): Promise<WorkspaceTreeEntry[]> {
  const top: Content = []
  let level = [{ content: top, folderPath: root.endsWith(path.sep) ? root : root + path.sep }]
  let directoryCount = 0
  let fileCount = 0
  while (level.length > 0 && fileCount < MAX_FILES) {
    const folders = level.slice(0, MAX_DIRECTORIES - directoryCount)
    directoryCount += folders.length
    level = []
    const listings = await Promise.all(folders.map(({ folderPath }) => readEntries(folderPath)))
    for (const [index, entries] of listings.entries()) {
      const { content, folderPath } = folders[index]!
      for (const entry of entries) {
        const { name } = entry
        if (name.startsWith('.')) continue
        if (entry.isDirectory()) {
          if (isGeneratedFolder(name)) continue
          const below: Content = []
          content.push([name + path.sep, below])
          level.push({ content: below, folderPath: folderPath + name + path.sep })
        } else if (entry.isFile() && fileCount < MAX_FILES) {
          fileCount += 1
          const fileType = fileTypeFromName(name)
          content.push([name, { kind: 'file', name, path: folderPath + name, ...(fileType && { fileType }) }])
        }
      }
    }
  }
  return inOrder(top, [])
}

async function readEntries(folder: string): Promise<Dirent[]> {
  try {
    return await readdir(folder, { withFileTypes: true })
  } catch (error) {
    if (UNREADABLE.includes(fileErrorCode(error) ?? '')) return []
    throw error
  }
}

const byPlace = new Intl.Collator()

/** Folder by folder, because comparing whole paths takes many times longer than reading the disk. */
function inOrder(content: Content, files: WorkspaceTreeEntry[]): WorkspaceTreeEntry[] {
  content.sort(([a], [b]) => byPlace.compare(a, b))
  for (const [, entry] of content) {
    if (Array.isArray(entry)) inOrder(entry, files)
    else files.push(entry)
  }
  return files
}
