/*
 * Gives pages access to projects, their workspace records, the data of their Tasks and their
 * assets. Nearly all of it goes to the project store; the handlers choose the form of the answer,
 * report to analytics and turn errors into ones that a page can show. Long texts travel beside the
 * calls: a read may answer with an address, and a save may name one that `createTextUpload` gave
 * out. Dropped files take two calls with the same project and token, first the import and then its
 * commit or rollback.
 */
import { z } from 'zod'
import { errorMessage } from '../../../shared/error-message.ts'
import { MAX_ASSET_BYTES, WorkspaceRecordSchema } from '../../../shared/workspace-record.ts'
import { readFailure, saveFailure } from '../../base/storage-failure.ts'
import { storeIncomingAsset } from '../../files/asset-intake.ts'
import { registerFilePreview } from '../../files/file-previews.ts'
import { assertEditable } from '../../files/preview-text.ts'
import { takeStagedMediaFile } from '../../files/staged-files.ts'
import { finalizeTaskSessionImport, importTaskSessionResources } from '../../files/task-import.ts'
import { createTextUpload, takeUploadedText, textForPage } from '../../files/text-offers.ts'
import type { StoredAsset } from '../../project/asset-store.ts'
import { KeptTextSchema, newText } from '../../project/new-text.ts'
import { ProjectIdentityError } from '../../project/project-errors.ts'
import { projectServices } from '../../project/project-services.ts'
import { projectStore } from '../../project/project-store.ts'
import { projectSummary } from '../../project/project-summary.ts'
import { StoredWorkspaceSchema } from '../../project/stored-workspace.ts'
import type { TabData } from '../../project/tab-data.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import { askInPause } from '../../windows/typing-pause.ts'

const id = z.string().min(1)
const project = z.object({ projectId: id })
/**
 * Left out for Tasks whose data is JSON with a revision; 'document' stands for notes, which are
 * told apart by a version.
 */
const tabKind = z.literal('document').optional()
const droppedFiles = z.object({ projectId: id, selectionToken: z.uuid() })

/** Base64 takes four characters for three bytes. */
const MAX_ASSET_TEXT = (MAX_ASSET_BYTES / 3) * 4

/**
 * Exactly one source must be given: with both or neither, the two comparisons are equal and the
 * refinement fails. The type is a bare pair such as `image/svg+xml`; `text/plain; charset=utf-8`
 * is refused because of the semicolon and the space.
 */
