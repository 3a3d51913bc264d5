import { realpath } from 'node:fs/promises'
import path from 'node:path'
import { isGeneratedFolder } from '../base/file-search-index.ts'
import { FolderTreeWatch } from './folder-tree-watch.ts'

/** Hears of the changes one by one, as they happen. Hidden entries and what lies below them are left out. */
export interface FolderChangeListener {
  /** The named entry of the folder came, went or was written to; without a name, anything in the folder may have. */
  changed(folderPath: string, name?: string): void
  /** Changes may have been missed. The watch is no good any more; begin a new one and read the tree again. */
  lost(): void
}

export interface FolderWatch {
  /** Somebody looks into this folder, so its changes matter even if it is one that programs fill. */
  include(folderPath: string): void
  end(): Promise<void>
}

/** Watches everything below a folder. Paths are reported as the folder was given, also when it is a link. */
export async function watchFolder(folderPath: string, listener: FolderChangeListener): Promise<FolderWatch> {
  if (process.platform !== 'linux') return watchFolderNatively(folderPath, listener)
  const watch = new FolderTreeWatch(folderPath, listener)
  await watch.start()
  return watch
}

/** For the systems that watch whole trees themselves. On Linux this package overlooks folders in new or moved ones. */
export async function watchFolderNatively(
  folderPath: string,
  listener: FolderChangeListener,
): Promise<FolderWatch> {
  const { subscribe } = await import('@parcel/watcher')
  const realFolder = await realpath(folderPath)
  const included = new Set<string>()
  const subscription = await subscribe(realFolder, (error, events) => {
    if (error) return listener.lost()
    for (const event of events) {
      const names = path.relative(realFolder, event.path).split(path.sep)
      const name = names.pop()
      const changedFolder = path.join(folderPath, ...names)
      // The package ends its watch with the folder, and doesn't notice when that comes back.
      if (!name && event.type === 'delete') listener.lost()
      else if (!name) listener.changed(folderPath)
      else if (isHiddenPath([...names, name])) continue
      else if (included.has(changedFolder) || !names.some(isGeneratedFolder))
        listener.changed(changedFolder, name)
    }
  })
  return { end: () => subscription.unsubscribe(), include: changedFolder => included.add(changedFolder) }
}

/** Takes the names on the way from the watched folder. */
export function isHiddenPath(names: readonly string[]): boolean {
  return names.some(name => name.startsWith('.'))
}
