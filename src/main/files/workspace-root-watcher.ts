import { stat } from 'node:fs/promises'
import path from 'node:path'
import type { WorkspaceSyncEvent, WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { isPathInside } from '../base/workspace-paths.ts'
import { FolderListings, listWorkspaceDirectory } from './folder-listings.ts'
import { type FolderWatch, isHiddenPath, watchFolder } from './folder-watch.ts'

const DEBOUNCE_MS = 75
/** Where more folders change at once, reading the tree again costs the page less than taking in each of them. */
const MAX_REFRESHED_FOLDERS = 32
/** While changes keep coming, each event is followed by a pause of so many times the work that it took. */
const PAUSE_PER_WORK = 5
const MAX_PAUSE_MS = 600
const RETURN_CHECK_MS = 1000

type Listener = (event: WorkspaceSyncEvent) => void

/** Watches the open project's folder, and tells the page which of its directories look different now. */
export class WorkspaceRootWatcher {
  readonly #debounceMs: number
  readonly #listeners = new Set<Listener>()
  readonly #listings = new FolderListings()
  #rootPath: string | undefined
  #watch: FolderWatch | undefined
  #isStarting = false
  /** Only the newest request for a root may change anything. */
  #request = 0
  readonly #changedFolders = new Set<string>()
  #needsFullRefresh = false
  #timer: NodeJS.Timeout | undefined
  #isSending = false
  /** Before this time, more changes are only gathered. */
  #quietUntil = 0

  constructor(debounceMs: number = DEBOUNCE_MS) {
    this.#debounceMs = debounceMs
  }

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** A listing for the page. What is known from earlier ones holds only for folders whose changes are heard. */
  list(folderPath: string): Promise<WorkspaceTreeEntry[]> {
    const isHeard =
      this.#rootPath !== undefined &&
      isPathInside(this.#rootPath, folderPath) &&
      !isHiddenPath(path.relative(this.#rootPath, folderPath).split(path.sep))
    if (!this.#watch || !isHeard) return listWorkspaceDirectory(folderPath)
    this.#watch.include(folderPath)
    return this.#listings.list(folderPath)
  }

  /** Never fails: a folder that can't be watched is shown all the same. */
  async setRoot(folder: string | undefined): Promise<void> {
    const rootPath = folder === undefined ? undefined : path.resolve(folder)
    if (rootPath === this.#rootPath && (this.#watch || this.#isStarting)) return
    const request = ++this.#request
    const isCurrent = () => request === this.#request
    this.#rootPath = rootPath
    this.#isStarting = rootPath !== undefined
    await this.#stop()
    if (!isCurrent() || rootPath === undefined) return
    const isFolder = await isDirectory(rootPath)
    const watch = isFolder ? await this.#startWatch(rootPath, isCurrent) : undefined
    if (!isCurrent()) return endWatch(watch)
    this.#isStarting = false
    this.#watch = watch
    // What changed before the watch began is known to nobody.
    if (isFolder) this.#refreshAll()
    else this.#rootPath = undefined
  }

  async #startWatch(rootPath: string, isCurrent: () => boolean): Promise<FolderWatch | undefined> {
    try {
      return await watchFolder(rootPath, {
        changed: (folderPath, name) => isCurrent() && this.#changed(folderPath, name),
        lost: () => isCurrent() && this.#startAgain(rootPath),
      })
    } catch (error) {
      console.warn(`[corvana] Changes in "${rootPath}" can't be watched:`, error)
      return undefined
    }
  }

  async #startAgain(rootPath: string): Promise<void> {
    this.#rootPath = undefined
    const started = this.setRoot(rootPath)
    const request = this.#request
    await started
    if (request !== this.#request || this.#rootPath !== undefined) return
    // The folder itself has gone; the page learns that when it reads the tree.
    this.#emit(fullRefreshOf(rootPath))
    this.#awaitReturn(rootPath)
  }

  /** A drive that was unplugged, or a folder that another program puts in place anew, comes back after a while. */
  #awaitReturn(rootPath: string): void {
    const request = this.#request
    this.#timer = setTimeout(async () => {
      const isBack = await isDirectory(rootPath)
      if (request !== this.#request) return
      if (isBack) await this.setRoot(rootPath)
      else this.#awaitReturn(rootPath)
    }, RETURN_CHECK_MS)
    this.#timer.unref()
  }

  async dispose(): Promise<void> {
    this.#request += 1
    this.#listeners.clear()
    this.#rootPath = undefined
    this.#isStarting = false
    await this.#stop()
  }

  async #stop(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#changedFolders.clear()
    this.#needsFullRefresh = false
    this.#listings.forgetAll()
    const watch = this.#watch
    this.#watch = undefined
    await endWatch(watch)
  }

  #changed(folderPath: string, name?: string): void {
    this.#listings.forget(name === undefined ? folderPath : path.join(folderPath, name))
    this.#changedFolders.add(folderPath)
    this.#schedule()
  }

  #refreshAll(): void {
    this.#listings.forgetAll()
    this.#needsFullRefresh = true
    this.#schedule()
  }

  #schedule(): void {
    if (this.#timer || this.#isSending) return
    const delay = Math.max(this.#debounceMs, this.#quietUntil - performance.now())
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      void this.#send()
    }, delay)
    this.#timer.unref()
  }

  async #send(): Promise<void> {
    const request = this.#request
    const rootPath = this.#rootPath
    if (rootPath === undefined) return
    const started = performance.now()
    this.#isSending = true
    const event = await this.#nextEvent(rootPath)
    this.#isSending = false
    if (request === this.#request) {
      this.#emit(event)
      const pause = event.requiresFullRefresh
        ? MAX_PAUSE_MS
        : Math.min((performance.now() - started) * PAUSE_PER_WORK, MAX_PAUSE_MS)
      this.#quietUntil = performance.now() + pause
    }
    if (this.#changedFolders.size > 0 || this.#needsFullRefresh) this.#schedule()
  }

  #emit(event: WorkspaceSyncEvent): void {
    for (const listener of this.#listeners) listener(event)
  }

  async #nextEvent(rootPath: string): Promise<WorkspaceSyncEvent> {
    const folders = [...this.#changedFolders].sort(deepestFirst)
    const isTooMuch = this.#needsFullRefresh || folders.length > MAX_REFRESHED_FOLDERS
    this.#changedFolders.clear()
    this.#needsFullRefresh = false
    if (!isTooMuch) {
      try {
        const refreshes: WorkspaceSyncEvent['refreshes'] = []
        for (const directoryPath of folders)
          refreshes.push({ children: await this.list(directoryPath), directoryPath })
        return { refreshes, rootPath }
      } catch {
        // One of the folders has gone meanwhile, and with it perhaps others that the page shows.
      }
    }
    return fullRefreshOf(rootPath)
  }
}

/** One watches the open project for the whole application. */
export const workspaceRootWatcher = new WorkspaceRootWatcher()

async function endWatch(watch: FolderWatch | undefined): Promise<void> {
  await watch?.end().catch(() => {
    // Its folder may be gone. Nobody listens to it any more.
  })
}

async function isDirectory(folderPath: string): Promise<boolean> {
  const entry = await stat(folderPath).catch(() => undefined)
  return entry?.isDirectory() ?? false
}

function fullRefreshOf(rootPath: string): WorkspaceSyncEvent {
  return { refreshes: [], requiresFullRefresh: true, rootPath }
}

function deepestFirst(a: string, b: string): number {
  return b.split(path.sep).length - a.split(path.sep).length || a.localeCompare(b)
}
