/*
 * Decides which project folder is current and joins these procedures with those of the
 * neighbouring routers into one workspace router. The saved root is the shared state: it is read
 * at start and on request, and replaced when the user switches. The folder watcher is pointed at
 * the same root on each of these paths, or at nothing when the project can't be opened. The
 * spreads at the end share one flat set of names, so a repeated name would let the later group
 * win.
 */
import path from 'node:path'
import { z } from 'zod'
import { readFailure, saveFailure } from '../../base/storage-failure.ts'
import { NewerRecordError } from '../../base/stored-json.ts'
import { UserError } from '../../base/user-error.ts'
import { assertRootNotReserved } from '../../base/workspace-paths.ts'
import { chooseProjectFolder } from '../../files/choose-folder.ts'
import { workspaceRootWatcher } from '../../files/workspace-root-watcher.ts'
import { createWorkspace, WORKSPACE_TEMPLATE_NAMES } from '../../project/create-workspace.ts'
import {
  ensureCurrentWorkspaceProject,
  readCurrentWorkspaceRoot,
  writeCurrentWorkspaceRoot,
} from '../../project/current-workspace.ts'
import type { ProjectRegistryEntry } from '../../project/project-records.ts'
import { projectServices } from '../../project/project-services.ts'
import { projectStore } from '../../project/project-store.ts'
import type { StoredWorkspaceRecord } from '../../project/stored-workspace.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import { draftProcedures } from './workspace-drafts.ts'
import { entryProcedures } from './workspace-entries.ts'
import { exportProcedures } from './workspace-exports.ts'
import { fileProcedures } from './workspace-files.ts'
import { previewProcedures } from './workspace-previews.ts'
import { resourceProcedures } from './workspace-resources.ts'

/** How the last run's project comes back at start. */
export type StartupWorkspaceSession =
  | { status: 'home' }
  | { status: 'ready'; project: ProjectRegistryEntry; workspace: StoredWorkspaceRecord }
  | { status: 'unavailable'; message: string }

/**
 * These procedures differ in how they report failure: reading the current root falls back to null,
 * the restore at start returns a status, and switching or creating throws.
 */
const currentWorkspaceProcedures = {
  getCurrentWorkspace: rpcProcedureBuilder.handler(async (): Promise<{ rootPath: string | null }> => {
    const rootPath = await readCurrentWorkspaceRoot()
    try {
      // Makes sure that the saved root has a registered project before the page is told of it. If
      // that fails, the page gets null, as if nothing were open, and the watcher is stopped so
      // that it doesn't follow a folder the page doesn't show.
      if (rootPath !== undefined) await ensureCurrentWorkspaceProject(rootPath)
    } catch (error) {
      console.warn('Failed to recover the current workspace project registration.', error)
      void workspaceRootWatcher.setRoot(undefined)
      return { rootPath: null }
    }
    void workspaceRootWatcher.setRoot(rootPath)
    return { rootPath: rootPath ?? null }
  }),

  restoreStartupWorkspaceSession: rpcProcedureBuilder.handler(async (): Promise<StartupWorkspaceSession> => {
    const rootPath = await readCurrentWorkspaceRoot()
    try {
      if (rootPath === undefined) {
        // With the list of a newer version none can be opened, which is better said now.
        await projectStore().listProjects()
        return { status: 'home' }
      }
      // The project must be ensured first, because its id is what the workspace record is read by.
      // A missing record is thrown as an error so that it takes the same way out as a failed read.
      const project = await ensureCurrentWorkspaceProject(rootPath)
      const workspace = await projectStore().readWorkspace(project.projectId)
      if (!workspace) throw new Error('The saved project workspace is unavailable.')
      // Set only once both records are there, so a failed restore doesn't leave this project as
      // the current one in analytics or in the watcher.
      projectServices.analytics.setCurrentProjectId(project.projectId)
      void workspaceRootWatcher.setRoot(project.workspacePath)
      return { status: 'ready', project, workspace }
    } catch (error) {
      // A record from a newer version is the one failure whose own message is shown; others get a
      // general sentence. When no root was saved, any other failure still leads home without a
      // warning, since there was no project to lose.
      const isNewer = error instanceof NewerRecordError
      if (rootPath === undefined && !isNewer) return { status: 'home' }
      console.warn('Failed to restore the startup workspace session.', error)
      projectServices.analytics.trackWorkspaceRestoreFailed('load', error)
      void workspaceRootWatcher.setRoot(undefined)
      return {
        status: 'unavailable',
        message: isNewer
          ? error.message
          : 'The last project could not be restored. Choose a project folder or reopen a recent project.',
      }
    }
  }),

  setCurrentWorkspace: rpcProcedureBuilder
    .input(z.object({ rootPath: z.string().min(1).nullable() }))
    .handler(async ({ input }): Promise<{ rootPath: string | null }> => {
      // Null means that no project is to be open. Any other path is made absolute before it is
      // checked, compared and stored, so "./notes" doesn't depend on the working directory later.
      const rootPath = input.rootPath === null ? undefined : path.resolve(input.rootPath)
      if (rootPath !== undefined) await assertRootNotReserved(rootPath)
      const previous = await readCurrentWorkspaceRoot()
      // Editors are asked to close only when the root really changes; setting the same one again
      // skips this. A refusal throws before the write, so the old project stays current and
      // watched.
      if (rootPath !== previous && !(await projectServices.closeOfficeEditors()))
        throw new UserError('Workspace switch cancelled because an Office document is still open.')
      // Written before the watcher moves: if the write fails, the watcher still follows the root
      // that is saved.
      await writeCurrentWorkspaceRoot(rootPath)
      void workspaceRootWatcher.setRoot(rootPath)
      return { rootPath: rootPath ?? null }
    }),

  chooseWorkspaceFolder: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .handler(({ context }) => chooseProjectFolder(context.window)),

  createWorkspace: rpcProcedureBuilder
    .input(
      z.object({
        name: z.string().optional(),
        parentPath: z.string().trim().min(1).optional(),
        template: z.enum(WORKSPACE_TEMPLATE_NAMES).default('empty'),
      }),
    )
    .handler(async ({ input }) => {
      try {
        return await createWorkspace(input)
      } catch (error) {
        throw saveFailure(readFailure(error))
      }
    }),
}

/** The user's files. */
export const workspaceRouter = {
  ...currentWorkspaceProcedures,
  ...fileProcedures,
  ...entryProcedures,
  ...draftProcedures,
  ...previewProcedures,
  ...resourceProcedures,
  ...exportProcedures,
}