const assetFileSchema = z
  .object({
    data: z.string().min(1).max(MAX_ASSET_TEXT).optional(),
    fileName: z.string().trim().min(1).max(255),
    mimeType: z
      .string()
      .regex(/^[\w!#$&^.+-]+\/[\w!#$&^.+-]+$/)
      .optional(),
    projectId: id,
    selectionToken: z.uuid().optional(),
  })
  .refine(input => (input.data === undefined) !== (input.selectionToken === undefined), {
    message: 'Give either the data of the file or the token of a selected one.',
  })

/** A stored asset with the address under which a page can show it. */
async function withPreview(asset: StoredAsset) {
  // Registers the file on each call, so the address belongs to this answer and isn't part of the
  // stored asset.
  return { ...asset, fileUrl: await registerFilePreview(asset.filePath, 'project-asset', asset.mimeType) }
}

/** Runs a save and reports its failure once a run, in the form that the page shows. */
async function save<T>(work: Promise<T>): Promise<T> {
  // The work is already running when it is passed in. Without `await` its rejection would pass by
  // the catch, and the failure would be neither counted nor translated. Analytics gets the
  // original error, the page the translated one.
  try {
    return await work
  } catch (error) {
    projectServices.analytics.trackWorkspaceSaveFailed(error)
    throw saveFailure(error)
  }
}

/**
 * Returning `never` lets this stand in a `.catch()` without changing the type of the result.
 */
function rethrowRead(error: unknown): never {
  throw readFailure(error)
}

/** The project list, each project's workspace record, and the saved data of its Tasks. */
export const canvasStorageRouter = {
  openProject: rpcProcedureBuilder
    .input(z.object({ rootPath: id, title: z.string().optional() }))
    .handler(async ({ input }) => {
      // Taken before the try, so that a failed opening can report its duration, too.
      const startedAt = Date.now()
      const store = projectStore()
      try {
        const { manifest } = await store.openProject(input.rootPath, { displayName: input.title })
        await projectServices.recoverConversations(input.rootPath)
        projectServices.analytics.setCurrentProjectId(manifest.projectId)
        // A manifest created during this call marks a new project: with a start at 5000 ms, one
        // created at 5200 is new and one created at 4000 isn't.
        projectServices.analytics.track('Workspace Opened', {
          duration_ms: Date.now() - startedAt,
          is_new: Date.parse(manifest.createdAt) >= startedAt,
        })
        // The recovery above is awaited, and the project can be removed from the list in the
        // meantime, so the entry is looked up again before it is summed up.
        const entry = await store.findProject(manifest.projectId, false)
        if (!entry) throw new ProjectIdentityError('The project was removed while it was being opened.')
        return projectSummary(entry)
      } catch (error) {
        projectServices.analytics.trackWorkspaceOpenFailed(error, Date.now() - startedAt)
        // Opening a folder also writes the project's records in it.
        throw saveFailure(readFailure(error))
      }
    }),

  listProjects: rpcProcedureBuilder.handler(async () => {
    const store = projectStore()
    // The projects are asked about side by side, yet the answer keeps the order of the list. One
    // check that rejects fails the whole list.
    return Promise.all(
      (await store.listProjects()).map(async entry => {
        // Only a denied permission is named as a reason; any other state than 'available' just
        // gives `available: false`.
        const availability = await store.getProjectAvailability(entry)
        return {
          ...projectSummary(entry),
          available: availability === 'available',
          ...(availability === 'permission-denied' && { unavailableReason: availability }),
        }
      }),
    )
  }),

  deleteProject: rpcProcedureBuilder.input(project).handler(async ({ input }) => {
    await projectStore().removeProject(input.projectId)
    projectServices.analytics.track('Project Deleted')
    return true
  }),

  renameProject: rpcProcedureBuilder
    .input(z.object({ projectId: id, title: z.string().trim().min(1).max(200) }))
    .handler(async ({ input }) => {
      await projectStore().renameProject(input)
      projectServices.analytics.track('Project Renamed')
      return true
    }),

  updateProjectPreview: rpcProcedureBuilder
    .input(
      z.object({
        projectId: id,
        previewUpdatedAt: z.string(),
        previewUrl: z.string().optional(),
        updatedAt: z.string(),
      }),
    )
    .handler(async ({ input }) => {
      await projectStore().updateProjectPreview(input)
      return true
    }),

  readWorkspace: rpcProcedureBuilder.input(project).handler(async ({ input }) => {
    try {
      const workspace = await projectStore().readWorkspace(input.projectId)
      // Comes after the read, so a project that can't be read doesn't become the current one for
      // analytics.
      projectServices.analytics.setCurrentProjectId(input.projectId)
      return workspace
    } catch (error) {
      projectServices.analytics.trackWorkspaceRestoreFailed('load', error)
      throw readFailure(error)
    }
  }),

  /** The same record for a project that the user only looks at. */
  readWorkspaceSnapshot: rpcProcedureBuilder.input(project).handler(async ({ input }) => {
    try {
      // Unlike `readWorkspace` this leaves the current project of analytics alone and reports no
      // failed restore.
      return await projectStore().readWorkspace(input.projectId)
    } catch (error) {
      throw readFailure(error)
    }
  }),

  /** What another running application, or another machine, has made of the project that the window has open. */
  readOthersChanges: rpcProcedureBuilder
    .input(z.object({ base: StoredWorkspaceSchema, projectId: id }))
    .handler(({ input }) => projectStore().readOthersChanges(input.projectId, input.base).catch(rethrowRead)),

  saveWorkspace: rpcProcedureBuilder
    .input(
      z.object({
        base: StoredWorkspaceSchema.optional(),
        projectId: id,
        workspace: WorkspaceRecordSchema,
      }),
    )
    .handler(async ({ input: { base, projectId, workspace } }) => {
      // `base` is the record that the page started from; it is optional, so the store has to do
      // without it for some saves.
      await save(projectStore().saveWorkspace(projectId, workspace, { base }))
      return true
    }),

  /** A long text can be fetched from an address instead: as a part of the answer it would hold up every other call. */
  readTabData: rpcProcedureBuilder
    .input(
      z.object({
        /** An editor is about to show it. */
        isOpening: z.boolean().optional(),
        /** A note that still has this version isn't sent again. */
        knownVersion: z.string().optional(),
        mayBeFetched: z.boolean().optional(),
        projectId: id.optional(),
        tabId: id,
        tabKind,
      }),
    )
    .handler(async ({ input }): Promise<(TabData & { textUrl?: string }) | null> => {
      // Without a project there is nothing to look in, and the page gets the same null as for a
      // missing note.
      if (input.projectId === undefined) return null
      const { knownVersion, mayBeFetched, projectId, tabId, tabKind } = input
      // Only a note whose caller can fetch from an address goes on below. On this way out
      // `knownVersion` and `isOpening` are ignored, and the data is sent whole.
      if (!mayBeFetched || !tabKind)
        return projectStore().readTabData(projectId, tabId, tabKind).catch(rethrowRead)
      const note = await projectStore().readNote(projectId, tabId).catch(rethrowRead)
      if (!note) return null
      // An answer without data but with the known version means "unchanged", whereas null means
      // that there is no note. The revision is 0 for notes because their version does its work.
      if (note.version === knownVersion) return { data: undefined, revision: 0, version: knownVersion }
      // Stands after the check for an unchanged note, so it applies only to text that would really
      // be sent. The length counts UTF-16 units, not bytes.
      if (input.isOpening) assertEditable(note.text.length)
      const { text: data, textUrl } = textForPage(note.text)
      return { data, revision: 0, textUrl, version: note.version }
    }),

  saveTabData: rpcProcedureBuilder
    .input(
      z.object({
        projectId: id,
        tabId: id,
        data: z.unknown().optional(),
        /** Where a long text was sent to. */
        dataUrl: id.optional(),
        expectedRevision: z.int().min(0).optional(),
        expectedVersion: z.string().optional(),
        tabKind,
      }),
    )
    .handler(async ({ input: { projectId, tabId, data, dataUrl, ...options } }) => {
      // An address wins over data sent along with it. The text is taken before `save` is called,
      // so a failure to take it isn't counted as a failed save. The remaining fields, the expected
      // revision and version and the kind, go to the store as they are.
      const content = dataUrl === undefined ? data : takeUploadedText(dataUrl)
      return save(projectStore().saveTabData(projectId, tabId, content, options))
    }),

  /** The same data as JSON text, or only its revision when that is the one that the page knows. */
  readTabText: rpcProcedureBuilder
    .input(z.object({ knownRevision: z.int().min(0).optional(), projectId: id, tabId: id }))
    .handler(async ({ input }): Promise<{ revision: number; text?: string; textUrl?: string } | null> => {
      const stored = await projectStore().readTabText(input.projectId, input.tabId).catch(rethrowRead)
      if (!stored) return null
      const { revision, text } = stored
      // With revision 7 known and 7 stored, the answer is just `{ revision: 7 }`; with 8 stored it
      // carries the text or its address, too. A page that names no revision gets the text, since
      // undefined equals no number.
      return revision === input.knownRevision ? { revision } : { revision, ...textForPage(text) }
    }),

  saveTabText: rpcProcedureBuilder
    .input(
      z.object({
        expectedRevision: z.int().min(0).optional(),
        /** The text is a piece of the whole, around which nothing has changed. */
        kept: KeptTextSchema.optional(),
        projectId: id,
        tabId: id,
        text: z.string().optional(),
        textUrl: id.optional(),
      }),
    )
    .handler(async ({ input: { kept, projectId, tabId, text, textUrl = '', ...options } }) => {
      // Here the text wins over the address, the other way round than in `saveTabData`. An empty
      // text counts as given, because `??` passes over only null and undefined. `newText` then
      // joins a piece with what was kept around it, before the store sees the content.
      const content = newText(text ?? takeUploadedText(textUrl), kept)
      return save(projectStore().saveTabText(projectId, tabId, content, options))
    }),

  /** An address for a text that is too long for a call. The next one names it in place of the text. */
  createTextUpload: rpcProcedureBuilder.handler(() => createTextUpload()),

  saveProjectAssetFile: rpcProcedureBuilder.input(assetFileSchema).handler(async ({ input }) => {
    // The schema lets through exactly one source, so `data` is there whenever the token isn't, and
    // the fallback below merely satisfies the type. A token is looked up together with the project
    // it is used for.
    const { created, storedAsset } = await storeIncomingAsset({
      fileName: input.fileName,
      guessedType: input.mimeType,
      source:
        input.selectionToken !== undefined
          ? { file: takeStagedMediaFile(input.selectionToken, input.projectId), type: 'renderer-file' }
          : { data: input.data ?? '', type: 'base64' },
      target: { projectId: input.projectId },
    })
    // An asset that wasn't newly created is answered with a preview all the same, but not counted
    // as new content.
    if (created)
      projectServices.analytics.track('Content Created', {
        object_id: storedAsset.sha256,
        object_kind: 'asset',
        origin: 'user',
      })
    return withPreview(storedAsset)
  }),

  resolveProjectAsset: rpcProcedureBuilder
    .input(z.object({ assetRef: id, projectId: id }))
    .handler(async ({ input }) => {
      const asset = await projectStore().resolveAsset(input.projectId, input.assetRef)
      // An asset that can't be found is passed on as the store gave it, and no preview is
      // registered.
      return asset && withPreview(asset)
    }),

  /** Makes Tasks of files that were dropped on the sidebar. What stands in the way is shown over the window. */
  importTaskSessionResources: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .input(droppedFiles)
    .handler(async ({ context, input }) => {
      try {
        // Awaited here so that a failed import reaches the catch and its message.
        return await importTaskSessionResources(input)
      } catch (error) {
        // The dialog is awaited before the error is thrown again, so the page hears of the failure
        // only after that.
        await askInPause(context.window, {
          buttons: ['OK'],
          message: errorMessage(error, 'The dropped files could not be imported.'),
          noLink: true,
          title: 'Could not import dropped files',
          type: 'warning',
        })
        throw error
      }
    }),

  finalizeTaskSessionImport: rpcProcedureBuilder
    .input(droppedFiles.extend({ outcome: z.enum(['commit', 'rollback']) }))
    .handler(({ input }) => finalizeTaskSessionImport(input)),
}
