import { ORPCError } from '@orpc/client'
import type { ProjectRecord, WorkspaceRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { isMac } from '../controls/is-mac.ts'

/** Calls about projects that say more than the procedure does. Everything else is called through `ipc.client`. */

export type ProjectUnavailableReason = 'missing' | 'newer-version' | 'permission-denied' | 'unavailable'

const UNAVAILABLE_MESSAGES: Record<ProjectUnavailableReason, string> = {
  missing: "This recent project's local folder may have been moved or deleted.",
  'newer-version': 'This recent project was saved by a newer version of Corvana. Update Corvana to open it.',
  'permission-denied': "Corvana does not have permission to read this recent project's local folder.",
  unavailable: "This recent project's local folder is unavailable.",
}

export class ProjectUnavailableError extends Error {
  override name = 'ProjectUnavailableError'
  readonly reason: ProjectUnavailableReason

  constructor(reason: ProjectUnavailableReason, cause?: unknown) {
    super(UNAVAILABLE_MESSAGES[reason], { cause })
    this.reason = reason
  }
}

export function projectUnavailableReason(error: unknown): ProjectUnavailableReason {
  return error instanceof ProjectUnavailableError ? error.reason : 'unavailable'
}

export function projectUnavailableMessage(title: string, reason: ProjectUnavailableReason): string {
  if (reason === 'missing') {
    return `“${title}” is unavailable. Its local folder may have been moved or deleted. Restore the folder or choose another project.`
  }
  if (reason === 'newer-version') {
    return `“${title}” was saved by a newer version of Corvana. Update Corvana to open it.`
  }
  if (reason === 'unavailable') return `“${title}” is unavailable. Corvana could not read its local folder.`
  const place = isMac ? ' in System Settings > Privacy & Security' : ''
  return `Corvana does not have permission to read “${title}”. Allow access to its folder${place}, then try again.`
}

/** What the window says when a project couldn't be opened from it. */
export function projectOpenErrorToast(name: string, error: unknown): { title: string; description: string } {
  const descriptions: Record<ProjectUnavailableReason, string> = {
    missing: `“${name}” folder moved or deleted.`,
    'newer-version': `“${name}” was saved by a newer version of Corvana. Update Corvana to open it.`,
    'permission-denied': `Allow access to “${name}” folder to continue.`,
    unavailable: `Could not read “${name}” folder. Try again.`,
  }
  return { title: 'Could not open project', description: descriptions[projectUnavailableReason(error)] }
}

/** Only an update of the application helps then, and the failure's own sentence says so. */
export function isNewerVersion(error: unknown): error is ORPCError<'NEWER_VERSION', unknown> {
  return error instanceof ORPCError && error.code === 'NEWER_VERSION'
}

const REASONS_BY_CODE: Partial<Record<string, ProjectUnavailableReason>> = {
  FORBIDDEN: 'permission-denied',
  NEWER_VERSION: 'newer-version',
  NOT_FOUND: 'missing',
}

/** Opens a project for use. */
export async function readProjectWorkspace(projectId: string): Promise<WorkspaceRecord> {
  let record: WorkspaceRecord | null | undefined
  try {
    record = await ipc.client.canvasStorage.readWorkspace({ projectId })
  } catch (error) {
    const reason = error instanceof ORPCError ? REASONS_BY_CODE[error.code] : undefined
    throw new ProjectUnavailableError(reason ?? 'unavailable', error)
  }
  if (!record) throw new ProjectUnavailableError('unavailable')
  return record
}

/** The change itself has worked by now: a list that can't be read again is no reason to report it as failed. */
async function announceProjects(): Promise<void> {
  try {
    const projects = await ipc.client.canvasStorage.listProjects()
    sendWindowEvent('corvana:home-projects-change', { projects })
  } catch (error) {
    console.warn('Failed to list the projects after a change.', error)
  }
}

/** Opens a folder, which becomes a project if it isn't one yet. */
export async function openProject(rootPath: string, title?: string): Promise<ProjectRecord> {
  const project = await ipc.client.canvasStorage.openProject(title ? { rootPath, title } : { rootPath })
  await announceProjects()
  return project
}

export async function renameProjectTitle(projectId: string, title: string): Promise<void> {
  await ipc.client.canvasStorage.renameProject({ projectId, title })
  await announceProjects()
}

/** Forgets the project. Its folder stays as it is. */
export async function deleteProject(projectId: string): Promise<void> {
  await ipc.client.canvasStorage.deleteProject({ projectId })
  await announceProjects()
}

export async function updateProjectPreview(
  projectId: string,
  previewUrl: string | undefined,
  instant = new Date(),
): Promise<void> {
  const time = instant.toISOString()
  await ipc.client.canvasStorage.updateProjectPreview({
    projectId,
    previewUrl,
    previewUpdatedAt: time,
    updatedAt: time,
  })
}

/** A long path in two parts, so that a narrow line can cut the first and keep the last folder readable. */
export function splitPathForDisplay(path: string): { leading: string; trailing: string } {
  const separator = path.includes('\\') ? '\\' : '/'
  const segments = path.split(separator).filter(Boolean)
  if (segments.length <= 3) return { leading: path, trailing: '' }
  const start = path.startsWith(separator) ? separator : ''
  return {
    leading: start + segments.slice(0, 2).join(separator) + separator,
    trailing: `…${separator}${segments.at(-1)}`,
  }
}
