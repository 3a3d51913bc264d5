import { disposeAll } from '../../shared/disposers.ts'
import { sortTreeEntries } from '../../shared/entry-names.ts'
import {
  ancestorDirectoryPaths,
  isPathInsideRoot,
  isSamePath,
  lastPathSegment,
  parentPath,
  rebasePath,
} from '../../shared/file-paths.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ipc } from '../base/ipc.ts'
import { ValueStore } from '../base/value-store.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { directoryListings, recordListing } from '../files/directory-listings.ts'
import { rebaseTreeEntries } from '../tasks/file-moves.ts'

const REFRESH_PAUSE_MS = 500

export type Listing = readonly WorkspaceTreeEntry[]

export interface ProjectTreeState {
  /** Why a folder could not be listed. */
  failures: ReadonlyMap<string, string>
  /** What is in the folders that were opened so far, and in the project's own. */
  listings: ReadonlyMap<string, Listing>
  loading: ReadonlySet<string>
  openFolders: ReadonlySet<string>
}

/** The folders of one project. Each is listed when it is first opened, and from then on kept as it is on disk. */
export class ProjectTree {
  readonly state = new ValueStore<ProjectTreeState>({
    failures: new Map(),
    listings: new Map(),
    loading: new Set(),
    openFolders: new Set(),
  })
  /** What the system told last of each folder: an answer that was on its way by then is older. */
  readonly #told = new Map<string, Listing>()
  #isConnected = false
  #refreshTimer: ReturnType<typeof setTimeout> | undefined

  constructor(readonly rootPath: string) {}

  connect(): () => void {
    this.#isConnected = true
    directoryListings.set(new Map())
    void this.list(this.rootPath)
    const isOwn = (rootPath: string | undefined) =>
      rootPath === undefined || isSamePath(rootPath, this.rootPath)
    const stops = [
      onWindowEvent('corvana:workspace-sync', ({ refreshes, requiresFullRefresh, rootPath }) => {
        if (!isOwn(rootPath)) return
        if (requiresFullRefresh) this.#refresh()
        for (const { children, directoryPath } of refreshes) {
          if (!this.#isKnown(directoryPath)) continue
          this.#told.set(directoryPath, children)
          this.#take(directoryPath, children)
        }
      }),
      onWindowEvent('corvana:workspace-files-change', ({ rootPath }) => {
        if (isOwn(rootPath)) this.#refreshSoon()
      }),
      onWindowEvent('corvana:workspace-file-renamed', ({ newPath, oldPath }) => this.#move(oldPath, newPath)),
    ]
    return () => {
      this.#isConnected = false
      clearTimeout(this.#refreshTimer)
      disposeAll(stops)
    }
  }

  entryOf(path: string): WorkspaceTreeEntry | undefined {
    return this.state
      .get()
      .listings.get(parentPath(path))
      ?.find(entry => entry.path === path)
  }

  /** Those of the paths that are listed. Thousands may be asked for at once. */
  entriesOf(paths: readonly string[]): WorkspaceTreeEntry[] {
    const { listings } = this.state.get()
    const wanted = new Set(paths)
    const folders = new Set(paths.map(parentPath))
    return [...folders].flatMap(folder => listings.get(folder)?.filter(entry => wanted.has(entry.path)) ?? [])
  }

  /** Reads a folder. What is shown of it stays until then, and also when it can't be read. */
  async list(folder: string): Promise<void> {
    const told = this.#told.get(folder)
    const isCurrent = () => this.#isConnected && this.#told.get(folder) === told
    const { rootPath } = this
    if (!this.state.get().listings.has(folder)) {
      this.#change(({ loading }) => ({ loading: new Set(loading).add(folder) }))
    }
    try {
      const { children } = await ipc.client.workspace.readWorkspaceDirectory({
        directoryPath: folder,
        rootPath,
      })
      if (isCurrent()) this.#take(folder, children)
    } catch (error) {
      if (isCurrent()) this.#fail(folder, error)
    }
  }

  /** Everything that is known may have changed, and what couldn't be read may be there again. */
  #refresh(): void {
    const { failures, listings } = this.state.get()
    for (const folder of new Set([this.rootPath, ...listings.keys(), ...failures.keys()]))
      void this.list(folder)
  }

  /** For changes that are told as well by the system, as a rule: an agent may write one file after the other. */
  #refreshSoon(): void {
    clearTimeout(this.#refreshTimer)
    this.#refreshTimer = setTimeout(() => this.#refresh(), REFRESH_PAUSE_MS)
  }

  toggle(folder: string): void {
    if (this.state.get().openFolders.has(folder)) {
      this.#change(({ openFolders }) => ({ openFolders: without(openFolders, [folder]) }))
    } else void this.open(folder)
  }

  async open(folder: string): Promise<void> {
    if (folder !== this.rootPath) {
      this.#change(({ openFolders }) => ({ openFolders: new Set(openFolders).add(folder) }))
    }
    await this.listOnce(folder)
  }

  async listOnce(folder: string): Promise<void> {
    if (!this.state.get().listings.has(folder)) await this.list(folder)
  }

  /** Opens the folders on the way to an entry. False when there is no such entry. */
  async reveal(path: string): Promise<boolean> {
    await this.listOnce(this.rootPath)
    for (const folder of ancestorDirectoryPaths(this.rootPath, path)) {
      if (this.entryOf(folder)?.kind !== 'directory') return false
      await this.open(folder)
    }
    return this.entryOf(path) !== undefined
  }

  #isKnown(folder: string): boolean {
    const { listings, loading } = this.state.get()
    return listings.has(folder) || loading.has(folder)
  }

  #change(change: (state: ProjectTreeState) => Partial<ProjectTreeState>): void {
    const state = this.state.get()
    this.state.set({ ...state, ...change(state) })
  }

