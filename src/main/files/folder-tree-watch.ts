import { type FSWatcher, lstatSync, watch } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { fileErrorCode } from '../base/file-errors.ts'
import { isGeneratedFolder } from '../base/file-search-index.ts'
import type { FolderChangeListener, FolderWatch } from './folder-watch.ts'

/** Half of the changes that the kernel keeps for a slow reader. It drops what comes beyond, and Node doesn't say so. */
const SUSPICIOUS_BURST = 8192
const READ_TOGETHER = 16

interface WatchedFolder {
  folderPath: string
  watcher: FSWatcher
  children: Map<string, WatchedFolder>
  /** Programs fill it, or one above it. */
  isGenerated: boolean
  isEnded?: true
}

/**
 * Watches a tree on Linux, where each folder needs a watch of its own. Folders that programs fill, such as
 * `node_modules`, have more of them than all the others together, so those are left out until somebody includes them.
 */
export class FolderTreeWatch implements FolderWatch {
  readonly #rootPath: string
  readonly #listener: FolderChangeListener
  #root: WatchedFolder | undefined
  /** The generated folders that somebody has looked into. A program may put new ones in their place. */
  readonly #included = new Set<string>()
  #burst = 0
  #isSystemFull = false

  constructor(rootPath: string, listener: FolderChangeListener) {
    this.#rootPath = rootPath
    this.#listener = listener
  }

  async start(): Promise<void> {
    this.#root = this.#watch(this.#rootPath, false)
    await this.#watchBelow(this.#root)
  }

  async end(): Promise<void> {
    if (this.#root) unwatch(this.#root)
    this.#root = undefined
  }

  include(folderPath: string): void {
    let folder = this.#root
    for (const name of path.relative(this.#rootPath, folderPath).split(path.sep).filter(Boolean)) {
      folder = folder && (folder.children.get(name) ?? this.#watchChild(folder, name))
      if (folder?.isGenerated) this.#included.add(folder.folderPath)
    }
  }

  #isWanted(parent: WatchedFolder, name: string): boolean {
    return !isGeneratedIn(parent, name) || this.#included.has(path.join(parent.folderPath, name))
  }

  #watch(folderPath: string, isGenerated: boolean): WatchedFolder {
    const folder: WatchedFolder = {
      children: new Map(),
      folderPath,
      isGenerated,
      watcher: watch(folderPath, { persistent: false }, (event, name) => {
        this.#countBurst()
        if (name === null || name.startsWith('.')) return
        if (event === 'rename') {
          // The watched folder tells of its own end under its own name. Another may stand in its place by now.
          if (folder === this.#root && name === path.basename(folderPath)) return this.#listener.lost()
          this.#followEntry(folder, name)
        }
        this.#listener.changed(folderPath, name)
      }),
    }
    folder.watcher.on('error', () => this.#listener.lost())
    return folder
  }

  /** An entry came or went. A folder may have taken the name of one that has just gone, so it is always a new one. */
  #followEntry(parent: WatchedFolder, name: string): void {
    const before = parent.children.get(name)
    if (before) unwatch(before)
    parent.children.delete(name)
    // Somebody has just touched the entry, so the system answers from memory.
    const entry = lstatSync(path.join(parent.folderPath, name), { throwIfNoEntry: false })
    if (!entry?.isDirectory() || !this.#isWanted(parent, name)) return
    const folder = this.#watchChild(parent, name)
    if (!folder) return
    // What is known of the one before, or of an open one, no longer holds, also when the new one is empty.
    if (before || folder.isGenerated) this.#listener.changed(folder.folderPath)
    // Whatever was put inside before the watch began has made no sound.
    void this.#watchBelow(folder, ({ folderPath }) => this.#listener.changed(folderPath))
  }

  #watchChild(parent: WatchedFolder, name: string): WatchedFolder | undefined {
    if (this.#isSystemFull) return undefined
    try {
      const folder = this.#watch(path.join(parent.folderPath, name), isGeneratedIn(parent, name))
      parent.children.set(name, folder)
      return folder
    } catch (error) {
      // Gone again, or not ours to look into. Only a system that takes no more watches concerns all the others.
      this.#isSystemFull = ['ENOSPC', 'EMFILE'].includes(fileErrorCode(error) ?? '')
      if (this.#isSystemFull)
        console.warn('[corvana] The system watches no more folders, so some changes will show late.', error)
      return undefined
    }
  }

  /** A folder is listed after its watch has begun: what was there before is in the listing, the rest is heard. */
  async #watchBelow(top: WatchedFolder, found?: (folder: WatchedFolder) => void): Promise<void> {
    const folders = [top]
    const watchChildren = async (folder: WatchedFolder) => {
      // A folder that is gone again has no children.
      const entries = await readdir(folder.folderPath, { withFileTypes: true }).catch(() => [])
      if (folder.isEnded) return
      for (const entry of entries) {
        const { name } = entry
        if (!entry.isDirectory() || name.startsWith('.') || !this.#isWanted(folder, name)) continue
        const child = folder.children.has(name) ? undefined : this.#watchChild(folder, name)
        if (child) folders.push(child)
      }
      if (entries.length > 0) found?.(folder)
    }
    for (let next = 0; next < folders.length; ) {
      const batch = folders.slice(next, next + READ_TOGETHER)
      next += batch.length
      await Promise.all(batch.map(watchChildren))
    }
  }

  /** Waiting changes all arrive in one turn of the event loop, so a dropped one has a long row of others before it. */
  #countBurst(): void {
    this.#burst += 1
    if (this.#burst > 1) return
    setImmediate(() => {
      if (this.#burst >= SUSPICIOUS_BURST) this.#listener.lost()
      this.#burst = 0
    })
  }
}

function isGeneratedIn(parent: WatchedFolder, name: string): boolean {
  return parent.isGenerated || isGeneratedFolder(name)
}

function unwatch(folder: WatchedFolder): void {
  folder.isEnded = true
  folder.watcher.close()
  for (const child of folder.children.values()) unwatch(child)
}
