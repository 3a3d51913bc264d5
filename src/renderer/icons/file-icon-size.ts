import { keptText } from '../base/kept-value.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'

export type FileIconSize = 16 | 18
const FILE_ICON_SIZE_KEY = 'corvana:workspace-file-icon-size'

const fileIconSize = new ValueStore<FileIconSize>(16)

/** The one size of icons in the Tasks and the Files tree. */
export function useFileIconSize(): FileIconSize {
  return useStoreValue(fileIconSize)
}

export function setFileIconSize(next: FileIconSize): void {
  if (next === fileIconSize.get()) return
  keptText(FILE_ICON_SIZE_KEY, stored => stored, '').write(String(next))
  fileIconSize.set(next)
}

/** `forced` wins over a size that the surrounding row gives its icons. */
export function fileIconSizeClass(size: FileIconSize, forced = false): string {
  if (forced) return size === 16 ? 'size-4!' : 'size-4.5!'
  return size === 16 ? 'size-4' : 'size-4.5'
}
