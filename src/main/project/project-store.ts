import { randomUUID } from 'node:crypto'
import { mkdir, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { KeyedQueue } from '../../shared/queue.ts'
import { mergeRecords } from '../../shared/tasks/merge-records.ts'
import type { WorkspaceRecord } from '../../shared/workspace-record.ts'
import { createFile, finishEntryChanges } from '../base/entry-changes.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { fileVersion } from '../base/file-version.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'
import {
  assertProjectDataDirectory,
  assertRootNotReserved,
  projectDataDirectoryOf,
  resolveWorkspaceEntryPath,
} from '../base/workspace-paths.ts'
import {
  assetReferencesIn,
  fileSourceId,
  hasNativeFile,
  readFileReferences,
  tabSourceId,
} from './asset-references.ts'
import { ProjectAssetStore } from './asset-store.ts'
import { excludeDataDirectoryFromGit } from './git-exclude.ts'
import { type GlobalRoot, globalRoot } from './global-root.ts'
import {
  createMissingGlobalSettings,
  type GlobalSettings,
  readGlobalSettings,
  updateGlobalSettings,
} from './global-settings.ts'
import { migrateLegacyDataDirectory, migrateLegacySessionFiles } from './legacy-project-data.ts'
import { type NewText, readIfThere, wholeText } from './new-text.ts'
import { findProjectData, openedManifest } from './opened-manifest.ts'
import { othersChanges, othersRecord } from './others-record.ts'
import { entryAtFolder } from './project-access.ts'
import {
  assertProjectLayout,
  createProjectFolder,
  entryOf,
  readManifest,
  removeLeftoverTemporaryFiles,
  updateManifest,
  writeManifest,
  writeProjectFile,
} from './project-directory.ts'
import { ProjectConflictError, ProjectIdentityError } from './project-errors.ts'
import type { ProjectLock } from './project-lock.ts'
import type { ProjectManifest } from './project-records.ts'
import {
  assertStorableWorkspace,
  keptClosedDrafts,
  readWorkspaceRecord,
  rebaseFilePaths,
  type StoredWorkspaceRecord,
  withGroupProjectIds,
  writeWorkspaceRecord,
} from './stored-workspace.ts'
import {
  assertTabId,
  createMissingTabData,
  isTabId,
  type NoteText,
  readNoteFile,
  readTabDataFile,
  readTabTextFile,
  removeTabDataFiles,
  type TabContent,
  type TabData,
  type TabDataKind,
  type TabText,
  tabDataKindOf,
  writeTabDataFile,
} from './tab-data.ts'
import { taskChanges } from './task-changes.ts'

/*
 * The locks, in the order in which they are taken. None is re-entrant.
 *
 * 1. Open lock, one a folder (`#openLocks`): two opens of a new folder must not give it two identities.
 * 2. Save lock, one a project (`saveLocks`): every read-modify-write of a project's records, Tasks' data and assets.
 *    Its holder gets a `ProjectLock`, and passes it on to whatever only a holder may call.
 * 3. Registry lock (`ProjectRegistry`) and settings lock (`global-settings.ts`): the two files in the user-data folder.
 *    Their holders never take a project's lock.
 *
 * Reads of the registry take no lock: files are replaced whole.
 */

interface SaveOptions {
  now?: Date
}

/** The one service that creates, finds and guards projects, and that reads and writes their records. */
export class ProjectStore extends ProjectAssetStore {
  readonly #openLocks = new KeyedQueue()
  /** The projects in which this run has finished, or removed, what earlier ones left behind. */
  readonly #tidied = new Set<string>()

  /** Opens a folder as a project: adopts the data that it holds, or begins a new project in it. */
  async openProject(
    folder: string,
    options: SaveOptions & { displayName?: string } = {},
  ): Promise<{ manifest: ProjectManifest; workspace: StoredWorkspaceRecord }> {
    const workspacePath = path.resolve(folder)
    await assertRootNotReserved(workspacePath)
    await this.#createNewWorkspaceFolder(workspacePath)
    return this.#openLocks.run(await realpath(workspacePath), async () => {
      const existing = await findProjectData(workspacePath)
      if (!existing && (await this.findProjectByWorkspacePath(workspacePath, false)))
        throw new ProjectIdentityError(
          `Project "${workspacePath}" is registered but its .corvana metadata is missing; refusing to create a new project identity. Restore the original .corvana directory before reopening.`,
        )
      const projectId = existing?.projectId ?? `proj_${randomUUID()}`
      return this.saveLocks.run(projectId, lock => this.#openLockedProject(lock, workspacePath, options))
    })
  }

  /** A folder that is known but gone was moved or deleted by the user; an empty one in its place would hide that. */
  async #createNewWorkspaceFolder(workspacePath: string): Promise<void> {
    const entry = await stat(workspacePath).catch(error => {
      if (isNotFound(error)) return undefined
      throw fileErrorCode(error) === 'ENOTDIR' ? notADirectory(workspacePath) : error
    })
    if (entry?.isDirectory()) return
    if (entry) throw notADirectory(workspacePath)
    if (await entryAtFolder(await this.registry.read(), workspacePath))
      throw new UserError('This workspace folder is no longer available.', { code: 'NOT_FOUND' })
    await mkdir(workspacePath, { recursive: true })
  }

  async #openLockedProject(
    lock: ProjectLock,
    workspacePath: string,
    options: SaveOptions & { displayName?: string },
  ): Promise<{ manifest: ProjectManifest; workspace: StoredWorkspaceRecord }> {
    const { projectId } = lock
    const now = options.now ?? this.now()
    // Before anything is written: a copy or a stranger is refused as it is.
    await this.assertProjectRegistration(projectId, workspacePath)
    await migrateLegacyDataDirectory(workspacePath)
    const dataDirectory = await assertProjectDataDirectory(workspacePath)
    await assertProjectLayout(workspacePath)
    await this.#tidy(workspacePath)

    const stored = await readManifest(dataDirectory)
    if (stored && stored.projectId !== projectId)
      throw new ProjectIdentityError(`Project identity changed while opening "${workspacePath}".`)
    const manifest = openedManifest(stored, {
      displayName: options.displayName,
      now,
      projectId,
      workspacePath,
    })
    // Read before anything is written, too: the project may be opened by a newer version alone.
    const storedWorkspace = await readWorkspaceRecord(workspacePath)
    // First of all records: a data directory without it is taken for a stranger's.
    await writeManifest(lock, workspacePath, manifest)
    await excludeDataDirectoryFromGit(workspacePath)
    await migrateLegacySessionFiles(workspacePath)

    const record: StoredWorkspaceRecord = storedWorkspace ?? {
      activeTabId: null,
      layout: {},
      schemaVersion: 1,
    }
    const registered = await this.findProject(projectId, false)
    const workspace = rebaseFilePaths(withGroupProjectIds(record), registered?.workspacePath, workspacePath)
    await writeWorkspaceRecord(lock, workspacePath, workspace)
    const tabs = workspace.tabs ?? []
    await createMissingTabData(lock, workspacePath, tabs, now)
    await this.synchroniseAssetSources(
      lock,
      workspacePath,
      tabs.filter(hasNativeFile).map(tab => tab.filePath),
      now,
    )
    await this.cleanupProjectAssets(lock, workspacePath, now)
    await createMissingGlobalSettings(this.root)
    await this.#register(workspacePath, manifest, now)
    return { manifest, workspace }
  }

  /** Puts an existing project back on the list. Nothing in its folder is written. */
  async restoreProjectRegistration(folder: string, options: SaveOptions = {}): Promise<ProjectManifest> {
    const workspacePath = path.resolve(folder)
    if (!(await stat(workspacePath)).isDirectory()) throw notADirectory(workspacePath)
    await findProjectData(workspacePath)
    await assertProjectLayout(workspacePath)
    const manifest = await readManifest(projectDataDirectoryOf(workspacePath))
    if (!manifest) throw new UserError(`Cannot restore "${workspacePath}" without .corvana/project.json.`)
    await createMissingGlobalSettings(this.root)
    await this.#register(workspacePath, manifest, options.now ?? this.now())
    return manifest
  }

  #register(workspacePath: string, manifest: ProjectManifest, now: Date): Promise<void> {
    return this.upsertProject({
      customName: manifest.customName,
      lastOpenedAt: now.toISOString(),
      projectId: manifest.projectId,
      title: manifest.name,
      updatedAt: manifest.updatedAt,
      workspacePath,
    })
  }

  /**
   * Saves what a window has changed since `base`, the record as it last read or saved it. What others have made of the
   * stored one meanwhile stays.
   */
  async saveWorkspace(
    projectId: string,
    workspace: WorkspaceRecord,
    options: SaveOptions & { base?: WorkspaceRecord } = {},
  ): Promise<void> {
    await this.saveLocks.run(projectId, async lock => {
      const { workspacePath, manifest } = await this.prepareSave(lock)
      const now = options.now ?? this.now()
      const previous = await readWorkspaceRecord(workspacePath)
      const { base } = options
      const { closedDrafts, ...rest } =
        previous && base
          ? mergeRecords(base, workspace, await othersRecord(previous, workspacePath, base))
          : workspace
      const kept = keptClosedDrafts(closedDrafts ?? [], rest.tabs ?? [], now)
      const record: StoredWorkspaceRecord = {
        ...rest,
        ...(kept.length > 0 && { closedDrafts: kept }),
        workspaceRootPath: workspacePath,
      }
      assertStorableWorkspace(workspacePath, record)
      const changes = taskChanges(previous, record)

      const index = await this.assetIndex(lock, workspacePath)
      const claims = changes.withOtherSessionAsset.flatMap(({ id, sessionAsset }) =>
        sessionAsset ? [[tabSourceId(id), [sessionAsset.assetRef]] as const] : [],
      )
      await this.claimAssets(index, new Map(claims), now)
      // Before Tasks' data is deleted: a crash in between leaves files that nobody needs, not Tasks without content.
      await writeWorkspaceRecord(lock, workspacePath, record)

      const sources = new Map<string, Iterable<string>>()
      for (const { id } of changes.removed) {
        // An older version may have stored an id that names no data file.
        if (isTabId(id)) await removeTabDataFiles(lock, workspacePath, id)
        sources.set(tabSourceId(id), [])
      }
      // Not for those of somebody else: a synchronised folder may bring the record before their data.
      const own = new Set(workspace.tabs?.map(tab => tab.id))
      const ownTabs = record.tabs?.filter(tab => own.has(tab.id)) ?? []
      await createMissingTabData(lock, workspacePath, ownTabs, now)
      for (const tab of changes.withOtherSessionAsset) {
        const data = await readTabDataFile(workspacePath, tab.id, tabDataKindOf(tab)).catch(error => {
          if (error instanceof NewerRecordError) return 'newer' as const
          throw error
        })
        // It keeps what it cites, and what was claimed for it above.
        if (data === 'newer') continue
        const refs = await assetReferencesIn(data?.data)
        if (tab.sessionAsset) refs.add(tab.sessionAsset.assetRef)
        sources.set(tabSourceId(tab.id), refs)
      }
      for (const filePath of changes.files) {
        const references = await readFileReferences(workspacePath, filePath)
        if (references) sources.set(references.sourceId, references.refs)
      }
      // What is left says nothing that the record depends on, and the list of projects lies on another disk.
      await this.#afterSave(projectId, async () => {
        await this.setAssetSources(index, sources, now)
        await writeManifest(lock, workspacePath, { ...manifest, updatedAt: now.toISOString() })
        await this.updateProject(projectId, { updatedAt: now.toISOString() })
        await this.cleanupProjectAssets(lock, workspacePath, now)
      })
    })
  }

  /** The stored record, if others have changed its Tasks since a window read or saved `base`. */
  async readOthersChanges(projectId: string, base: WorkspaceRecord): Promise<WorkspaceRecord | null> {
    const [record, project] = [await this.readWorkspace(projectId), await this.findProject(projectId, false)]
    return record && project ? othersChanges(record, project.workspacePath, base) : null
  }

  async readWorkspace(projectId: string): Promise<StoredWorkspaceRecord | null> {
    return this.saveLocks.run(projectId, async lock => {
      const workspacePath = await this.#prepareRead(lock)
      if (workspacePath === undefined) return null
      await this.#tidy(workspacePath)
      await excludeDataDirectoryFromGit(workspacePath)
      await migrateLegacySessionFiles(workspacePath)
      const record = await readWorkspaceRecord(workspacePath)
      if (!record) return null
      const normalised = withGroupProjectIds(record)
      if (normalised !== record) await writeWorkspaceRecord(lock, workspacePath, normalised)
      return normalised
    })
  }

  readTabData(projectId: string, tabId: string, kind: TabDataKind = 'json'): Promise<TabData | null> {
    return this.#readTab(projectId, tabId, (...tab) => readTabDataFile(...tab, kind))
  }

  /** Saves a Task's data and answers its new revision. A stale expected revision writes nothing. */
  async saveTabData(
    projectId: string,
    tabId: string,
    data: unknown,
    options: SaveOptions & {
      expectedRevision?: number
      expectedVersion?: string
      tabKind?: TabDataKind
    } = {},
  ): Promise<{ revision: number; version?: string }> {
    if (options.tabKind === 'document') return this.#saveNote(projectId, tabId, data, options)
    return this.#saveTab(projectId, tabId, options, async workspacePath => {
      const current = await readTabDataFile(workspacePath, tabId, 'json')
      const serialised = JSON.stringify(data)
      if (serialised === undefined) throw new UserError('The Task has no data to save.')
      return {
        actualRevision: current?.revision ?? 0,
        contentOf: (revision, now) => ({ data, kind: 'json', now, revision }),
        isSame: current !== undefined && serialised === JSON.stringify(current.data),
        serialised,
      }
    })
  }

  async #saveNote(
    projectId: string,
    tabId: string,
    data: unknown,
    options: SaveOptions & { expectedRevision?: number; expectedVersion?: string },
  ): Promise<{ revision: number; version?: string }> {
    return this.#saveTab(projectId, tabId, options, async workspacePath => {
      const current = await readNoteFile(workspacePath, tabId)
      if (typeof data !== 'string' && !Buffer.isBuffer(data))
        throw new UserError('Document tab data must be Markdown text.')
      const text = typeof data === 'string' ? Buffer.from(data) : data
      const isSame = current?.text.equals(text) === true
      if (!isSame) assertExpectedVersion(current?.version, options.expectedVersion)
      return { actualRevision: 0, contentOf: () => ({ kind: 'document', text }), isSame, serialised: text }
    })
  }

  /** The same for data that is JSON text already. It is stored as it came. */
  async saveTabText(
    projectId: string,
    tabId: string,
    data: NewText,
    options: SaveOptions & { expectedRevision?: number } = {},
  ): Promise<{ revision: number }> {
    return this.#saveTab(projectId, tabId, options, async workspacePath => {
      const current = await readTabTextFile(workspacePath, tabId)
      const text = await wholeText(data, () => current?.text)
      return {
        actualRevision: current?.revision ?? 0,
        contentOf: (revision, now) => ({ kind: 'json-text', now, revision, text }),
        isSame: current?.text.equals(text) === true,
        serialised: text,
      }
    })
  }

  readTabText(projectId: string, tabId: string): Promise<TabText | null> {
    return this.#readTab(projectId, tabId, readTabTextFile)
  }

  /** A document's text, which may be long, as the bytes that are stored. */
  readNote(projectId: string, tabId: string): Promise<NoteText | null> {
    return this.#readTab(projectId, tabId, readNoteFile)
  }

  async #readTab<Content>(
    projectId: string,
    tabId: string,
    read: (workspacePath: string, tabId: string) => Promise<Content | undefined>,
  ): Promise<Content | null> {
    assertTabId(tabId)
    return this.saveLocks.run(projectId, async lock => {
      const workspacePath = await this.#prepareRead(lock)
      if (workspacePath === undefined) return null
      return (await read(workspacePath, tabId)) ?? null
    })
  }

  async #saveTab(
    projectId: string,
    tabId: string,
    options: SaveOptions & { expectedRevision?: number },
    prepare: (workspacePath: string) => Promise<{
      actualRevision: number
      contentOf: (revision: number, now: Date) => TabContent
      isSame: boolean
      serialised: string | Buffer
    }>,
  ): Promise<{ revision: number; version?: string }> {
    assertTabId(tabId)
    return this.saveLocks.run(projectId, async lock => {
      const { workspacePath, manifest } = await this.prepareSave(lock)
      const now = options.now ?? this.now()
      const { actualRevision, contentOf, isSame, serialised } = await prepare(workspacePath)
      const { expectedRevision = actualRevision } = options
      if (expectedRevision !== actualRevision)
        throw new ProjectConflictError({ actualRevision, expectedRevision, projectId, tabId })
      if (isSame) return { revision: actualRevision }

      const index = await this.assetIndex(lock, workspacePath)
      const sourceId = tabSourceId(tabId)
      const refs = await assetReferencesIn(serialised)
      // Until the new text is on disk either version may be the one that survives, so both keep their assets.
      await this.claimAssets(index, new Map([[sourceId, refs]]), now)
      const content = contentOf(actualRevision + 1, now)
      const revision = content.kind === 'document' ? 0 : content.revision
      const updatedAt = now.toISOString()
      // Side by side, because each waits for the disk, and the records say nothing that the data depends on.
      const [saved, ...records] = await Promise.allSettled([
        writeTabDataFile(lock, workspacePath, tabId, content),
        updateManifest(lock, workspacePath, { ...manifest, revision: manifest.revision + 1, updatedAt }),
        this.updateProject(projectId, { updatedAt }),
      ])
      if (saved.status === 'rejected') throw saved.reason
      await this.#afterSave(projectId, async () => {
        if (index.references(sourceId).some(id => !refs.has(id))) {
          const task = (await readWorkspaceRecord(workspacePath))?.tabs?.find(tab => tab.id === tabId)
          if (task?.sessionAsset) refs.add(task.sessionAsset.assetRef)
          await this.setAssetSources(index, new Map([[sourceId, refs]]), now)
        }
        await this.cleanupProjectAssets(lock, workspacePath, now)
        for (const record of records) if (record.status === 'rejected') throw record.reason
      })
      return { revision, ...(content.kind === 'document' && { version: saved.value }) }
    })
  }

  /**
   * Lets the project's records follow a change of the user's work. That is on the disk by then: reporting a failure
   * would have the page save again, against a revision or a file name that it has just taken itself.
   */
  async #afterSave(projectId: string, update: () => Promise<void>): Promise<void> {
    try {
      await update()
    } catch (error) {
      console.warn(`[corvana] The records of project ${projectId} are behind its saved data:`, error)
    }
  }

  /** Projects once had one canvas, whose data is still read and written under the Task id "canvas". */
  async readSnapshot(
    projectId: string,
    tabId = 'canvas',
  ): Promise<{ revision: number; snapshot: unknown } | null> {
    const stored = await this.readTabData(projectId, tabId)
    return stored && { revision: stored.revision, snapshot: stored.data }
  }

  saveSnapshot(
    projectId: string,
    snapshot: unknown,
    options?: SaveOptions & { expectedRevision?: number },
  ): Promise<{ revision: number }> {
    return this.saveTabData(projectId, 'canvas', snapshot, options)
  }

  async renameProject({ projectId, title }: { projectId: string; title: string }): Promise<void> {
    const name = title.trim()
    if (!name) throw new UserError('Project name cannot be empty.')
    await this.saveLocks.run(projectId, async lock => {
      const { workspacePath } = await this.requireProject(projectId)
      await this.#prepareRead(lock)
      const updatedAt = this.now().toISOString()
      const manifest = await readManifest(projectDataDirectoryOf(workspacePath))
      if (manifest)
        await writeManifest(lock, workspacePath, { ...manifest, customName: name, name, updatedAt })
      await this.updateProject(projectId, { customName: name, title: name, updatedAt })
    })
  }

  /** Writes a file of the user's, replacing what is there, and answers its new version. */
  async saveWorkspaceFile(
    workspacePath: string,
    filePath: string,
    content: NewText,
    options: SaveOptions & { expectedVersion?: string; refuseMissing?: boolean } = {},
  ): Promise<string | undefined> {
    return this.#writeWorkspaceFile(workspacePath, filePath, content, options, async (target, text) => {
      const { expectedVersion, refuseMissing } = options
      const assertUnchanged = async () => {
        if (refuseMissing && !(await entryOf(target)))
          throw new UserError('This file was moved or deleted.', { code: 'FILE_MISSING' })
        if (expectedVersion !== undefined) assertExpectedVersion(await fileVersion(target), expectedVersion)
      }
      await assertUnchanged()
      // Until the new text is safely on the disk, others have time to write theirs.
      const replacing = { beforeReplace: assertUnchanged, isChecked: true, isOfUser: true }
      return writeProjectFile(workspacePath, target, text, replacing)
    })
  }

  /** Writes a new file of the user's; an existing one is never replaced. */
  async createWorkspaceFile(
    workspacePath: string,
    filePath: string,
    text: string,
    options: SaveOptions = {},
  ): Promise<void> {
    await this.#writeWorkspaceFile(workspacePath, filePath, text, options, async target => {
      await createProjectFolder(workspacePath, path.dirname(target))
      await createFile(workspacePath, target, text).catch(error => {
        if (fileErrorCode(error) !== 'EEXIST') throw error
        throw new UserError(`A file named "${path.basename(filePath)}" already exists.`, {
          cause: error,
          code: 'CONFLICT',
        })
      })
    })
  }

  async #writeWorkspaceFile<T>(
    workspacePath: string,
    filePath: string,
    content: NewText,
    options: SaveOptions,
    write: (target: string, text: Buffer) => Promise<T>,
  ): Promise<T> {
    const project = await this.findProjectByWorkspacePath(workspacePath, false)
    if (!project) throw new UserError(`Project at ${workspacePath} is not registered.`)
    return this.saveLocks.run(project.projectId, async lock => {
      await this.assertProjectIdentity(project)
      const now = options.now ?? this.now()
      const target = await resolveWorkspaceEntryPath(workspacePath, filePath, {
        allowMissing: true,
        boundaryErrorMessage: 'The file is outside the project workspace.',
      })
      const sourceId = fileSourceId(path.resolve(workspacePath), target.resolvedPath)
      const text = await wholeText(content, () => readIfThere(target.canonicalPath))
      const refs = await assetReferencesIn(text)
      const index = await this.assetIndex(lock, project.workspacePath)
      await this.claimAssets(index, new Map([[sourceId, refs]]), now)
      const written = await write(target.canonicalPath, text)
      await this.#afterSave(project.projectId, async () => {
        await this.setAssetSources(index, new Map([[sourceId, refs]]), now)
        await this.cleanupProjectAssets(lock, project.workspacePath, now)
      })
      return written
    })
  }

  /** A known project is opened by reading its record alone, so both ways of opening one come through here. */
  async #tidy(workspacePath: string): Promise<void> {
    if (this.#tidied.has(workspacePath)) return
    this.#tidied.add(workspacePath)
    await finishEntryChanges(workspacePath)
    const dataDirectory = projectDataDirectoryOf(workspacePath)
    await removeLeftoverTemporaryFiles(dataDirectory).catch(error => {
      // They only take up space, which is no reason to keep the user from the project.
      console.warn(`[corvana] Temporary files in ${dataDirectory} could not be removed:`, error)
    })
  }

  readGlobalSettings(): Promise<GlobalSettings> {
    return readGlobalSettings(this.root)
  }

  updateGlobalSettings(settings: GlobalSettings): Promise<void> {
    return updateGlobalSettings(settings, this.root)
  }

  /** The workspace folder of a registered project, checked and up to date. */
  async #prepareRead({ projectId }: ProjectLock): Promise<string | undefined> {
    const project = await this.findProject(projectId)
    if (!project) return undefined
    await migrateLegacyDataDirectory(project.workspacePath)
    await assertProjectLayout(project.workspacePath)
    return project.workspacePath
  }
}

/** A file that is gone has nothing that could be lost. */
function assertExpectedVersion(version: string | undefined, expected: string | undefined): void {
  if (expected === undefined || version === undefined || version === 'none' || version === expected) return
  throw new UserError('Somebody else has written there since it was read.', { code: 'PROJECT_CONFLICT' })
}

function notADirectory(workspacePath: string): UserError {
  return new UserError(`Project path is not a directory: ${workspacePath}`)
}

let current: { root: GlobalRoot; store: ProjectStore } | undefined

/** The running application's store, made on first use. */
export function projectStore(): ProjectStore {
  const root = globalRoot()
  if (current?.root !== root) current = { root, store: new ProjectStore(root) }
  return current.store
}
