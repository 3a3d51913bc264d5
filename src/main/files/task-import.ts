/*
 * Takes the handles of a drop by token, checks all the files, then imports them one by one: native
 * documents become data, and previews become stored assets. The drop's token goes on to identify
 * the batch, both for the claims on its assets and for its entry in the pending map. That entry
 * ends with a commit or rollback from finalizeTaskSessionImport, which a timer calls with a
 * rollback after a minute. A failure before then closes the handles and releases the claims.
 */
import { randomUUID } from 'node:crypto'
import type { FileHandle } from 'node:fs/promises'
import { type FileOpenTarget, fileExtension, fileOpenTarget } from '../../shared/file-types.ts'
import type { SessionAsset } from '../../shared/workspace-record.ts'
import { UserError } from '../base/user-error.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectServices } from '../project/project-services.ts'
import { projectStore } from '../project/project-store.ts'
import { storeIncomingAsset } from './asset-intake.ts'
import { ImportClaims } from './import-claims.ts'
import { readImportedCanvas, readImportedNote, readImportedTable } from './imported-documents.ts'
import { type DroppedFile, takeDroppedFiles } from './staged-files.ts'

/**
 * Turns files from outside into new Tasks, all of them or none. The page then saves the Tasks and says how that went;
 * until it does, everything that was stored for them can be taken back.
 */

const MAX_FILE_BYTES = 10 * 1024 * 1024
/**
 * Five native files of the full 10 MiB just fit, since the comparison is for more than the limit.
 */
const MAX_BATCH_BYTES = 50 * 1024 * 1024
const MAX_PENDING = 16
const PENDING_TIME_MS = 60_000
/**
 * Office Open XML files are ZIP archives, and these four bytes start a ZIP entry.
 */
const OFFICE_START = Buffer.from('PK\x03\x04', 'latin1')

export type ImportedTask = { fileName: string; tabId: string } & (
  | { kind: 'canvas' | 'document' | 'multi-table'; data: unknown }
  | { kind: 'preview'; sessionAsset: SessionAsset }
)

interface PendingImport {
  nativeTabIds: string[]
  projectId: string
  tabIds: string[]
  timer: NodeJS.Timeout
}

const claims = new ImportClaims()
const pending = new Map<string, PendingImport>()

interface ImportReference {
  projectId: string
  selectionToken: string
}

export async function importTaskSessionResources(reference: ImportReference): Promise<ImportedTask[]> {
  const { projectId, selectionToken } = reference
  // Stands outside the try because there is nothing to close if it throws. From here on the
  // handles belong to this function.
  const files = takeDroppedFiles(selectionToken, projectId)
  try {
    const root = await readCurrentWorkspaceRoot()
    if (root === undefined || !(await projectStore().isProjectAtWorkspace(projectId, root)))
      throw new UserError('The active workspace changed before the dropped files could be imported.')
    // One target for each file at the same index, which the later lookups by index rely on. An
    // unknown type among the names ends the import before any content is read.
    const targets = files.map(({ fileName }) => openTargetOf(fileName))
    await assertImportable(files, targets)
    const tasks: ImportedTask[] = []
    for (const [index, dropped] of files.entries())
      tasks.push(await importFile(dropped, targets[index]!, reference))
    // The last step that can fail: when too many batches are pending, the catch below undoes this
    // import like any other that failed.
    waitForOutcome(reference, tasks)
    return tasks
  } catch (error) {
    projectServices.analytics.track('Content Action Failed', {
      action: 'import',
      error_kind: error instanceof Error ? error.name : 'Error',
      object_kind: 'file',
    })
    // Some handles may have been closed during the import already, so the results of closing are
    // ignored.
    await Promise.allSettled(files.map(({ file }) => file.close()))
    // A failed rollback is logged and not thrown, so that the caller still gets the error that
    // caused it.
    await claims.release(projectId, selectionToken, 'rollback').catch(failure => {
      console.warn('[corvana] Assets of a failed import could not be removed:', failure)
    })
    throw error instanceof UserError
      ? error
      : new UserError('The dropped files could not be imported.', { cause: error })
  }
}

function openTargetOf(fileName: string): FileOpenTarget {
  const target = fileOpenTarget({ fileName, kind: 'file' })
  if (!target) throw new UserError(`“${fileName}” cannot be opened in Tasks.`)
  return target
}

/** Before anything is stored: most drops that can't work are known by now. */
async function assertImportable(
  files: readonly DroppedFile[],
  targets: readonly FileOpenTarget[],
): Promise<void> {
  // Adds up native files alone; previews leave the loop body before their size is read.
  let batchBytes = 0
  for (const [index, { file, fileName }] of files.entries()) {
    const target = targets[index]!
    if (target.kind === 'preview') {
      if (target.previewKind === 'office' && !(await startsLikeOffice(file)))
        throw new UserError(`“${fileName}” is not an Office Open XML file.`)
      continue
    }
    const { size } = await file.stat()
    batchBytes += size
    if (size > MAX_FILE_BYTES)
      throw new UserError(`Native task imports cannot be larger than ${MAX_FILE_BYTES} bytes.`)
    if (batchBytes > MAX_BATCH_BYTES)
      throw new UserError(`Native task imports cannot exceed ${MAX_BATCH_BYTES} bytes per batch.`)
  }
}