  #take(folder: string, children: Listing): void {
    const before = this.state.get()
    const present = new Set(children.map(entry => entry.path))
    const gone = (before.listings.get(folder) ?? []).filter(
      entry => entry.kind === 'directory' && !present.has(entry.path),
    )
    const isGone = (path: string) => gone.some(entry => isPathInsideRoot(entry.path, path))
    const failures = new Map([...before.failures].filter(([path]) => path !== folder && !isGone(path)))
    const listings = new Map(
      gone.length === 0 ? before.listings : [...before.listings].filter(([path]) => !isGone(path)),
    )
    listings.set(folder, children)
    const openFolders =
      gone.length === 0
        ? before.openFolders
        : without(before.openFolders, [...before.openFolders].filter(isGone))
    this.state.set({ failures, listings, loading: without(before.loading, [folder]), openFolders })
    recordListing(folder, children)
  }

  #fail(folder: string, error: unknown): void {
    const message = (error instanceof Error && error.message) || 'Unable to load folder.'
    this.#change(({ failures, listings, loading, openFolders }) => ({
      failures: new Map(failures).set(folder, message),
      loading: without(loading, [folder]),
      // One that was never read is closed again, and tried again when it is opened.
      openFolders: listings.has(folder) ? openFolders : without(openFolders, [folder]),
    }))
  }

  /** Takes an entry to its new name or place before the disk is read again, with all that is open in it. */
  #move(oldPath: string, newPath: string): void {
    const entry = this.entryOf(oldPath)
    if (!entry || oldPath === newPath) return
    this.#change(state => {
      const listings = new Map(
        [...state.listings].map(([folder, entries]) => {
          const path = rebasePath(folder, oldPath, newPath)
          return [path, path === folder ? entries : rebaseTreeEntries(entries, oldPath, newPath)] as const
        }),
      )
      const [source, target] = [parentPath(oldPath), parentPath(newPath)]
      const left = listings.get(source)?.filter(other => other !== entry) ?? []
      listings.set(source, left)
      const beside = listings.get(target)?.filter(other => other.path !== newPath)
      const moved = { ...entry, name: lastPathSegment(newPath), path: newPath }
      if (beside) listings.set(target, sortTreeEntries([...beside, moved]))
      for (const folder of [source, target]) {
        const listing = listings.get(folder)
        if (listing) recordListing(folder, listing)
      }
      return {
        listings,
        openFolders: new Set([...state.openFolders].map(folder => rebasePath(folder, oldPath, newPath))),
      }
    })
  }
}

function without(set: ReadonlySet<string>, members: readonly string[]): ReadonlySet<string> {
  if (!members.some(member => set.has(member))) return set
  const next = new Set(set)
  for (const member of members) next.delete(member)
  return next
}
