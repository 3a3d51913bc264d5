import { z } from 'zod'
import { isPathInsideRoot, lastPathSegment, rebasePath } from './file-paths.ts'
import { WORKSPACE_FILE_TYPES } from './workspace-record.ts'

/** The files and folders that stand above the project's file tree. They are kept in the workspace record's layout. */

const PinnedFileEntrySchema = z.object({
  fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
  kind: z.enum(['directory', 'file']),
  name: z.string(),
  path: z.string(),
})
export type PinnedFileEntry = z.infer<typeof PinnedFileEntrySchema>

type Layout = Record<string, unknown>
export const PINNED_FILES_LAYOUT_KEY = 'workspaceFilePinnedEntries'

/** Whatever else stands there is left out; each path counts once. */
export function readPinnedEntries(layout: Layout): PinnedFileEntry[] {
  const stored = layout[PINNED_FILES_LAYOUT_KEY]
  const byPath = new Map<string, PinnedFileEntry>()
  for (const value of Array.isArray(stored) ? stored : []) {
    const { data } = PinnedFileEntrySchema.safeParse(value)
    if (data && !byPath.has(data.path)) byPath.set(data.path, data)
  }
  return [...byPath.values()]
}

export function writePinnedEntries(layout: Layout, entries: readonly PinnedFileEntry[]): Layout {
  const stored = entries.map(({ fileType, kind, name, path }) => ({
    ...(fileType && { fileType }),
    kind,
    name,
    path,
  }))
  return { ...layout, [PINNED_FILES_LAYOUT_KEY]: stored }
}

/** Changes the pinned entries of a layout, which stays the same object when that changes nothing. */
export function changePinnedEntries(
  layout: Layout,
  change: (entries: PinnedFileEntry[]) => PinnedFileEntry[],
): Layout {
  const before = readPinnedEntries(layout)
  const after = change(before)
  const isSame = after.length === before.length && after.every((entry, index) => entry === before[index])
  return isSame ? layout : writePinnedEntries(layout, after)
}

/** After an entry was renamed or moved, with everything in it. */
export function rebasePinnedEntries(
  entries: readonly PinnedFileEntry[],
  oldPath: string,
  newPath: string,
): PinnedFileEntry[] {
  return entries.map(entry => {
    const path = rebasePath(entry.path, oldPath, newPath)
    return path === entry.path ? entry : { ...entry, name: lastPathSegment(path), path }
  })
}

/** After an entry was deleted, with everything in it. */
export function unpinDeletedEntries(entries: readonly PinnedFileEntry[], path: string): PinnedFileEntry[] {
  return entries.filter(entry => !isPathInsideRoot(path, entry.path))
}

/** Puts entries at a place among the pinned ones, which counts without them. Those that are pinned already move. */
export function placePinnedEntries(
  entries: readonly PinnedFileEntry[],
  placed: readonly PinnedFileEntry[],
  index: number,
): PinnedFileEntry[] {
  const paths = new Set(placed.map(entry => entry.path))
  const others = entries.filter(entry => !paths.has(entry.path))
  return others.toSpliced(index, 0, ...placed)
}
