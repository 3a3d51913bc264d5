import { close, open, read } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { compareTreeEntries, sortTreeEntries } from '../../shared/entry-names.ts'
import { fileTypeFromName, type PreviewKind, previewKindForFile } from '../../shared/file-types.ts'
import { KeyedQueue } from '../../shared/queue.ts'
import type { WorkspaceFileType } from '../../shared/workspace-record.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { temporaryFileOwner } from '../base/atomic-write.ts'
import { isSystemFile } from '../base/file-search-index.ts'
import { type ListedEntry, listEntries } from '../base/list-entries.ts'

/** A file that names its type in more than this is no small JSON file, so reading on would be in vain. */
const SNIFFED_BYTES = 4096
const OPEN_TOGETHER = 32
const OPENING_BRACE = 0x7b
const TEXT_KINDS: PreviewKind[] = ['code', 'unknown']

interface KnownFolder {
  sorted: WorkspaceTreeEntry[]
  /** The same entries, from the second listing on: most folders are listed once, and a long one takes its time. */
  byName?: Map<string, WorkspaceTreeEntry>
  /** Names that have changed since their entry was made. */
  changed: Set<string>
}

/**
 * The project's folders as the Files panel shows them, each one level deep: no hidden entries and no links.
 *
 * Telling a file's type may take opening it, so entries are kept until somebody says that they have changed. Whoever
 * holds these listings must therefore hear of every change, or ask once with `listWorkspaceDirectory`.
 */
export class FolderListings {
  readonly #folders = new Map<string, KnownFolder>()
  /** One reader a folder: the second would take over entries that the first has just found to be old. */
  readonly #readers = new KeyedQueue()

  list(folder: string): Promise<WorkspaceTreeEntry[]> {
    return this.#readers.run(folder, async () => {
      const known = this.#folders.get(folder) ?? { changed: new Set(), sorted: [] }
      this.#folders.set(folder, known)
      const { changed } = known
      known.changed = new Set()
      try {
        known.sorted = await readFolder(folder, known, changed)
      } catch (error) {
        this.#folders.delete(folder)
        throw error
      }
      return known.sorted
    })
  }

  /** The entry has been created, changed or removed, and with a folder everything in it. */
  forget(entryPath: string): void {
    this.#folders.get(path.dirname(entryPath))?.changed.add(path.basename(entryPath))
    for (const folder of this.#folders.keys()) {
      if (folder === entryPath || folder.startsWith(entryPath + path.sep)) this.#folders.delete(folder)
    }
  }

  forgetAll(): void {
    this.#folders.clear()
  }
}

export function listWorkspaceDirectory(folder: string): Promise<WorkspaceTreeEntry[]> {
  return new FolderListings().list(folder)
}

async function readFolder(
  folder: string,
  known: KnownFolder,
  changed: ReadonlySet<string>,
): Promise<WorkspaceTreeEntry[]> {
  const prefix = folder.endsWith(path.sep) ? folder : folder + path.sep
  const entries = known.byName ?? new Map(known.sorted.map(entry => [entry.name, entry]))
  const listing = await listEntries(folder)
  const found: WorkspaceTreeEntry[] = []
  const gone = new Set<WorkspaceTreeEntry>()
  let keptCount = 0
  for (const entry of listing) {
    const { name } = entry
    if (name.startsWith('.')) void removeAbandonedWrite(prefix, name)
    const kind = visibleKind(entry)
    if (!kind) continue
    const before = entries.get(name)
    if (before?.kind === kind && !changed.has(name)) {
      keptCount += 1
      continue
    }
    if (before) gone.add(before)
    const path = prefix + name
    found.push(kind === 'file' ? { kind, name, path } : { children: [], kind, name, path })
  }
  await addFileTypes(found)

  // A long list mostly stays as it is, so what is missing is looked for only when the numbers tell that something is.
  if (keptCount + gone.size < entries.size) {
    const names = new Set(listing.flatMap(entry => (visibleKind(entry) ? entry.name : [])))
    for (const entry of entries.values()) if (!names.has(entry.name)) gone.add(entry)
  }
  if (known.byName || known.sorted.length > 0) {
    for (const entry of gone) entries.delete(entry.name)
    for (const entry of found) entries.set(entry.name, entry)
    known.byName = entries
  }
  const kept = gone.size > 0 ? known.sorted.filter(entry => !gone.has(entry)) : known.sorted
  return found.length > 0 ? insertSorted(kept, sortTreeEntries(found)) : kept
}

