import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import type { TreeRow } from '../controls/tree/SidebarTree.tsx'
import type { Listing } from './project-tree.ts'

/** One line of a tree of files. */
export interface EntryRow extends TreeRow {
  entry: WorkspaceTreeEntry
  /** From 1, among the entries of the same folder. */
  position: number
  setSize: number
}

/** The rows of these entries and, below each open folder, of what is in it. */
export function entryRows(
  entries: Listing,
  options: {
    /** A file may stand in one tree twice, so its path alone doesn't always tell its row. */
    idOf: (entry: WorkspaceTreeEntry, parentId: string | undefined) => string
    isOpen: (id: string) => boolean
    listings: ReadonlyMap<string, Listing>
  },
): EntryRow[] {
  const rows: EntryRow[] = []
  const add = (listing: Listing, level: number, parentId?: string) => {
    listing.forEach((entry, index) => {
      const id = options.idOf(entry, parentId)
      const { length: setSize } = listing
      const row: EntryRow = { entry, id, level, position: index + 1, setSize }
      rows.push(row)
      if (entry.kind === 'file') return
      row.isExpanded = options.isOpen(id)
      if (row.isExpanded) add(options.listings.get(entry.path) ?? [], level + 1, id)
    })
  }
  add(entries, 1)
  return rows
}
