import { readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { userDataPath } from '../base/app-paths.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { UserError } from '../base/user-error.ts'
import { assertRootNotReserved } from '../base/workspace-paths.ts'
import type { ProjectRegistryEntry } from './project-records.ts'
import { projectStore } from './project-store.ts'

/** The folder that the main window shows. It outlives the run, so that the next one starts where this one ended. */

const CurrentWorkspaceFileSchema = z.object({ rootPath: z.string(), version: z.literal(1) })

function currentWorkspaceFile(): string {
  return userDataPath('workspace.json')
}

export async function readCurrentWorkspaceRoot(): Promise<string | undefined> {
  try {
    // One line of our own. Most calls of a page begin with it, and in the background it takes several times as long.
    const file: unknown = JSON.parse(readFileSync(currentWorkspaceFile(), 'utf8'))
    return CurrentWorkspaceFileSchema.parse(file).rootPath
  } catch {
    // Missing or damaged: the user chooses a project again.
    return undefined
  }
}

export async function writeCurrentWorkspaceRoot(rootPath: string | undefined): Promise<void> {
  if (rootPath === undefined) return rm(currentWorkspaceFile(), { force: true })
  const text = `${JSON.stringify({ rootPath, version: 1 })}\n`
  await writeFileAtomically(currentWorkspaceFile(), text, { createFolder: true })
}

export const WORKSPACE_CHANGED = 'The workspace has changed. Please reopen it and try again.'

/** The root, made absolute. Refused when the page asks for a folder that it no longer shows. */
export async function requireCurrentWorkspace(rootPath: string): Promise<string> {
  const root = path.resolve(rootPath)
  await assertRootNotReserved(root)
  const current = await readCurrentWorkspaceRoot()
  if (current === undefined || path.relative(current, root) !== '')
    throw new UserError(WORKSPACE_CHANGED, { code: 'PRECONDITION_FAILED' })
  return root
}

/** The registration of the current workspace folder, renewed when the project list has lost it. */
export async function ensureCurrentWorkspaceProject(folder: string): Promise<ProjectRegistryEntry> {
  const store = projectStore()
  const rootPath = path.resolve(folder)
  const findEntry = async () =>
    (await store.listProjects()).find(project => path.resolve(project.workspacePath) === rootPath)
  const known = await findEntry()
  if (known) {
    if (!(await store.isProjectAtWorkspace(known.projectId, rootPath)))
      throw new Error('The current workspace project registration changed.')
    return known
  }
  await store.restoreProjectRegistration(rootPath)
  const restored = await findEntry()
  if (!restored) throw new Error('The current workspace project could not be registered.')
  return restored
}
