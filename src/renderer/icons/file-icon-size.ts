import { useSyncExternalStore } from 'react'

export type FileIconSize = 16 | 18
export const FILE_ICON_SIZE_KEY = 'corvana:workspace-file-icon-size'

let size: FileIconSize = 16
const subscribers = new Set<() => void>()

function subscribe(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  return () => subscribers.delete(subscriber)
}

/** The one size of icons in the Tasks and the Files tree. */
export function useFileIconSize(): FileIconSize {
  return useSyncExternalStore(subscribe, () => size)
}

export function setFileIconSize(next: FileIconSize): void {
  if (next === size) return
  size = next
  try {
    localStorage.setItem(FILE_ICON_SIZE_KEY, String(next))
  } catch {
    // The size still holds for this page.
  }
  for (const subscriber of subscribers) subscriber()
}

/** `forced` wins over a size that the surrounding row gives its icons. */
export function fileIconSizeClass(size: FileIconSize, forced = false): string {
  if (forced) return size === 16 ? 'size-4!' : 'size-4.5!'
  return size === 16 ? 'size-4' : 'size-4.5'
}
