/*
 * Stores the assets of a project as files named by the SHA-256 hash of their content, and records
 * which Tasks, files and conversations cite them. Saves hash the content first and then meet in
 * #storeObject, which reuses an object the project already has or writes it together with its
 * index entry. Citations change through setAssetSources, which compares them with the index and
 * appends what differs. The clean-up takes expired assets from the index, but searches the project
 * for citations once more before it deletes. The index is reached through assetIndex, which needs
 * the project's lock to be held, refreshes the index and rebuilds a lost one.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { ASSET_ID_PATTERN } from '../../shared/workspace-record.ts'
import { UserError } from '../base/user-error.ts'
import { AssetIndex, type AssetIndexLogRecord } from './asset-index.ts'
import {
  COPY_CHUNK,
  findStoredAssets,
  flushObject,
  isRegularFile,
  objectPathOf,
  placeUpload,
  slicesOf,
  writeObject,
  writeUpload,
} from './asset-objects.ts'
import {
  conversationFile,
  fileSourceId,
  findCitations,
  readConversationSources,
  readFileReferences,
  tabSourceId,
} from './asset-references.ts'
import { ProjectAccess } from './project-access.ts'
import { assetsFolderOf, entryOf } from './project-directory.ts'
import type { ProjectLock } from './project-lock.ts'
import { readWorkspaceRecord } from './stored-workspace.ts'
import { assertTabId, removeTabDataFiles } from './tab-data.ts'

export interface StoredAsset {
  /** The asset id, which is also the object file's name. */
  fileName: string
  filePath: string
  index: 0
  mimeType?: string
  /**
   * Holds the whole asset id with its "sha256-" prefix, not the bare digest.
   */
  sha256: string
  /** The form in which records cite it. */
  src: string
}

export interface SavedAsset {
  asset: StoredAsset
  /** This save wrote the object; otherwise the project had it already. */
  created: boolean
}

export interface AssetContent {
  content: Uint8Array
  mimeType?: string
}

/**
 * A caller gives either a path or a stream. The undefined member in each half makes the compiler
 * refuse both together, and lets the code read file.stream without first asking which half it has.
 */
export type AssetFile = { maxBytes: number; mimeType?: string } & (
  | { filePath: string; stream?: undefined }
  | { stream: Iterable<Uint8Array> | AsyncIterable<Uint8Array>; filePath?: undefined }
)

/**
 * Replaces everything the source cited; it does not add to it. An empty list gives all of it up.
 */
export type SetAssetSource = (sourceId: string, assetIds: Iterable<string>) => Promise<void>

/** An asset that nothing cites may still come back through undo, a reopened Task or a restored file. */
const UNUSED_ASSET_LIFETIME_MS = 15 * 24 * 60 * 60 * 1000

/** Content above this size is hashed and copied before the save lock is taken. */
const LARGE_CONTENT = 4 * 1024 * 1024

/**
 * The asset half of the project store: content-addressed files that records cite by id, and the sources that cite
 * them. Operations with a project id take its lock; those that are given the lock run inside it.
 */
export class ProjectAssetStore extends ProjectAccess {
  /**
   * Keyed by assets folder, so that repeated calls for one project share a single index object,
   * which is refreshed on each use.
   */
  readonly #indexes = new Map<string, AssetIndex>()
  /** What this run has stored and nothing has cited yet, with its place. */
  readonly #unflushedObjects = new Map<string, string>()

  async saveAsset(projectId: string, content: AssetContent): Promise<StoredAsset> {
    return (await this.saveAssetWithMetadata(projectId, content)).asset
  }