async function startsLikeOffice(file: FileHandle): Promise<boolean> {
  // A file shorter than four bytes leaves zeros at the end of the buffer and so does not match.
  const start = Buffer.alloc(OFFICE_START.length)
  // Reading at an explicit position leaves the handle's own position alone, so whoever reads the
  // file afterwards still begins at its start.
  await file.read(start, 0, start.length, 0)
  return start.equals(OFFICE_START)
}

async function importFile(
  { file, fileName }: DroppedFile,
  target: FileOpenTarget,
  { projectId, selectionToken }: ImportReference,
): Promise<ImportedTask> {
  // The type parameter keeps the literal kind, so that the result fits the matching member of
  // ImportedTask.
  const newTask = <Kind extends string>(kind: Kind) => ({ fileName, kind, tabId: `${kind}-${randomUUID()}` })
  if (target.kind === 'native') {
    const text = await file.readFile('utf8')
    await file.close()
    switch (target.fileType) {
      case 'canvas':
        return { ...newTask('canvas'), data: await readImportedCanvas(projectId, text) }
      case 'table':
        return { ...newTask('multi-table'), data: await readImportedTable(projectId, text) }
      default:
        return { ...newTask('document'), data: await readImportedNote(projectId, text) }
    }
  }
  const { previewKind } = target
  // For media the content is expected to be of the kind that the name promised; other previews are
  // stored as plain files.
  const isMedia = previewKind === 'image' || previewKind === 'video' || previewKind === 'audio'
  // Filled inside the callback, because the callback's result goes to the claims. That is why the
  // return below asserts that it is set.
  let sessionAsset: SessionAsset | undefined
  await claims.store(projectId, selectionToken, async () => {
    const { created, descriptor, storedAsset } = await storeIncomingAsset({
      expectedKind: isMedia ? previewKind : 'file',
      fileName,
      mediaType: fileExtension(fileName) === 'html' ? 'text/html' : undefined,
      requireKnownSignature: previewKind !== 'code' && previewKind !== 'office',
      source: { file, type: 'renderer-file' },
      target: { projectId },
    })
    sessionAsset = descriptor
    return { asset: storedAsset, created }
  })
  return { ...newTask('preview'), sessionAsset: sessionAsset! }
}

function waitForOutcome(reference: ImportReference, tasks: readonly ImportedTask[]): void {
  if (pending.size >= MAX_PENDING)
    throw new UserError('Too many dropped file batches are waiting to be saved.')
  const timer = setTimeout(() => {
    finalizeTaskSessionImport({ ...reference, outcome: 'rollback' }).catch(error => {
      console.warn('[corvana] An import that was never saved could not be taken back:', error)
    })
  }, PENDING_TIME_MS)
  timer.unref()
  // Registered under the token for finalising. A drop of a note, a picture, a page and a table
  // gives four tabIds, but two nativeTabIds.
  pending.set(reference.selectionToken, {
    nativeTabIds: tasks.filter(task => task.kind !== 'preview').map(task => task.tabId),
    projectId: reference.projectId,
    tabIds: tasks.map(task => task.tabId),
    timer,
  })
}

/** Keeps what was imported, or takes back whatever of it the page could not save. */
export async function finalizeTaskSessionImport({
  outcome,
  projectId,
  selectionToken,
}: ImportReference & { outcome: 'commit' | 'rollback' }): Promise<boolean> {
  const batch = pending.get(selectionToken)
  if (!batch) throw new UserError('The dropped files are no longer waiting to be finalized.')
  // Both checks come before the entry is removed, so a call for the wrong project leaves the batch
  // and its timer in place.
  if (batch.projectId !== projectId) throw new UserError('The dropped files belong to another project.')
  // Removed before the first await, so that neither a second call nor the timer can finalise the
  // same batch again.
  pending.delete(selectionToken)
  clearTimeout(batch.timer)
  const store = projectStore()
  try {
    const result = await store.finalizeTaskSessionImport(projectId, batch, outcome)
    await claims.release(projectId, selectionToken, outcome)
    return result
  } catch (error) {
    // After a failed commit the store is rolled back first and then the claims. After a failed
    // rollback the store is not asked again.
    const steps = [() => claims.release(projectId, selectionToken, 'rollback')]
    if (outcome === 'commit')
      steps.unshift(async () => void (await store.finalizeTaskSessionImport(projectId, batch, 'rollback')))
    for (const step of steps) {
      // Each step handles its own failure, so the second still runs when the first fails, and the
      // original error is the one thrown.
      await step().catch(failure => console.warn('[corvana] A failed import left something:', failure))
    }
    throw error
  }
}
