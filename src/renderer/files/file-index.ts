import { useEffect, useSyncExternalStore } from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'

/** Programs and agents may change files without a pause: the list is read again at most this often. */
const REFRESH_PAUSE_MS = 500

/**
 * All files of the open project, for searching by name. The list is read when a search needs it, and again when files
 * have changed and a search still does. Until the new one is there, the last one answers.
 */
class FileIndex {
  readonly #listeners = new Set<() => void>()
  #rootPath: string | undefined
  #entries: readonly WorkspaceTreeEntry[] | undefined
  #isStale = true
  #isReading = false
  #readers = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    const invalidate = ({ rootPath }: { rootPath?: string }) => {
      if (rootPath !== undefined && rootPath !== this.#rootPath) return
      this.#isStale = true
      this.#refreshSoon()
    }
    onWindowEvent('corvana:workspace-sync', invalidate)
    onWindowEvent('corvana:workspace-files-change', invalidate)
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  entriesOf(rootPath: string): readonly WorkspaceTreeEntry[] | undefined {
    return rootPath === this.#rootPath ? this.#entries : undefined
  }

  /** Keeps the list of a project up to date until the answered function is called. */
  follow(rootPath: string): () => void {
    if (rootPath !== this.#rootPath) {
      this.#rootPath = rootPath
      this.#entries = undefined
      this.#isStale = true
    }
    this.#readers += 1
    void this.#refresh()
    return () => {
      this.#readers -= 1
    }
  }

  #refreshSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#refresh(), REFRESH_PAUSE_MS)
  }

  async #refresh(): Promise<void> {
    const rootPath = this.#rootPath
    if (rootPath === undefined || !this.#isStale || this.#isReading || this.#readers === 0) return
    this.#isReading = true
    this.#isStale = false
    try {
      const entries = await ipc.client.workspace.readWorkspaceFileSearchIndex({ rootPath })
      if (rootPath === this.#rootPath) {
        this.#entries = entries
        for (const listener of this.#listeners) listener()
      }
    } catch (error) {
      // The next search tries again.
      this.#isStale = true
      console.warn('Failed to search workspace files.', error)
      return
    } finally {
      this.#isReading = false
    }
    if (this.#isStale) this.#refreshSoon()
  }
}

let index: FileIndex | undefined
const fileIndex = () => {
  index ??= new FileIndex()
  return index
}

/** Undefined until the project's files have been listed. `wanted`: a search is going on. */
export function useFileIndex(rootPath: string, wanted: boolean): readonly WorkspaceTreeEntry[] | undefined {
  useEffect(() => (wanted ? fileIndex().follow(rootPath) : undefined), [rootPath, wanted])
  return useSyncExternalStore(fileIndex().subscribe, () => fileIndex().entriesOf(rootPath))
}
