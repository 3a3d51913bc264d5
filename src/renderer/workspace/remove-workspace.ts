import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import {
  activateWorkspaceSession,
  isHeldByUnsaved,
  type OpenedWorkspace,
  openProjectWorkspace,
  showHome,
} from './open-project.ts'
import { deleteProject, projectUnavailableMessage, projectUnavailableReason } from './project-client.ts'
import { workspaceSavedOrLate } from './workspace-saving.ts'

/** A workspace that couldn't be opened in place of the removed one. */
export interface SkippedWorkspace {
  error: unknown
  project: ProjectRecord
}

export type WorkspaceRemoval =
  | { kind: 'replaced'; project: ProjectRecord; skipped: SkippedWorkspace[]; workspace: OpenedWorkspace }
  /** There is no other one: the user has to choose a folder. */
  | { kind: 'create-workspace' }
  /** Nothing was removed: what can't be saved would go with it, and is shown. */
  | { kind: 'unsaved' }

/** Where the window can go on without the current workspace, the newest first. */
export function replacementWorkspaces(
  projects: readonly ProjectRecord[],
  currentId: string | undefined,
): ProjectRecord[] {
  return projects
    .filter(({ available, id, workspacePath }) => id !== currentId && available !== false && workspacePath)
    .sort(({ updatedAt: a = '' }, { updatedAt: b = '' }) => (a < b ? 1 : a > b ? -1 : 0))
}

/**
 * Takes the current workspace off the list and opens the first of the others that can be opened. When none can, it fails
 * and nothing has changed. The folder stays as it is.
 */
export async function removeWorkspaceAndContinue({
  projectId,
  replacements,
  rootPath,
}: {
  projectId: string
  replacements: readonly ProjectRecord[]
  rootPath: string
}): Promise<WorkspaceRemoval> {
  if (await isHeldByUnsaved()) return { kind: 'unsaved' }
  await workspaceSavedOrLate()
  const skipped: SkippedWorkspace[] = []
  for (const project of replacements) {
    if (!project.workspacePath) continue
    let workspace: OpenedWorkspace
    try {
      workspace = await openProjectWorkspace({ projectId: project.id, rootPath: project.workspacePath })
      await activateWorkspaceSession(workspace)
    } catch (error) {
      console.warn('A workspace could not be opened in place of the removed one.', error)
      skipped.push({ error, project })
      continue
    }
    try {
      await deleteProject(projectId)
    } catch (error) {
      // Who couldn't be rid of it hasn't asked to go elsewhere either.
      await activateWorkspaceSession(await openProjectWorkspace({ projectId, rootPath }))
      throw error
    }
    return { kind: 'replaced', project, skipped, workspace }
  }
  const [first] = skipped
  if (first) {
    const reason = projectUnavailableMessage(first.project.title, projectUnavailableReason(first.error))
    throw new Error(`This workspace was not removed. ${reason}`, { cause: first.error })
  }

  await ipc.client.workspace.setCurrentWorkspace({ rootPath: null })
  try {
    await deleteProject(projectId)
  } catch (error) {
    await ipc.client.workspace.setCurrentWorkspace({ rootPath })
    throw error
  }
  showHome()
  return { kind: 'create-workspace' }
}
