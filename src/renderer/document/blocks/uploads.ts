import { useUploadLoading } from '@blocknote/react'
import { useStoreValue, ValueStore } from '../../base/value-store.ts'

/** Blocks whose files are being stored, or are the next ones. The kit only tells of the one under way. */
const uploading = new ValueStore<ReadonlySet<string>>(new Set())

export function setUploading(blockIds: readonly string[], isUploading: boolean): void {
  const ids = new Set(uploading.get())
  for (const id of blockIds) isUploading ? ids.add(id) : ids.delete(id)
  uploading.set(ids)
}

export function useIsUploading(blockId: string): boolean {
  const isWaiting = useStoreValue(uploading, ids => ids.has(blockId))
  return useUploadLoading(blockId) || isWaiting
}
