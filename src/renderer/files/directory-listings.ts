import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'

type Listing = readonly WorkspaceTreeEntry[]

/** The listings of project folders as last read, for views that must know an entry's siblings. */
export const directoryListings = new ValueStore<ReadonlyMap<string, Listing>>(new Map())

export function recordListing(folder: string, listing: Listing): void {
  directoryListings.set(new Map(directoryListings.get()).set(folder, listing))
}

export function useDirectoryListing(folder: string | undefined): Listing | undefined {
  return useStoreValue(directoryListings, listings =>
    folder === undefined ? undefined : listings.get(folder),
  )
}
