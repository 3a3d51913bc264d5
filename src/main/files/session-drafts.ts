/*
 * Turns the content of a task that has no file yet into a file, either from a draft's stored data
 * or from the stored asset of an imported resource. Each exported function goes through findTask,
 * which ties the request to the workspace that is current now, and refuses a task that already has
 * a filePath. The two functions that save drafts leave a digest in savedContents, and isDraftSaved
 * compares the draft's present content with it. That map lives in memory, so after a restart a
 * draft counts as unsaved until it is written again.
 */
import { createHash } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import path from 'node:path'
import { NAME_EXISTS_MESSAGE } from '../../shared/entry-names.ts'
import { officeDocumentKind, previewKindForFile } from '../../shared/file-types.ts'
import { taskKindForFileType } from '../../shared/tasks/task-kinds.ts'
import type { SessionAsset, WorkspaceFileType, WorkspaceTab } from '../../shared/workspace-record.ts'
import { serialiseRecord, writeFileAtomically } from '../base/atomic-write.ts'
import { importEntry } from '../base/entry-changes.ts'
import { isNameTaken } from '../base/exclusive-copy.ts'
import { UserError } from '../base/user-error.ts'
import { resolveWorkspaceEntryPath } from '../base/workspace-paths.ts'
import { assetReferencesIn } from '../project/asset-references.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectServices } from '../project/project-services.ts'
import { projectStore } from '../project/project-store.ts'
import { tabDataKindOf } from '../project/tab-data.ts'
import { takeAssetsAlong } from './note-assets.ts'
import { readPreviewText } from './preview-text.ts'
import { checkedNewPath, checkNameIn } from './workspace-entry-paths.ts'

/*
 * Tasks without a file of their own keep their content in the project's data directory. Here it becomes a file of the
 * user's: a draft that was made in the application, or a resource that was imported into it.
 */

interface TaskReference {
  projectId: string
  tabId: string
}

export interface DraftReference extends TaskReference {
  fileType: WorkspaceFileType
}

/** What was last written of each draft, so that nothing is dropped that came later. */
const savedContents = new Map<string, string>()
/**
 * Encoding the pair as JSON keeps it unambiguous: "a" with "b:c" and "a:b" with "c" get different
 * keys, which joining them with a colon would not give.
 */
const draftKey = ({ projectId, tabId }: TaskReference) => JSON.stringify([projectId, tabId])
/**
 * A digest takes 44 characters however long the draft is, so the map does not hold whole
 * documents.
 */
const digestOf = (content: string) => createHash('sha256').update(content).digest('base64')

/** Whether the draft still is what its file was made of. */
export async function isDraftSaved(draft: DraftReference): Promise<boolean> {
  // Goes through the same checks as saving, so a task that is gone or already has a file makes
  // this throw instead of answering false.
  const { content } = await readDraft(draft)
  // A draft that was never saved has no entry, and undefined equals no digest, so the answer is
  // false.
  return savedContents.get(draftKey(draft)) === digestOf(content)
}

const INSIDE_PROJECT = 'Choose a location inside the current project folder.'

/** Saves a draft as a new file of the project. */
export async function promoteWorkspaceDraft(
  draft: DraftReference & { directoryPath: string; name: string },
): Promise<{ filePath: string; name: string }> {
  // The content is read once, then both written and digested. An edit that is stored while the
  // file is being made is therefore not covered by the digest, and isDraftSaved answers false for
  // it.
  const { workspacePath, content } = await readDraft(draft)
  const folder = await checkedFolder(
    workspacePath,
    draft.directoryPath,
    'The selected folder is no longer available.',
  )
  // From here on the candidate name from this check counts, not the name as it was typed; it is
  // also the one returned to the caller.
  const check = await checkNameIn(folder, draft.name, { fileType: draft.fileType })
  if (check.kind === 'conflict')
    throw new UserError(`A file named "${check.conflict.existingName}" already exists.`, { code: 'CONFLICT' })
  const name = check.candidateName
  const filePath = await checkedNewPath(workspacePath, folder, name, INSIDE_PROJECT)
  await projectStore().createWorkspaceFile(workspacePath, filePath, content)
  // Recorded after the file exists, so a failed creation leaves the draft as unsaved as it was.
  savedContents.set(draftKey(draft), digestOf(content))
  projectServices.analytics.track('Workspace Draft Promoted', { file_type: draft.fileType })
  return { filePath, name }
}

