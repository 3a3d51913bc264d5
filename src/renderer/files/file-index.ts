import { useEffect } from 'react'
import { disposeAll } from '../../shared/disposers.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import { onWindowEvent } from '../base/window-events.ts'

/** Programs and agents may change files without a pause: the list is read again at most this often. */
const REFRESH_PAUSE_MS = 500

/**
 * All files of the open project, for searching by name. The list is read when a search needs it, and again when files
 * have changed and a search still does. Until the new one is there, the last one answers.
 */
class FileIndex {
  readonly listed = new ValueStore<{ entries: readonly WorkspaceTreeEntry[]; rootPath: string } | undefined>(
    undefined,
  )
  #rootPath: string | undefined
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

  /** Keeps the list of a project up to date until the answered function is called. */
  follow(rootPath: string): () => void {
    if (rootPath !== this.#rootPath) {
      this.#rootPath = rootPath
      this.listed.set(undefined)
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
      if (rootPath === this.#rootPath) this.listed.set({ entries, rootPath })
    } catch (error) {
      // The next search tries again. This one has nothing to wait for.
      this.#isStale = true
      if (rootPath === this.#rootPath && !this.listed.get()) this.listed.set({ entries: [], rootPath })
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
  return useStoreValue(fileIndex().listed, listed =>
    listed?.rootPath === rootPath ? listed.entries : undefined,
  )
}

/** The same for code that is no component: `listener` gets the list once it is there and whenever it has changed. */
export function followFileIndex(
  rootPath: string,
  listener: (entries: readonly WorkspaceTreeEntry[]) => void,
): () => void {
  const { listed } = fileIndex()
  const tell = () => {
    const files = listed.get()
    if (files?.rootPath === rootPath) listener(files.entries)
  }
  const stops = [listed.subscribe(tell), fileIndex().follow(rootPath)]
  tell()
  return () => disposeAll(stops)
}
