import path from 'node:path'
import { settlesWithin } from '../../shared/settles-within.ts'
import { isPermissionDenied } from '../base/file-errors.ts'
import { entryVersion } from '../base/file-version.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { projectDataDirectoryOf } from '../base/workspace-paths.ts'
import type { GlobalRoot } from './global-root.ts'
import {
  currentDataDirectoryOf,
  legacyDataDirectoryOf,
  migrateLegacyDataDirectory,
} from './legacy-project-data.ts'
import { assertProjectLayout, assetsFolderOf, readManifest, requireManifest } from './project-directory.ts'
import { notRegistered, ProjectIdentityError } from './project-errors.ts'
import { type ProjectLock, ProjectLocks } from './project-lock.ts'
import type { ProjectManifest, ProjectRegistryEntry } from './project-records.ts'
import { canonicalPathOf, ProjectRegistry, withEntryFirst } from './project-registry.ts'

export type ProjectAvailability = 'available' | 'permission-denied' | 'unavailable'

export interface ProjectStoreOptions {
  now?: () => Date
}

/** How a project is found, told from its copies, and locked. Every operation of the store starts here. */
export class ProjectAccess {
  protected readonly root: GlobalRoot
  protected readonly registry: ProjectRegistry
  protected readonly now: () => Date
  /** The last full check of each project, good for as long as nothing in its folders has changed. */
  readonly #checkedProjects = new Map<
    string,
    { manifest: ProjectManifest; version: FoldersVersion; workspacePath: string }
  >()
  protected readonly saveLocks = new ProjectLocks()

  constructor(root: GlobalRoot, options: ProjectStoreOptions = {}) {
    this.root = root
    this.registry = new ProjectRegistry(root)
    this.now = options.now ?? (() => new Date())
  }

  async findProject(projectId: string, checkIdentity = true): Promise<ProjectRegistryEntry | undefined> {
    const entry = (await this.registry.read()).find(project => project.projectId === projectId)
    if (entry && checkIdentity) await this.assertProjectIdentity(entry)
    return entry
  }

  async findProjectByWorkspacePath(
    folder: string,
    checkIdentity = true,
  ): Promise<ProjectRegistryEntry | undefined> {
    const entry = await entryAtFolder(await this.registry.read(), folder)
    if (entry && checkIdentity) await this.assertProjectIdentity(entry)
    return entry
  }

  async getProjectWorkspacePath(projectId: string): Promise<string | null> {
    return (await this.findProject(projectId))?.workspacePath ?? null
  }

  async isProjectAtWorkspace(projectId: string, folder: string): Promise<boolean> {
    const entry = await this.findProject(projectId)
    if (!entry) return false
    return (await canonicalPathOf(entry.workspacePath)) === (await canonicalPathOf(folder))
  }

  /** Refuses a registration whose folder now holds another project, or none. */
  async assertProjectIdentity(entry: ProjectRegistryEntry): Promise<void> {
    const dataDirectory = await currentDataDirectoryOf(entry.workspacePath)
    await assertProjectLayout(entry.workspacePath, dataDirectory)
    const manifest = await readManifest(dataDirectory)
    if (manifest?.projectId !== entry.projectId) throw staleRegistration(entry.workspacePath)
  }

  /** Refuses a folder whose project is registered elsewhere and still lies there, or that is registered as another. */
  async assertProjectRegistration(projectId: string, folder: string): Promise<void> {
    await assertRegistration(await this.registry.read(), projectId, folder)
  }

  /** Newest first. */
  async listProjects(): Promise<ProjectRegistryEntry[]> {
    const projects = await this.registry.read()
    return projects.toSorted((a, b) =>
      a.lastOpenedAt === b.lastOpenedAt ? 0 : a.lastOpenedAt > b.lastOpenedAt ? -1 : 1,
    )
  }

