import type { Dirent } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import path from 'node:path'

export type ListedEntry = Pick<Dirent, 'isDirectory' | 'isFile' | 'isSymbolicLink' | 'name'>

/**
 * What a folder holds. Windows lists the files of some cloud folders as links, which they aren't: a link may lead out of a
 * stranger's project, and is shown, searched and imported nowhere.
 */
export async function listEntries(folder: string): Promise<ListedEntry[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  if (!entries.some(entry => entry.isSymbolicLink())) return entries
  return Promise.all(entries.map(entry => (entry.isSymbolicLink() ? lookAt(folder, entry) : entry)))
}

async function lookAt(folder: string, entry: Dirent): Promise<ListedEntry> {
  try {
    return Object.assign(await lstat(path.join(folder, entry.name)), { name: entry.name })
  } catch {
    // Gone again.
    return entry
  }
}
