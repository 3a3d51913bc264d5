import { realpath } from 'node:fs/promises'
import path from 'node:path'
import { SerialQueue } from '../../shared/queue.ts'
import { writeJsonAtomically } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'
import { fileVersion } from '../base/file-version.ts'
import { InvalidRecordError, readOrSetAside, readStoredJson } from '../base/stored-json.ts'
import type { GlobalRoot } from './global-root.ts'
import { type ProjectRegistryEntry, ProjectRegistryFileSchema } from './project-records.ts'

/** The list of known projects, most recently written first. */
export class ProjectRegistry {
  readonly #root: GlobalRoot
  readonly #writes = new SerialQueue()
  /** The list as last read or written, and the file's state at that time. */
  #cached: { projects: readonly ProjectRegistryEntry[]; version: string } | undefined

  constructor(root: GlobalRoot) {
    this.#root = root
  }

  async read(): Promise<readonly ProjectRegistryEntry[]> {
    await this.#root.ready()
    const version = await fileVersion(this.#root.registryFile)
    if (this.#cached?.version === version) return this.#cached.projects
    const file = await readStoredJson(
      this.#root.registryFile,
      ProjectRegistryFileSchema,
      'Your list of projects',
    ).catch(error => {
      // Each project knows itself, so the list fills again as they are opened. Nobody could open any otherwise.
      if (!(error instanceof InvalidRecordError)) throw error
      return undefined
    })
    const projects = file?.projects ?? []
    this.#cached = { projects, version }
    return projects
  }

  /** Replaces the list under the registry lock. An edit that answers undefined leaves the file alone. */
  change(
    edit: (
      projects: readonly ProjectRegistryEntry[],
    ) => Promise<readonly ProjectRegistryEntry[] | undefined> | readonly ProjectRegistryEntry[] | undefined,
  ): Promise<void> {
    return this.#writes.run(async () => {
      const projects = await edit(await this.read())
      if (!projects) return
      if (this.#cached?.projects.length === 0) {
        // Perhaps only because it could not be read.
        await readOrSetAside(this.#root.registryFile, ProjectRegistryFileSchema)
      }
      await writeJsonAtomically(
        this.#root.registryFile,
        { projects, schemaVersion: 1 },
        { createFolder: true },
      )
      this.#cached = { projects, version: await fileVersion(this.#root.registryFile) }
    })
  }
}

export function withEntryFirst(
  projects: readonly ProjectRegistryEntry[],
  entry: ProjectRegistryEntry,
): ProjectRegistryEntry[] {
  return [entry, ...projects.filter(project => project.projectId !== entry.projectId)]
}

/** Two paths name the same folder when their canonical paths are equal. A missing folder keeps its path as written. */
export async function canonicalPathOf(folder: string): Promise<string> {
  try {
    return await realpath(folder)
  } catch (error) {
    if (isNotFound(error)) return path.resolve(folder)
    throw error
  }
}
