/*
 * Gives an imported document a copy to edit within the project's data folder. Finding and ensuring
 * both work out the same path from the Task and its asset, refuse links on the way, and look for a
 * regular file there. Finding stops at that, while ensuring copies the asset if there is none. No
 * state is held in memory: the file on disk is the record.
 */
import { createHash } from 'node:crypto'
import { lstat, mkdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import { officeDocumentKind } from '../../shared/file-types.ts'
import { copyExclusively, isNameTaken, unfinishedPathFor } from '../base/exclusive-copy.ts'
import { isNotFound } from '../base/file-errors.ts'
import { UserError } from '../base/user-error.ts'
import { projectDataDirectoryOf, resolveProjectDataPath } from '../base/workspace-paths.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import type { OfficeTask } from './office-files.ts'

/** Where the copy lies that is edited in place of an imported document, which stays as it came. */
async function draftOf({ projectId, tabId }: OfficeTask) {
  const root = await readCurrentWorkspaceRoot()
  const store = projectStore()
  // The draft's path is built from the open root, so the project has to belong to it.
  if (root === undefined || !(await store.isProjectAtWorkspace(projectId, root)))
    throw new UserError("Reopen this Office Task's workspace before editing it.")
  const task = (await store.readWorkspace(projectId))?.tabs?.find(({ id }) => id === tabId)
  const asset = task?.kind === 'preview' && !task.filePath ? task.sessionAsset : undefined
  if (!asset || !officeDocumentKind(asset.fileName))
    throw new UserError('This Task is not an imported Office document.')
  // Two tabs with the same asset get separate drafts. The JSON array keeps the parts apart: `a`
  // with `bc` and `ab` with `c` give different digests.
  const digest = createHash('sha256')
    .update(JSON.stringify([tabId, asset.assetRef]))
    .digest('hex')
  // Cut at both kinds of slash: `x\y/talk.pptx` becomes `talk.pptx`, whatever the system.
  const name = asset.fileName.split(/[/\\]/).at(-1) as string
  const draft = path.join(projectDataDirectoryOf(root), 'office-drafts', digest, name)
  return { asset, draft, root, store }
}

/**
 * Links may lead to the root, but not below it. With `/w` linked to `/real/w`, the draft
 * `/w/d/a.docx` has to resolve to `/real/w/d/a.docx`.
 */
async function canonicalDraft(root: string, draft: string): Promise<string> {
  const { canonicalPath } = await resolveProjectDataPath(root, draft, { allowMissing: true })
  if (canonicalPath !== path.join(await realpath(root), path.relative(path.resolve(root), draft)))
    throw new UserError('The Office draft path must not contain symbolic links.')
  return canonicalPath
}

async function isStored(draft: string): Promise<boolean> {
  // `lstat` looks at a link itself, not at its target. Errors other than a missing file are passed
  // on, so an unreadable draft isn't taken for an absent one.
  const entry = await lstat(draft).catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
  if (entry && !entry.isFile()) throw new UserError('The Office draft is not a regular file.')
  return entry !== undefined
}

/** The draft, if the imported document was ever edited. */
export async function findOfficeSessionDraft(task: OfficeTask): Promise<string | undefined> {
  const { draft, root } = await draftOf(task)
  const canonical = await canonicalDraft(root, draft)
  return (await isStored(canonical)) ? canonical : undefined
}

/** The draft of an imported document, copied from it the first time. */
export async function ensureOfficeSessionDraft(task: OfficeTask): Promise<string> {
  const { asset, draft, root, store } = await draftOf(task)
  const canonical = await canonicalDraft(root, draft)
  // Comes before the asset is looked up, so a draft stays usable when its asset is gone.
  if (await isStored(canonical)) return canonical
  const stored = await store.resolveAsset(task.projectId, asset.assetRef)
  if (!stored) throw new UserError('The imported Office document is no longer available.')
  await mkdir(path.dirname(canonical), { recursive: true })
  // Folders that were missing at the first check exist by now, so the path is checked again before
  // the copy.
  await canonicalDraft(root, draft)
  await copyExclusively(stored.filePath, canonical, unfinishedPathFor(canonical)).catch(error => {
    // Another one was made meanwhile, and may hold changes by now.
    if (!isNameTaken(error)) throw error
  })
  return canonical
}
