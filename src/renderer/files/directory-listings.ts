import { useCallback, useSyncExternalStore } from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'

type Listing = readonly WorkspaceTreeEntry[]

const listings = new Map<string, Listing>()
const subscribers = new Map<string, Set<() => void>>()

function notify(folder: string): void {
  for (const subscriber of subscribers.get(folder) ?? []) subscriber()
}

/** The listings of project folders as last read, for views that must know an entry's siblings. */
export const directoryListings = {
  get: (folder: string): Listing | undefined => listings.get(folder),
  set(folder: string, listing: Listing): void {
    listings.set(folder, listing)
    notify(folder)
  },
  clear(): void {
    const folders = [...listings.keys()]
    listings.clear()
    folders.forEach(notify)
  },
  subscribe(folder: string, subscriber: () => void): () => void {
    const folderSubscribers = subscribers.get(folder) ?? new Set()
    subscribers.set(folder, folderSubscribers.add(subscriber))
    return () => {
      folderSubscribers.delete(subscriber)
      if (folderSubscribers.size === 0) subscribers.delete(folder)
    }
  },
}

export function useDirectoryListing(folder: string | undefined): Listing | undefined {
  const subscribe = useCallback(
    (changed: () => void) =>
      folder === undefined ? () => undefined : directoryListings.subscribe(folder, changed),
    [folder],
  )
  return useSyncExternalStore(subscribe, () => (folder === undefined ? undefined : listings.get(folder)))
}