/** Hidden entries, links and devices are not shown. */
function visibleKind(entry: ListedEntry): 'directory' | 'file' | undefined {
  if (entry.name.startsWith('.') || isSystemFile(entry.name)) return undefined
  return entry.isFile() ? 'file' : entry.isDirectory() ? 'directory' : undefined
}

const ABANDONED_AFTER_MS = 10 * 60 * 1000

/** A save that a crash cut off leaves its temporary file beside the user's. One that still goes on is younger. */
async function removeAbandonedWrite(folderPrefix: string, name: string): Promise<void> {
  if (temporaryFileOwner(name) === undefined) return
  try {
    const { mtimeMs } = await stat(folderPrefix + name)
    if (Date.now() - mtimeMs > ABANDONED_AFTER_MS) await rm(folderPrefix + name)
  } catch {
    // Finished meanwhile, or not ours to remove. The listing is right either way.
  }
}

/** Both lists are in order. Usually a few entries come into a long list, so each looks for its place by halves. */
function insertSorted(
  entries: readonly WorkspaceTreeEntry[],
  added: readonly WorkspaceTreeEntry[],
): WorkspaceTreeEntry[] {
  if (entries.length === 0) return [...added]
  const result: WorkspaceTreeEntry[] = []
  let next = 0
  for (const entry of added) {
    let low = next
    for (let high = entries.length; low < high; ) {
      const middle = (low + high) >> 1
      if (compareTreeEntries(entries[middle]!, entry) <= 0) low = middle + 1
      else high = middle
    }
    while (next < low) result.push(entries[next++]!)
    result.push(entry)
  }
  while (next < entries.length) result.push(entries[next++]!)
  return result
}

async function addFileTypes(entries: readonly WorkspaceTreeEntry[]): Promise<void> {
  const unnamed: WorkspaceTreeEntry[] = []
  for (const entry of entries) {
    if (entry.kind === 'directory') continue
    const fileType = fileTypeFromName(entry.name)
    if (fileType) entry.fileType = fileType
    // Media are never ours, and opening a picture that lies in the cloud would fetch it.
    else if (TEXT_KINDS.includes(previewKindForFile(entry.name))) unnamed.push(entry)
  }
  const files = unnamed.values()
  await Promise.all(
    Array.from({ length: Math.min(OPEN_TOGETHER, unnamed.length) }, () => {
      const start = Buffer.allocUnsafe(SNIFFED_BYTES)
      return new Promise<void>(done => readNextType(files, start, done))
    }),
  )
}

/** With callbacks, because promises would double the time, and a folder may hold 50,000 files. */
function readNextType(files: Iterator<WorkspaceTreeEntry>, start: Buffer, done: () => void): void {
  const { value: entry } = files.next() as { value?: WorkspaceTreeEntry }
  if (!entry) {
    done()
    return
  }
  open(entry.path, 'r', (unreadable, file) => {
    if (unreadable) {
      readNextType(files, start, done)
      return
    }
    read(file, start, 0, SNIFFED_BYTES, 0, (_error, length = 0) => {
      const fileType = typeNamedIn(start, length)
      if (fileType) entry.fileType = fileType
      close(file, () => readNextType(files, start, done))
    })
  })
}

function typeNamedIn(content: Buffer, length: number): WorkspaceFileType | undefined {
  let first = 0
  while (first < length && ' \t\r\n'.includes(String.fromCharCode(content[first]!))) first += 1
  if (first === length || content[first] !== OPENING_BRACE) return undefined
  try {
    const { type } = JSON.parse(content.toString('utf8', first, length)) as { type?: unknown }
    return type === 'canvas' || type === 'table' ? type : undefined
  } catch {
    // Longer than what was read, or not JSON: in either case not one of ours.
    return undefined
  }
}