  async saveAssetWithMetadata(projectId: string, { content, mimeType }: AssetContent): Promise<SavedAsset> {
    // Content of exactly 4 MiB still takes the direct way below. Larger content goes through the
    // upload, with its own length as the limit, so the limit cannot refuse it.
    if (content.byteLength > LARGE_CONTENT) {
      const { asset, created } = await this.saveAssetFile(projectId, {
        maxBytes: content.byteLength,
        mimeType,
        stream: slicesOf(content),
      })
      return { asset, created }
    }
    // The id depends on the bytes alone, so equal content gets the same id whatever its name or
    // type. It is worked out before the lock is taken.
    const id = `sha256-${createHash('sha256').update(content).digest('hex')}`
    return this.saveLocks.run(projectId, async lock => {
      const workspacePath = await this.prepareAssetSave(lock)
      const asset = { id, mimeType, size: content.byteLength }
      return this.#storeObject(lock, workspacePath, asset, objectPath =>
        writeObject(workspacePath, objectPath, content),
      )
    })
  }

  /** Copies and hashes the file in one pass, while other saves of the project go on. */
  async saveAssetFile(projectId: string, file: AssetFile): Promise<SavedAsset & { size: number }> {
    // The lock is taken twice. This first, short hold finds the folder for the upload and fails
    // early if the project cannot be saved to; the copy then runs without the lock.
    const workspacePath = await this.saveLocks.run(projectId, lock => this.prepareAssetSave(lock))
    const source = file.stream ?? createReadStream(file.filePath, { highWaterMark: COPY_CHUNK })
    // Stands before the try because there is no upload path to remove until it succeeds.
    const upload = await writeUpload(workspacePath, source, file.maxBytes)
    try {
      const saved = await this.saveLocks.run(projectId, async lock => {
        // The lock was free during the copy, and the project may have been moved or removed since,
        // so the preparation is repeated before anything is placed.
        await this.prepareAssetSave(lock)
        const asset = { ...upload, mimeType: file.mimeType }
        return this.#storeObject(lock, workspacePath, asset, objectPath =>
          placeUpload(workspacePath, upload.path, objectPath),
        )
      })
      return { ...saved, size: upload.size }
    } finally {
      // The upload is still here when the project already had the object or a step failed. When it
      // has been moved into place there is nothing left to remove, and force keeps that from being
      // an error.
      await rm(upload.path, { force: true })
    }
  }

  async saveWorkspaceAsset(workspacePath: string, content: AssetContent): Promise<StoredAsset> {
    return this.saveAsset(await this.#projectIdAt(workspacePath), content)
  }

  async saveWorkspaceAssetWithMetadata(workspacePath: string, content: AssetContent): Promise<SavedAsset> {
    return this.saveAssetWithMetadata(await this.#projectIdAt(workspacePath), content)
  }

  async saveWorkspaceAssetFile(
    workspacePath: string,
    file: AssetFile,
  ): Promise<SavedAsset & { size: number }> {
    return this.saveAssetFile(await this.#projectIdAt(workspacePath), file)
  }

  /**
   * Answers null when the project is unknown, the index has no entry, or the object file is gone.
   * A malformed id throws instead.
   */
  async resolveAsset(projectId: string, assetId: string): Promise<StoredAsset | null> {
    assertAssetId(assetId)
    return this.saveLocks.run(projectId, async lock => {
      const project = await this.findProject(projectId)
      if (!project) return null
      const index = await this.assetIndex(lock, project.workspacePath)
      // Throws when the index cannot be relied on, so that a caller does not take "cannot tell"
      // for "does not exist".
      index.assertWhole()
      const entry = index.get(assetId)
      const objectPath = objectPathOf(project.workspacePath, assetId)
      if (!entry || !(await isRegularFile(objectPath))) return null
      return storedAsset(assetId, objectPath, entry.mimeType)
    })
  }

  async resolveWorkspaceAsset(workspacePath: string, assetId: string): Promise<StoredAsset | null> {
    // Checked before the lookup, so that a malformed id throws even where there is no project.
    assertAssetId(assetId)
    const project = await this.findProjectByWorkspacePath(workspacePath)
    return project ? this.resolveAsset(project.projectId, assetId) : null
  }

  /** Takes back a save whose caller failed afterwards. An asset that something cites by now stays. */
  async discardNewlyCreatedUnreferencedAsset(projectId: string, saved: SavedAsset): Promise<boolean> {
    // An object that was there before belongs to an earlier save and must survive the failure of
    // this one.
    if (!saved.created) return false
    const assetId = saved.asset.sha256
    assertAssetId(assetId)
    return this.saveLocks.run(projectId, async lock => {
      const project = await this.findProject(projectId)
      if (!project) return false
      const index = await this.assetIndex(lock, project.workspacePath)
      index.assertWhole()
      // A missing entry gives undefined, which also differs from 0, so the deletion goes on only
      // for a known asset with no citations. It does not wait the 15 days.
      if (index.get(assetId)?.refCount !== 0) return false
      await this.#removeAssets(project.workspacePath, index, [assetId])
      return true
    })
  }

  /** Keeps or takes back the Tasks of an import, depending on whether the page could save them. */
  async finalizeTaskSessionImport(
    projectId: string,
    { tabIds, nativeTabIds }: { tabIds: readonly string[]; nativeTabIds: readonly string[] },
    outcome: 'commit' | 'rollback',
  ): Promise<boolean> {
    const all = new Set(tabIds)
    const native = new Set(nativeTabIds)
    // Refuses duplicates and native ids outside the batch. With tabIds of a, a the set has size 1
    // against a length of 2, so the call is rejected before anything changes.
    if (
      all.size !== tabIds.length ||
      native.size !== nativeTabIds.length ||
      nativeTabIds.some(id => !all.has(id))
    )
      throw new UserError('The provisional task import is invalid.')
    for (const id of all) assertTabId(id)

    return this.saveLocks.run(projectId, async lock => {
      const project = await this.findProject(projectId)
      if (!project) return false
      const { workspacePath } = project
      // Without a workspace record the set is empty, so every Task of the batch counts as unsaved.
      const saved = new Set((await readWorkspaceRecord(workspacePath))?.tabs?.map(tab => tab.id))
      const unsaved = tabIds.filter(id => !saved.has(id))
      if (outcome === 'commit') {
        // One unsaved Task fails the whole commit. Nothing is taken back here; that needs a second
        // call with "rollback".
        if (unsaved.length > 0) throw new UserError('The imported Tasks batch was not persisted.')
        return true
      }
      const index = await this.assetIndex(lock, workspacePath)
      // These are functions, so nothing starts before the loop below. All unsaved Tasks give up
      // their citations, but data files are removed only for those listed as native.
      const steps = [
        () => this.setAssetSources(index, new Map(unsaved.map(id => [tabSourceId(id), []])), this.now()),
        ...unsaved.filter(id => native.has(id)).map(id => () => removeTabDataFiles(lock, workspacePath, id)),
      ]
      const failures: unknown[] = []
      // A failed step does not stop the later ones, so as much as possible is taken back before
      // the first error is thrown.
      for (const step of steps) await step().catch(error => failures.push(error))
      if (failures.length > 0) throw failures[0]
      return true
    })
  }

  async setWorkspaceAssetSource(
    workspacePath: string,
    sourceId: string,
    assetIds: Iterable<string>,
    options: { now?: Date } = {},
  ): Promise<boolean> {
    const result = await this.runWorkspaceAssetTransaction(
      workspacePath,
      async setSource => {
        await setSource(sourceId, assetIds)
        return true
      },
      options,
    )
    // The transaction answers null when there is no project at the path, which becomes false here.
    return result ?? false
  }

  /** Changes sources together with other files of the project: when the work fails, the sources are set back. */
  async runWorkspaceAssetTransaction<T>(
    workspacePath: string,
    work: (setSource: SetAssetSource, lock: ProjectLock) => Promise<T>,
    options: { now?: Date } = {},
  ): Promise<T | null> {
    const project = await this.findProjectByWorkspacePath(workspacePath, false)
    if (!project) return null
    const now = options.now ?? this.now()
    return this.saveLocks.run(project.projectId, async lock => {
      // The project was looked up before the lock was taken, so its identity is checked again
      // inside it.
      await this.assertProjectIdentity(project)
      const previous = new Map<string, readonly string[]>()
      try {
        return await work(async (sourceId, assetIds) => {
          const before = await this.updateAssetSource(lock, project.workspacePath, sourceId, assetIds, now)
          // Keeps the value from before the first change of a source. If it goes from a to b and
          // then to nothing, the entry stays at a; overwriting it would set the source back to b.
          if (!previous.has(sourceId)) previous.set(sourceId, before)
        }, lock)
      } catch (error) {
        // Undoes the sources alone. Other files that the work has written are its own to restore.
        await this.setAssetSources(await this.assetIndex(lock, project.workspacePath), previous, now)
        throw error
      }
    })
  }

  /** Sets one source and answers what it cited before. */
  async updateAssetSource(
    lock: ProjectLock,
    workspacePath: string,
    sourceId: string,
    assetIds: Iterable<string>,
    now: Date,
  ): Promise<readonly string[]> {
    const index = await this.assetIndex(lock, workspacePath)
    // Read before the change below replaces it, because callers use it to set the source back.
    const previous = index.references(sourceId)
    await this.setAssetSources(index, new Map([[sourceId, assetIds]]), now)
    return previous
  }

  /** The sources among files at or below a path, with what they cite. */
  async fileAssetSources(
    lock: ProjectLock,
    workspacePath: string,
    filePath: string,
  ): Promise<Map<string, readonly string[]>> {
    const index = await this.assetIndex(lock, workspacePath)
    const sourceId = fileSourceId(workspacePath, filePath)
    // The added slash keeps neighbours out: for a folder "notes" it matches "notes/a.md" but not
    // "notes-old/a.md". Sources that cite nothing are left out.
    const ids = [...index.sourceIds].filter(
      id => (id === sourceId || id.startsWith(`${sourceId}/`)) && index.references(id).length > 0,
    )
    return new Map(ids.map(id => [id, index.references(id)]))
  }

  /** Sets many sources at once. */
  async updateAssetSources(
    lock: ProjectLock,
    workspacePath: string,
    sources: ReadonlyMap<string, Iterable<string>>,
  ): Promise<void> {
    await this.setAssetSources(await this.assetIndex(lock, workspacePath), sources, this.now())
  }

  /** Deletes what nothing has cited for long enough. */
  async cleanupProjectAssets(lock: ProjectLock, workspacePath: string, now: Date): Promise<void> {
    const index = await this.assetIndex(lock, workspacePath)
    // With now at noon on 16 March, the limit is noon on 1 March.
    const expired = index.unusedSinceBefore(new Date(now.getTime() - UNUSED_ASSET_LIFETIME_MS))
    // Returning here spares a save the search through the whole project when nothing has expired.
    if (expired.length === 0) return
    const isExpired = new Set(expired)
    // The index may have missed a citation, so the disk has the last word. Sources that cite an
    // expired asset are collected with all their references, because setting a source replaces its
    // whole list.
    const citing = [...(await findCitations(workspacePath))].filter(([, refs]) =>
      [...refs].some(id => isExpired.has(id)),
    )
    await this.setAssetSources(index, new Map(citing), now)
    // The counts are read again after the sources were set. If a and b have expired and a note
    // turns out to cite a, the count of a is now 1 and b alone is deleted.
    const unused = expired.filter(id => index.get(id)?.refCount === 0)
    if (unused.length > 0) await this.#removeAssets(workspacePath, index, unused)
  }

  protected async assetIndex(lock: ProjectLock, workspacePath: string): Promise<AssetIndex> {
    lock.assertHeld()
    const folder = assetsFolderOf(workspacePath)
    const index = this.#indexes.get(folder) ?? new AssetIndex(folder)
    this.#indexes.set(folder, index)
    await index.refresh()
    // A rebuild that cannot be written is logged and not thrown, so the index returned may still
    // be unusable. Callers that depend on its entries call assertWhole themselves, as #storeObject
    // does.
    if (index.isLost) await this.#rebuild(index, workspacePath)
    return index
  }

  async #rebuild(index: AssetIndex, workspacePath: string): Promise<void> {
    const now = this.now()
    const assets = await findStoredAssets(workspacePath, now)
    // Without stored objects there is nothing to keep, so the search for citations is skipped.
    const sources = assets.size > 0 ? await findCitations(workspacePath) : new Map<string, Set<string>>()
    await index.rebuild(assets, sources, now).catch(error => {
      // Text can be saved all the same.
      console.warn(`[corvana] The list of attachments of ${workspacePath} could not be made anew:`, error)
    })
  }

  /** Sources that already cite the same assets are left out, so that most saves write nothing here. */
  protected async setAssetSources(
    index: AssetIndex,
    sources: ReadonlyMap<string, Iterable<string>>,
    now: Date,
  ): Promise<void> {
    const records: AssetIndexLogRecord[] = []
    for (const [sourceId, assetIds] of sources) {
      // Duplicates and strings that are not asset ids are dropped, so a, a, x becomes a. The
      // comparison of sizes below relies on there being no duplicates.
      const refs = [...new Set(assetIds)].filter(id => ASSET_ID_PATTERN.test(id))
      const current = new Set(index.references(sourceId))
      // Equal size and every id present mean the same set, whatever the order.
      if (refs.length === current.size && refs.every(id => current.has(id))) continue
      records.push({ refs, sourceId, timestamp: now.toISOString(), type: 'source-set' })
      for (const id of refs) {
        const objectPath = this.#unflushedObjects.get(id)
        // Flushed before the citation is appended, so that the index does not record a citation of
        // an object that a crash could still take away. delete answers true just once for an
        // entry, so overlapping calls do not flush the same object twice.
        if (objectPath && this.#unflushedObjects.delete(id)) await flushObject(objectPath)
      }
    }
    await index.append(records)
  }

  /** Lets sources cite new assets besides their old ones, for the time in which either text may be on disk. */
  protected async claimAssets(
    index: AssetIndex,
    sources: ReadonlyMap<string, Iterable<string>>,
    now: Date,
  ): Promise<void> {
    // If a source cites a and its new text cites b, it claims both until the text is written. A
    // crash on either side of that write leaves the asset in use protected, and a later
    // setAssetSources narrows the claim to b.
    const claims = new Map<string, Iterable<string>>()
    for (const [sourceId, assetIds] of sources)
      claims.set(sourceId, [...index.references(sourceId), ...assetIds])
    await this.setAssetSources(index, claims, now)
  }

  /** Brings the sources of conversations and of the given files in step with what is on disk. */
  protected async synchroniseAssetSources(
    lock: ProjectLock,
    workspacePath: string,
    filePaths: readonly string[],
    now: Date,
  ): Promise<void> {
    const sources: Map<string, Iterable<string>> = await readConversationSources(workspacePath)
    for (const filePath of filePaths) {
      const references = await readFileReferences(workspacePath, filePath)
      // Without an answer for the file, its source is not put in the map and keeps what the index
      // has.
      if (references) sources.set(references.sourceId, references.refs)
    }
    const index = await this.assetIndex(lock, workspacePath)
    for (const sourceId of index.sourceIds) {
      // Takes "a" out of "conversation:a". Sources of files and Tasks do not match and are passed
      // over.
      const id = /^conversation:(.+)$/.exec(sourceId)?.[1]
      if (id === undefined || sources.has(sourceId)) continue
      // A conversation that cannot be read at the moment keeps its pictures; a deleted one gives them up.
      if (!(await entryOf(conversationFile(workspacePath, id)))) sources.set(sourceId, [])
    }
    await this.setAssetSources(index, sources, now)
  }

  /**
   * Both ways of saving end here. The store callback either writes the bytes or moves a finished
   * upload, and it is not called when the object is already in place.
   */
  async #storeObject(
    lock: ProjectLock,
    workspacePath: string,
    asset: { id: string; size: number; mimeType?: string },
    store: (objectPath: string) => Promise<void>,
  ): Promise<SavedAsset> {
    const index = await this.assetIndex(lock, workspacePath)
    index.assertWhole()
    const entry = index.get(asset.id)
    const objectPath = objectPathOf(workspacePath, asset.id)
    const now = this.now()
    // The size from the entry is part of the check, so that a file of a different length does not
    // pass for the stored object and is written again.
    if (entry && (await isRegularFile(objectPath, entry.size))) {
      // A type already on record wins; the new one just fills a gap.
      const mimeType = entry.mimeType ?? asset.mimeType
      // Saving an uncited asset again gives it the full period anew: unused since 1 March and
      // saved again on 14 March, it stays until 29 March instead of 16 March. A time that lies in
      // the future, as after the clock was set back, is left as it is.
      const restartsGrace =
        entry.refCount === 0 &&
        (entry.unusedSince === undefined || Date.parse(entry.unusedSince) <= now.getTime())
      if (restartsGrace || mimeType !== entry.mimeType) {
        const unusedSince = restartsGrace ? now.toISOString() : entry.unusedSince
        // Spreading undefined adds nothing, so an unknown type or time leaves its key out of the
        // record.
        const updated = { ...entry, ...(mimeType && { mimeType }), ...(unusedSince && { unusedSince }) }
        await index.append([{ asset: updated, assetId: asset.id, type: 'asset-upsert' }])
      }
      return { asset: storedAsset(asset.id, objectPath, mimeType), created: false }
    }

    // An entry can exist although its object was lost. Its creation time and count are carried
    // over, because the sources that cite it still do.
    const created = {
      createdAt: entry?.createdAt ?? now.toISOString(),
      ...(asset.mimeType && { mimeType: asset.mimeType }),
      refCount: entry?.refCount ?? 0,
      size: asset.size,
      unusedSince: entry?.unusedSince ?? now.toISOString(),
    }
    // Side by side, because one without the other does no harm: an entry without its object counts as missing.
    const steps = await Promise.allSettled([
      store(objectPath),
      index.append([{ asset: created, assetId: asset.id, type: 'asset-upsert' }]),
    ])
    // allSettled has waited for both steps, so the lock is not given back while one of them is
    // still writing, even when the other has failed.
    for (const step of steps) if (step.status === 'rejected') throw step.reason
    // Reached once both steps have succeeded. The flush is left to setAssetSources, which does it
    // when a source first cites the asset.
    this.#unflushedObjects.set(asset.id, objectPath)
    return { asset: storedAsset(asset.id, objectPath, asset.mimeType), created: true }
  }

  async #removeAssets(workspacePath: string, index: AssetIndex, assetIds: readonly string[]): Promise<void> {
    // Objects go before their entries. If this stops halfway, an entry without its object counts
    // as missing and can be deleted again later, while an object without an entry would be out of
    // the clean-up's sight.
    for (const id of assetIds) await rm(objectPathOf(workspacePath, id), { force: true })
    await index.append(assetIds.map(assetId => ({ assetId, type: 'asset-delete' })))
  }

  async #projectIdAt(workspacePath: string): Promise<string> {
    const project = await this.findProjectByWorkspacePath(workspacePath)
    // Saving to an unregistered path is an error, whereas resolveWorkspaceAsset answers null for
    // one.
    if (!project) throw new UserError(`Project at ${workspacePath} is not registered.`)
    return project.projectId
  }
}

function assertAssetId(assetId: string): void {
  // The id becomes part of an object's path, so anything that does not have the form of an id has
  // to stop here.
  if (!ASSET_ID_PATTERN.test(assetId)) throw new UserError(`Invalid project asset reference: ${assetId}`)
}

/**
 * The same id serves as file name and hash, and with "asset:" in front it is the form that texts
 * cite.
 */
function storedAsset(assetId: string, filePath: string, mimeType: string | undefined): StoredAsset {
  return {
    fileName: assetId,
    filePath,
    index: 0,
    ...(mimeType && { mimeType }),
    sha256: assetId,
    src: `asset:${assetId}`,
  }
}
