/*
 * Reads the text of a Task's session asset, tells whether its draft is saved, and promotes drafts
 * and assets into a folder under a given name. Both promotions send their failures through
 * `reportFailedSave`, while the two queries let errors pass as they are.
 */
import { z } from 'zod'
import { WORKSPACE_FILE_TYPES } from '../../../shared/workspace-record.ts'
import { entryFailure } from '../../base/entry-failure.ts'
import { UserError } from '../../base/user-error.ts'
import {
  isDraftSaved,
  promoteWorkspaceDraft,
  promoteWorkspaceSessionAsset,
  readSessionAssetText,
} from '../../files/session-drafts.ts'
import { projectServices } from '../../project/project-services.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const text = z.string().min(1)
/**
 * Plain fields rather than a schema, so that they can be spread into the larger inputs.
 */
const task = { projectId: text, tabId: text }

/** What Tasks keep to themselves, as files of the project. */
export const draftProcedures = {
  readWorkspaceSessionAssetText: rpcProcedureBuilder
    .input(z.object(task))
    .handler(async ({ input }) => ({ content: await readSessionAssetText(input) })),

  promoteWorkspaceDraft: rpcProcedureBuilder
    .input(z.object({ ...task, directoryPath: text, fileType: z.enum(WORKSPACE_FILE_TYPES), name: text }))
    .handler(({ input }) => promoteWorkspaceDraft(input).catch(reportFailedSave)),

  isWorkspaceDraftSaved: rpcProcedureBuilder
    .input(z.object({ ...task, fileType: z.enum(WORKSPACE_FILE_TYPES) }))
    .handler(async ({ input }) => ({ isSaved: await isDraftSaved(input) })),

  promoteWorkspaceSessionAsset: rpcProcedureBuilder
    .input(z.object({ ...task, directoryPath: text, name: z.string().trim().min(1) }))
    .handler(({ input }) => promoteWorkspaceSessionAsset(input).catch(reportFailedSave)),
}

/** What the user is told to do differently is no failure of ours. */
function reportFailedSave(error: unknown): never {
  // A `UserError` is passed on without being counted.
  if (!(error instanceof UserError)) projectServices.analytics.trackWorkspaceSaveFailed(error)
  // Always throws, and its type `never` leaves the promotions' result types unchanged after
  // `.catch`.
  throw entryFailure(error)
}