/** Saves a draft wherever the user has chosen; the system's dialog has asked before it let a file be replaced. */
export async function saveSessionDraftTo(
  filePath: string,
  draft: DraftReference,
): Promise<{ filePath: string; name: string }> {
  const { content } = await readDraft(draft)
  if (draft.fileType === 'document') {
    // A document is written as the markdown that comes back from here, not as the stored content.
    // If the write then fails, takeBack runs before the error is passed on.
    const { markdown, takeBack } = await takeAssetsAlong(draft.projectId, content, filePath)
    try {
      await writeFileAtomically(filePath, markdown)
    } catch (error) {
      await takeBack()
      throw error
    }
  } else await writeFileAtomically(filePath, content)
  // A canvas or table names its pictures by what only the project has, and is the one place that shows them.
  const isWhole = draft.fileType === 'document' || (await assetReferencesIn(content)).size === 0
  // The digest is of the stored content and not of the rewritten markdown, because isDraftSaved
  // has only what readDraft returns to compare with. For a canvas or table with even one asset
  // reference the entry is deleted instead, which also clears the mark of an earlier save.
  if (isWhole) savedContents.set(draftKey(draft), digestOf(content))
  else savedContents.delete(draftKey(draft))
  return { filePath, name: path.basename(filePath) }
}

async function readDraft(draft: DraftReference): Promise<{ workspacePath: string; content: string }> {
  const { fileType, projectId, tabId } = draft
  const { task, workspacePath } = await findTask(
    draft,
    'This session draft belongs to a different workspace. Reopen that workspace to save it.',
  )
  // The kind is compared because fileType comes from the caller: a table draft requested as a
  // canvas would otherwise be wrapped in the wrong type of record.
  if (!task || task.filePath || task.kind !== taskKindForFileType(fileType))
    throw new UserError('Only an open session draft can be saved to Files.')
  const stored = await projectStore().readTabData(projectId, tabId, tabDataKindOf(task))
  if (!stored) throw new UserError('The session draft is not available to save.')
  return { content: draftFileContent(fileType, stored.data), workspacePath }
}

/**
 * Canvas and table data are wrapped in a record with type and version, while a document is its
 * plain text. Both the file and the digest are made from this result, so a change in the format
 * also makes earlier digests stop matching.
 */
function draftFileContent(fileType: WorkspaceFileType, data: unknown): string {
  if (fileType === 'canvas') return serialiseRecord({ data, type: fileType, version: 1 })
  if (fileType === 'table') {
    const isObject = typeof data === 'object' && data !== null
    // A new table that nobody has changed yet stores nothing, in the project as in a file.
    const isNew = isObject && Object.keys(data).length === 0
    // Three shapes arrive here: { document: X } yields X, an empty object yields undefined, and
    // anything else is taken to be the document itself.
    const document = isObject && 'document' in data ? data.document : isNew ? undefined : data
    return serialiseRecord({ document, type: fileType, version: 1 })
  }
  if (typeof data !== 'string')
    throw new UserError('The document draft cannot be saved because its content is invalid.')
  return data
}