  /** Forgets the registration only: the folder and its data stay. */
  removeProject(projectId: string): Promise<void> {
    this.#checkedProjects.delete(projectId)
    return this.registry.change(projects => projects.filter(project => project.projectId !== projectId))
  }

  getProjectAvailability(entry: ProjectRegistryEntry): Promise<ProjectAvailability> {
    return answerInTime(entry.workspacePath, () => this.#availabilityOf(entry), 'unavailable')
  }

  async #availabilityOf(entry: ProjectRegistryEntry): Promise<ProjectAvailability> {
    try {
      await this.assertProjectIdentity(entry)
      return 'available'
    } catch (error) {
      // The folder is there. Opening it says why it can't be shown.
      if (error instanceof NewerRecordError) return 'available'
      return isPermissionDenied(error) ? 'permission-denied' : 'unavailable'
    }
  }

  /** Registers a project, or renews its entry. Its own manifest knows its names best. */
  async upsertProject(fields: ProjectRegistryEntry): Promise<void> {
    this.#checkedProjects.delete(fields.projectId)
    await this.registry.change(async projects => {
      const { projectId, workspacePath } = fields
      await assertRegistration(projects, projectId, workspacePath)
      await assertProjectLayout(workspacePath)
      const manifest = await readManifest(projectDataDirectoryOf(workspacePath))
      const existing = projects.find(project => project.projectId === projectId)
      const customName = manifest?.customName ?? fields.customName
      return withEntryFirst(projects, {
        ...existing,
        ...fields,
        ...(customName !== undefined && { customName }),
        title: manifest?.customName ?? manifest?.name ?? fields.title,
        updatedAt: manifest?.updatedAt ?? fields.updatedAt,
      })
    })
  }

  /** Merges fields into an entry and moves it to the head; an unknown project stays unknown. */
  updateProject(projectId: string, fields: Partial<Omit<ProjectRegistryEntry, 'projectId'>>): Promise<void> {
    return this.registry.change(projects => {
      const entry = projects.find(project => project.projectId === projectId)
      return entry && withEntryFirst(projects, { ...entry, ...fields })
    })
  }

  updateProjectPreview({
    projectId,
    ...preview
  }: {
    projectId: string
    previewUpdatedAt: string
    previewUrl?: string
    updatedAt: string
  }): Promise<void> {
    return this.updateProject(projectId, preview)
  }

  protected async requireProject(projectId: string): Promise<ProjectRegistryEntry> {
    const entry = await this.findProject(projectId, false)
    if (!entry) throw notRegistered(projectId)
    return entry
  }

  /** What every save does before it touches the project. */
  protected async prepareSave({
    projectId,
  }: ProjectLock): Promise<{ workspacePath: string; manifest: ProjectManifest }> {
    const checked = this.#checkedProjects.get(projectId)
    const [{ workspacePath }, checkedFoldersVersion] = await Promise.all([
      this.requireProject(projectId),
      checked && projectFoldersVersion(checked.workspacePath),
    ])
    const isSameFolder = checked?.workspacePath === workspacePath
    if (isSameFolder && checked.version.all === checkedFoldersVersion?.all) return checked
    const version = (isSameFolder && checkedFoldersVersion) || (await projectFoldersVersion(workspacePath))
    await migrateLegacyDataDirectory(workspacePath)
    await assertProjectLayout(workspacePath)
    const manifest = await requireManifest(workspacePath, projectId)
    if (manifest.projectId !== projectId) throw staleRegistration(workspacePath)
    const prepared = { manifest, version, workspacePath }
    this.#checkedProjects.set(projectId, prepared)
    return prepared
  }

  /**
   * The same for a new asset, which changes no record: while its folder is still the one that was checked, and has the
   * same entries, the project is where it was.
   */
  protected async prepareAssetSave(lock: ProjectLock): Promise<string> {
    const checked = this.#checkedProjects.get(lock.projectId)
    const version = checked && (await entryVersion(assetsFolderOf(checked.workspacePath)))
    // A folder that is missing now as it was then may be missing with the whole project.
    const isUnchanged = version !== 'none' && version === checked?.version.assets
    return checked && isUnchanged ? checked.workspacePath : (await this.prepareSave(lock)).workspacePath
  }
}

