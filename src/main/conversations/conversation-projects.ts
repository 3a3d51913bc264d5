import { realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { KeyedQueue, SerialQueue } from '../../shared/queue.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { UserError } from '../base/user-error.ts'

export interface RegisteredProject {
  projectId: string
  workspacePath: string
}

/** A path that now belongs to another project than the one that the chat was opened in. */
export class ConversationProjectConflict extends UserError {
  override name = 'ConversationProjectConflict'

  constructor(message: string) {
    super(message, { code: 'CONFLICT' })
  }
}

/**
 * Finds the project that a page means by a path. A chat keeps the path that it was opened with, so the project is
 * remembered by it: after a move the chat goes on at the new place.
 */
export class ConversationProjects {
  readonly #listProjects: () => Promise<readonly RegisteredProject[]>
  readonly #lookups = new SerialQueue()
  readonly #turns = new KeyedQueue()
  readonly #idsByPath = new Map<string, string>()

  constructor(listProjects: () => Promise<readonly RegisteredProject[]>) {
    this.#listProjects = listProjects
  }

  /** The user opens this folder: it means the project that lies there now, whatever lay there before. */
  async forget(projectPath: string): Promise<void> {
    this.#idsByPath.delete(path.resolve(projectPath))
    this.#idsByPath.delete(await canonicalPathOf(projectPath))
  }

  /** Runs the work when all earlier work on the project is done. It gets no project for an unknown path. */
  async run<T>(
    projectPath: string,
    work: (project: RegisteredProject | undefined) => Promise<T>,
  ): Promise<T> {
    const canonicalPath = await canonicalPathOf(projectPath)
    const projectId = await this.#lookups.run(() => this.#find(projectPath, canonicalPath))
    return this.#turns.run(projectId ?? canonicalPath, async () => {
      const project = (await this.#listProjects()).find(other => other.projectId === projectId)
      if (
        project &&
        (await canonicalPathOf(project.workspacePath)) !== canonicalPath &&
        !(await isMissing(projectPath))
      ) {
        throw new ConversationProjectConflict(
          'The old workspace path is occupied. Reopen the original project.',
        )
      }
      return work(project)
    })
  }

  async #find(projectPath: string, canonicalPath: string): Promise<string | undefined> {
    const resolvedPath = path.resolve(projectPath)
    const knownId = this.#idsByPath.get(resolvedPath) ?? this.#idsByPath.get(canonicalPath)
    for (const { projectId, workspacePath } of await this.#listProjects()) {
      if ((await canonicalPathOf(workspacePath)) !== canonicalPath) continue
      if (knownId !== undefined && knownId !== projectId) {
        throw new ConversationProjectConflict('The original workspace was replaced by a different project.')
      }
      this.#idsByPath.set(resolvedPath, projectId).set(canonicalPath, projectId)
      return projectId
    }
    return knownId
  }
}

/** Whether the folder, or one above it, is not there. A folder that only can't be read is not missing. */
export async function isMissing(folder: string): Promise<boolean> {
  try {
    await stat(folder)
    return false
  } catch (error) {
    return ['ENOENT', 'ENOTDIR'].includes(fileErrorCode(error) ?? '')
  }
}

function canonicalPathOf(folder: string): Promise<string> {
  return realpath(folder).catch(() => path.resolve(folder))
}
