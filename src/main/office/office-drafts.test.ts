/*
 * Runs the drafts against a store on disk, with one project whose only tab shows an imported
 * document. The document is kept as an asset, and each test asks for its draft through the same
 * Task. They check that edits stay in the copy and that a link in its place is refused.
 */
import { readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { writeCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import { StoreFixture, workspaceOf } from '../testing/store-fixture.ts'
import { ensureOfficeSessionDraft, findOfficeSessionDraft } from './office-drafts.ts'

let fixture: StoreFixture
let task: { projectId: string; tabId: string }
let assetFile: string
beforeEach(async () => {
  fixture = await StoreFixture.create()
  const { projectId, root } = await fixture.open()
  await writeCurrentWorkspaceRoot(root)
  const content = Buffer.from('as it came')
  const stored = await projectStore().saveAsset(projectId, { content, mimeType: 'application/octet-stream' })
  assetFile = stored.filePath
  const sessionAsset = {
    assetRef: stored.fileName,
    fileName: 'talk.pptx',
    kind: 'file' as const,
    mediaType: 'application/octet-stream',
    size: content.length,
  }
  // Without a `filePath` the tab counts as imported, so its `sessionAsset` is what gets copied.
  const tabs = [{ id: 'preview-1', kind: 'preview' as const, sessionAsset, title: 'talk.pptx' }]
  await projectStore().saveWorkspace(projectId, workspaceOf(tabs))
  task = { projectId, tabId: 'preview-1' }
})
afterEach(() => fixture.remove())

it('edits an imported document as a copy, which the same Task finds again', async () => {
  expect(await findOfficeSessionDraft(task)).toBeUndefined()
  const draft = await ensureOfficeSessionDraft(task)
  // A second copy from the asset would wipe out this text, which the checks below would notice.
  await writeFile(draft, 'changed')
  expect(await ensureOfficeSessionDraft(task)).toBe(draft)
  expect(await findOfficeSessionDraft(task)).toBe(draft)
  expect(await readFile(draft, 'utf8')).toBe('changed')
  expect(await readFile(assetFile, 'utf8')).toBe('as it came')
})

it('refuses a draft that was replaced by a link, and Tasks without an imported document', async () => {
  const draft = await ensureOfficeSessionDraft(task)
  await rm(draft)
  await writeFile(fixture.path('work', 'mine.pptx'), 'mine')
  await symlink(fixture.path('work', 'mine.pptx'), draft)
  await expect(ensureOfficeSessionDraft(task)).rejects.toThrow()
  // The refusal has to come before anything is written through the link.
  expect(await readFile(fixture.path('work', 'mine.pptx'), 'utf8')).toBe('mine')
  // No tab of the saved workspace has this id, so there is no asset to copy.
  await expect(ensureOfficeSessionDraft({ ...task, tabId: 'other' })).rejects.toThrow(
    'This Task is not an imported Office document.',
  )
})