/** Saves an imported resource as a new file of the project. */
export async function promoteWorkspaceSessionAsset(
  request: TaskReference & { directoryPath: string; name: string },
): Promise<{ filePath: string; name: string }> {
  const { projectId, tabId } = request
  const { task, workspacePath } = await findTask(
    request,
    'This session resource belongs to a different workspace. Reopen that workspace to save it.',
  )
  // The optional chain covers a task that was not found as well as one without a session asset;
  // both get the same message.
  if (!task?.sessionAsset || task.filePath)
    throw new UserError('Only an imported session resource can be saved to Files.')
  const stored = await assetFile(projectId, task.sessionAsset)
  const folder = await checkedFolder(workspacePath, request.directoryPath, 'Choose a folder to save into.')
  // The extension comes from the stored asset and is compared without regard to case. For
  // "Report.PDF" the name "q1.pdf" stays, "q1" becomes "q1.PDF" and "q1.txt" becomes "q1.txt.PDF".
  // An asset without an extension leaves the name alone, since every string ends with the empty
  // one.
  const extension = path.extname(task.sessionAsset.fileName)
  const hasExtension = request.name.trim().toLowerCase().endsWith(extension.toLowerCase())
  const check = await checkNameIn(folder, hasExtension ? request.name : request.name.trim() + extension)
  const name = check.candidateName
  // A taken name can show up in the check beforehand or during the copy itself, when another file
  // got there in between. Both cases give the same message and code.
  const nameExists = (cause?: unknown) => new UserError(NAME_EXISTS_MESSAGE, { cause, code: 'CONFLICT' })
  if (check.kind === 'conflict') throw nameExists()
  const filePath = await checkedNewPath(workspacePath, folder, name, INSIDE_PROJECT)
  // For an office name the saved office draft is the source of the copy if there is one, and the
  // stored asset otherwise. Other names skip the call.
  const draft = officeDocumentKind(name) && (await projectServices.saveOfficeDraft({ projectId, tabId }))
  await importEntry(workspacePath, draft || stored, filePath).catch(error => {
    throw isNameTaken(error) ? nameExists(error) : error
  })
  return { filePath, name }
}

export async function readSessionAssetText(request: TaskReference): Promise<string> {
  const { task } = await findTask(
    request,
    'This session resource belongs to a different workspace. Reopen that workspace to preview it.',
  )
  if (!task) throw new UserError('The text session resource is no longer available.')
  const { filePath, sessionAsset } = task
  // The kind of preview is derived from the asset's file name, so the name decides whether a
  // resource may be read as text.
  if (filePath || sessionAsset?.kind !== 'file' || previewKindForFile(sessionAsset.fileName) !== 'code')
    throw new UserError('Only an imported text session resource can be read.')
  return readPreviewText(await assetFile(request.projectId, sessionAsset))
}

/**
 * Throws when no workspace is selected or the project is not at the current one, with the caller's
 * wording for the latter. A missing record or tab is returned as an undefined task, so that
 * callers can word that case themselves.
 */
async function findTask(
  { projectId, tabId }: TaskReference,
  otherWorkspace: string,
): Promise<{ workspacePath: string; task: WorkspaceTab | undefined }> {
  const current = await readCurrentWorkspaceRoot()
  if (current === undefined) throw new UserError('No current workspace is selected.')
  const workspacePath = path.resolve(current)
  const store = projectStore()
  if (!(await store.isProjectAtWorkspace(projectId, workspacePath))) throw new UserError(otherWorkspace)
  const record = await store.readWorkspace(projectId)
  return { task: record?.tabs?.find(tab => tab.id === tabId), workspacePath }
}

async function assetFile(projectId: string, { assetRef }: SessionAsset): Promise<string> {
  const asset = await projectStore().resolveAsset(projectId, assetRef)
  if (!asset) throw new UserError('The private session resource is no longer available.')
  return asset.filePath
}

async function checkedFolder(workspacePath: string, folder: string, missing: string): Promise<string> {
  const { resolvedPath } = await resolveWorkspaceEntryPath(workspacePath, folder, {
    allowMissing: true,
    allowWorkspaceRoot: true,
    boundaryErrorMessage: INSIDE_PROJECT,
  })
  // Something other than a directory is treated like a missing folder. lstat does not follow
  // links, so a path that is still a symbolic link at this point is refused too.
  const entry = await lstat(resolvedPath).catch(() => undefined)
  if (!entry?.isDirectory()) throw new UserError(missing, { code: 'NOT_FOUND' })
  return resolvedPath
}