interface FoldersVersion {
  all: string
  assets: string
}

/** Changes with everything that `prepareSave` looks at: entries that come, go or become links change their folder. */
async function projectFoldersVersion(workspacePath: string): Promise<FoldersVersion> {
  const dataDirectory = projectDataDirectoryOf(workspacePath)
  const others = ['.', 'sessions', 'project.json'].map(name => path.join(dataDirectory, name))
  const watched = [assetsFolderOf(workspacePath), legacyDataDirectoryOf(workspacePath), ...others]
  const versions = await Promise.all(watched.map(entryVersion))
  return { all: versions.join(' '), assets: versions[0]! }
}

function staleRegistration(workspacePath: string): ProjectIdentityError {
  return new ProjectIdentityError(
    `Project identity conflict at "${workspacePath}". Refusing access through the stale registration. Reopen the original project.`,
  )
}

/** The registered project whose folder this is, under whatever path. */
export async function entryAtFolder(
  projects: readonly ProjectRegistryEntry[],
  folder: string,
): Promise<ProjectRegistryEntry | undefined> {
  const resolved = path.resolve(folder)
  // Nearly every caller has the path as registered, which saves resolving each project's folder.
  const exact = projects.find(project => project.workspacePath === resolved)
  if (exact) return exact
  const canonical = await canonicalPathOf(resolved)
  const paths = await Promise.all(projects.map(project => reachablePathOf(project)))
  return projects.find((_, index) => paths[index] === canonical)
}

/** A folder that can't be looked at cannot be the one that the caller has open. */
function reachablePathOf({ workspacePath }: ProjectRegistryEntry): Promise<string> {
  const find = () => canonicalPathOf(workspacePath).catch(() => workspacePath)
  return answerInTime(workspacePath, find, workspacePath)
}

const FOLDER_PATIENCE_MS = 3000
/** Each question to a drive that is gone keeps one of the process's few threads, so there is no second one. */
const unanswered = new Set<string>()

/** No project's folder may keep the user from the others. */
async function answerInTime<T>(folder: string, ask: () => Promise<T>, otherwise: T): Promise<T> {
  if (unanswered.has(folder)) return otherwise
  const answer = ask()
  if (await settlesWithin(answer, FOLDER_PATIENCE_MS)) return answer
  unanswered.add(folder)
  const answered = () => unanswered.delete(folder)
  answer.then(answered, answered)
  return otherwise
}

export async function assertRegistration(
  projects: readonly ProjectRegistryEntry[],
  projectId: string,
  folder: string,
): Promise<void> {
  const canonical = await canonicalPathOf(folder)
  const paths = await Promise.all(projects.map(project => reachablePathOf(project)))
  for (const [index, project] of projects.entries()) {
    if (paths[index] === canonical) {
      if (project.projectId !== projectId)
        throw new ProjectIdentityError(
          `Project identity conflict at "${folder}". The registered project differs from its metadata.`,
        )
    } else if (project.projectId === projectId && (await holdsProject(project.workspacePath, projectId))) {
      throw new ProjectIdentityError(
        `Project identity conflict: "${folder}" is a copy of an existing project at "${project.workspacePath}". Open the original project or move it instead.`,
      )
    }
  }
}

/** A moved project leaves nothing behind, or a folder that has since become something else. */
async function holdsProject(workspacePath: string, projectId: string): Promise<boolean> {
  try {
    return (await readManifest(await currentDataDirectoryOf(workspacePath)))?.projectId === projectId
  } catch (error) {
    // What can't be looked at is taken for the original: two folders would share one identity otherwise.
    return isPermissionDenied(error) || error instanceof NewerRecordError
  }
}
