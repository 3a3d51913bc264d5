/*
 * Checks a project's asset store against real folders on disk: what a save writes, when an unused
 * asset is deleted, and how the store gets over a lost or damaged index. Before a test runs, the
 * fixture opens one new project, whose id and root go into the shared variables. Deletion happens
 * during a save, so a test about it moves the clock with passDays, then saves or reopens the
 * project, and only then asks whether the asset still resolves. Tests that damage files by hand
 * call restart or open afterwards, so that the store meets the changed files.
 */
import {
  appendFile,
  copyFile,
  mkdir,
  readFile,
  rename,
  rm,
  stat,
  truncate,
  writeFile,
} from 'node:fs/promises'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { StoreFixture, temporaryFilesIn, workspaceOf } from '../testing/store-fixture.ts'

let fixture: StoreFixture
let projectId: string
let root: string
beforeEach(async () => {
  fixture = await StoreFixture.create()
  ;({ projectId, root } = await fixture.open())
})
afterEach(() => fixture.remove())

const store = (text: string, mimeType?: string) =>
  fixture.store.saveAsset(projectId, { content: Buffer.from(text), mimeType })
/**
 * resolveAsset answers null when the index has no entry and also when the object file is gone, so
 * true here means that both are present.
 */
const isStored = async (assetRef: string) => (await fixture.store.resolveAsset(projectId, assetRef)) !== null
/** Any save runs the clean-up. */
const save = () => fixture.store.saveTabData(projectId, 'canvas-other', { at: fixture.time })

it('stores the same bytes once, also when they come as a file', async () => {
  const asset = await store('picture', 'image/png')
  expect(await readFile(asset.filePath, 'utf8')).toBe('picture')
  await writeFile(fixture.path('picture'), 'picture')
  // The limit of 7 is exactly the length of "picture", so this also shows that a file as large as
  // the limit is accepted.
  const again = { filePath: fixture.path('picture'), maxBytes: 7 }
  expect(await fixture.store.saveAssetFile(projectId, again)).toEqual({ asset, created: false, size: 7 })

  // The index entry is still there, but without its object the asset counts as missing, and the
  // next save has to write it again and report it as created.
  await rm(asset.filePath)
  expect(await isStored(asset.sha256)).toBe(false)
  expect((await fixture.store.saveAssetFile(projectId, again)).created).toBe(true)
  expect(await isStored(asset.sha256)).toBe(true)
})

it('stores nothing where a project has been', async () => {
  // Once before there are any assets, and once after.
  for (const text of ['first', 'second']) {
    await save()
    // With the folder moved away, a save has to fail instead of making a new, empty project at the
    // old path, which is what the stat below looks for.
    await rename(root, fixture.path('away'))
    await expect(store(text)).rejects.toThrow()
    await expect(stat(root)).rejects.toThrow('ENOENT')
    await rename(fixture.path('away'), root)
    expect(await isStored((await store(text)).sha256)).toBe(true)
  }
})

it('refuses one byte too many and leaves nothing behind', async () => {
  const objects = path.join(root, '.corvana', 'assets', 'objects')
  // The chunks add up to 9 bytes, so a limit of 8 is crossed in the second chunk, after 5 bytes
  // were already accepted. An array can be iterated again, which lets the same chunks serve the
  // save with a limit of 9.
  const stream = [Buffer.alloc(5), Buffer.alloc(4)]
  await expect(fixture.store.saveAssetFile(projectId, { maxBytes: 8, stream })).rejects.toThrow(
    'Assets cannot be larger than 8 bytes.',
  )
  expect(await temporaryFilesIn(objects)).toEqual([])
  expect((await fixture.store.saveAssetFile(projectId, { maxBytes: 9, stream })).size).toBe(9)
})

it('deletes an asset 15 days after its last source gave it up, and not before', async () => {
  const { sha256, src } = await store('picture')
  await fixture.store.saveTabData(projectId, 'canvas-1', { src })
  // Documents hold the pictures of some blocks in an encoded value.
  const encoded = `<!-- callout ${encodeURIComponent(src)} -->`
  // encodeURIComponent turns the colon of "asset:" into %3A, so a plain search for the src would
  // overlook this citation.
  await fixture.store.saveTabData(projectId, 'document-1', encoded, { tabKind: 'document' })
  fixture.passDays(20)
  await fixture.store.saveTabData(projectId, 'canvas-1', {})
  fixture.passDays(20)
  await save()
  expect(await isStored(sha256)).toBe(true)

  // The 15 days start here, not when the canvas gave the asset up 20 days ago. After 14.9 days it
  // has to be there still, and after 15.1 it has to be gone.
  await fixture.store.saveTabData(projectId, 'document-1', '', { tabKind: 'document' })
  fixture.passDays(14.9)
  await save()
  expect(await isStored(sha256)).toBe(true)
  fixture.passDays(0.2)
  await save()
  expect(await isStored(sha256)).toBe(false)
})

it('keeps cited assets when a crash leaves the old log beside the new index', async () => {
  const log = path.join(root, '.corvana', 'assets', 'index.log')
  const assets = await Promise.all(['a', 'b'].map(name => store(name)))
  await fixture.store.saveTabData(projectId, 'canvas-1', { src: assets[0]!.src })
  // Fill the log until it is folded into the index.
  const line = `${JSON.stringify({ refs: [], sourceId: 'file:x', timestamp: '2026-03-01', type: 'source-set' })}\n`
  // repeat drops the fraction of its count, so this adds just under 530,000 bytes of whole lines.
  await appendFile(log, line.repeat(530_000 / line.length))
  // This copy is taken before canvas-2 cites the second asset, so it knows nothing of that
  // citation.
  await copyFile(log, fixture.path('index.log'))
  await fixture.store.saveTabData(projectId, 'canvas-2', { src: assets[1]!.src })
  await expect(stat(log)).rejects.toThrow('ENOENT')

  // Puts the folder into the state after a crash between writing the index and removing the log.
  // If the old lines were applied over the new index, the second asset would look uncited and be
  // deleted after 16 days.
  await copyFile(fixture.path('index.log'), log)
  fixture.passDays(16)
  await save()
  for (const { sha256 } of assets) expect(await isStored(sha256)).toBe(true)
  fixture.restart()
  for (const { sha256 } of assets) expect(await isStored(sha256)).toBe(true)
})

it('finds what the last line of its log told of, when that was cut off', async () => {
  const log = path.join(root, '.corvana', 'assets', 'index.log')
  const [first, second] = [await store('first'), await store('second')]
  // Cutting 20 bytes breaks the record of the second asset, whose object file is still whole.
  await truncate(log, (await stat(log)).size - 20)
  fixture.restart()
  expect(await isStored(second.sha256)).toBe(true)
  // This record is appended after the broken line. If the two ran together, the third asset would
  // be lost at the next restart.
  const third = await store('third')
  fixture.restart()
  for (const { sha256 } of [first, second, third]) expect(await isStored(sha256)).toBe(true)
})

// The first value is the text left in index.json and the second the text of index.log. Undefined
// means that the file does not exist, and "a folder" puts a directory where the log should be.
it.each([
  ['{', undefined],
  [undefined, undefined],
  [undefined, ''],
  [undefined, '{\n'],
  [undefined, 'a folder'],
])('makes a lost index anew, and deletes nothing that is still cited: %s, log: %s', async (left, log) => {
  const file = (name: string) => path.join(root, '.corvana', 'assets', name)
  const png = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
  const picture = (await fixture.store.saveAsset(projectId, { content: png, mimeType: 'image/png' })).sha256
  const [unused, cited] = [await store('unused'), await store('cited')]
  // One asset is cited in a Task's data and the other in a file of the workspace, so the new index
  // is right only if both places are searched.
  await fixture.store.saveTabData(projectId, 'note', `![](asset:${picture})`, { tabKind: 'document' })
  await fixture.store.createWorkspaceFile(root, path.join(root, 'a.md'), cited.src)
  await rm(file('index.log'))
  if (log === 'a folder') await mkdir(file('index.log'))
  else if (log !== undefined) await writeFile(file('index.log'), log)
  if (left === undefined) await rm(file('index.json'), { force: true })
  else await writeFile(file('index.json'), left)
  fixture.restart()
  // The type given at the save went with the index, so it has to be found again from the stored
  // object.
  expect((await fixture.store.resolveAsset(projectId, picture))?.mimeType).toBe('image/png')
  await store('new')
  fixture.passDays(16)
  await save()
  // The unused asset has to go after 16 days. Keeping everything after a rebuild would be no proof
  // that the citations were really found.
  const kept = [picture, cited.sha256, unused.sha256]
  expect(await Promise.all(kept.map(isStored))).toEqual([true, true, false])
})

it("looks into Tasks' data before it deletes what the index calls unused", async () => {
  const { sha256, src } = await store('picture')
  await fixture.store.saveTabData(projectId, 'note', src, { tabKind: 'document' })
  // Empties the source in the index while the note on disk still cites the picture. After 16 days
  // the index calls it expired, and only the search before deletion can save it.
  await fixture.store.setWorkspaceAssetSource(root, 'tab:note', [])
  fixture.passDays(16)
  await save()
  expect(await isStored(sha256)).toBe(true)
})

it('leaves the index of a newer version and its log alone, and saves text all the same', async () => {
  const { src } = await store('picture')
  const files = ['index.json', 'index.log'].map(name => path.join(root, '.corvana', 'assets', name))
  const texts = ['{"schemaVersion":2}', '{"type":"asset-moved"}\n']
  await Promise.all(files.map((file, index) => writeFile(file, texts[index]!)))
  fixture.restart()
  await fixture.open()
  // Text has to be saved even though its citation cannot be recorded, while a new asset is refused
  // because its entry has nowhere to go.
  await fixture.store.saveTabData(projectId, 'canvas-1', { src })
  await expect(store('new')).rejects.toThrow('was saved by a newer version of Corvana.')
  expect(await Promise.all(files.map(file => readFile(file, 'utf8')))).toEqual(texts)
})

it('opens a project although one of its files cannot be read, and keeps the pictures of that file', async () => {
  const { sha256, src } = await store('picture')
  const filePath = path.join(root, 'note.md')
  await fixture.store.createWorkspaceFile(root, filePath, src)
  const tab: WorkspaceTab = { filePath, id: 'document-1', kind: 'document', title: 'note' }
  await fixture.store.saveWorkspace(projectId, workspaceOf([tab]))
  await rm(filePath)
  // A folder in place of the file makes reading fail although the path exists. Taking that for an
  // empty text would give up the picture.
  await mkdir(filePath)
  fixture.passDays(16)
  await fixture.open()
  expect(await isStored(sha256)).toBe(true)
})

it.each([
  ['document', 'note.md'],
  ['canvas', 'board.canvas'],
  ['table', 'plan.table'],
] as const)("keeps a %s file's pictures after its Task was closed", async (fileType, name) => {
  const { sha256, src } = await store('picture')
  const filePath = path.join(root, name)
  await fixture.store.createWorkspaceFile(root, filePath, `![](${src})`)
  const kind = fileType === 'table' ? 'multi-table' : fileType
  const tab: WorkspaceTab = { filePath, fileType, id: `${kind}-1`, kind, title: name }
  await fixture.store.saveWorkspace(projectId, workspaceOf([tab]))
  await fixture.store.saveWorkspace(projectId, workspaceOf([]))
  // If closing the Task gave up the source at the first of these saves, the 15 days would start
  // there, and the second save, 16 days later, would delete the asset.
  for (const days of [31, 16]) {
    fixture.passDays(days)
    await fixture.store.saveWorkspace(projectId, workspaceOf([]))
  }
  await fixture.store.saveWorkspace(projectId, workspaceOf([tab]))
  expect(await isStored(sha256)).toBe(true)
})

it('lets the claims of a file follow its Task to another name', async () => {
  const { sha256, src } = await store('picture')
  const tab = (name: string): WorkspaceTab => ({
    filePath: path.join(root, name),
    fileType: 'document',
    id: 'document-1',
    kind: 'document',
    title: name,
  })
  await fixture.store.createWorkspaceFile(root, path.join(root, 'a.md'), src)
  await fixture.store.saveWorkspace(projectId, workspaceOf([tab('a.md')]))
  await copyFile(path.join(root, 'a.md'), path.join(root, 'b.md'))
  await rm(path.join(root, 'a.md'))
  await fixture.store.saveWorkspace(projectId, workspaceOf([tab('b.md')]))
  // The new a.md cites nothing and takes over the old name, so the picture now depends on the
  // claim having moved to b.md with the Task.
  await fixture.store.createWorkspaceFile(root, path.join(root, 'a.md'), 'something else')
  fixture.passDays(16)
  await save()
  expect(await isStored(sha256)).toBe(true)
})

it('keeps the pictures of a document that another program has moved', async () => {
  const { sha256, src } = await store('picture')
  const filePath = path.join(root, 'note.md')
  await fixture.store.createWorkspaceFile(root, filePath, src)
  await fixture.store.saveWorkspace(
    projectId,
    workspaceOf([{ filePath, id: 'document-1', kind: 'document', title: 'note' }]),
  )
  await mkdir(path.join(root, 'archive'))
  // No Task ever points to the new place and the old path is gone, yet the picture has to outlast
  // the 15 days after the Task is closed.
  await rename(filePath, path.join(root, 'archive', 'note.md'))
  await fixture.store.saveWorkspace(projectId, workspaceOf([]))
  fixture.passDays(16)
  await save()
  expect(await isStored(sha256)).toBe(true)
})

it("keeps a Task's session asset while its data is saved, and gives it up with the Task", async () => {
  const { sha256 } = await store('picture')
  const preview: WorkspaceTab = {
    id: 'preview-1',
    kind: 'preview',
    sessionAsset: { assetRef: sha256, fileName: 'a.png', kind: 'image', mediaType: 'image/png', size: 7 },
    title: 'a.png',
  }
  await fixture.store.saveWorkspace(projectId, workspaceOf([preview]))
  // The saved data cites nothing itself and must not replace the claim that comes from the session
  // asset of the tab.
  await fixture.store.saveTabData(projectId, 'preview-1', { zoom: 2 })
  fixture.passDays(16)
  await save()
  expect(await isStored(sha256)).toBe(true)
  await fixture.store.saveWorkspace(projectId, workspaceOf([]))
  fixture.passDays(15)
  await save()
  expect(await isStored(sha256)).toBe(false)
})

it('counts what conversations attach, and keeps it while one cannot be read', async () => {
  const [kept, dropped] = await Promise.all(['kept', 'dropped'].map(name => store(name)))
  const folder = path.join(root, '.corvana', 'sessions', 'conversations')
  await mkdir(folder, { recursive: true })
  // The message without images and the reference "x", which is no asset id, have to be passed over
  // without losing the valid one.
  const conversation = (id: string, assetRef: string) =>
    JSON.stringify({ id, messages: [{ content: 'x' }, { inputImages: [{ assetRef }, { assetRef: 'x' }] }] })
  await writeFile(path.join(folder, 'a.json'), conversation('a', kept!.sha256))
  // The id inside does not match the file name b.json, and the test expects such a file not to
  // count as a conversation that cites its asset.
  await writeFile(path.join(folder, 'b.json'), conversation('another', dropped!.sha256))
  await fixture.open()
  // The conversation is broken but its file exists, so the source recorded at the first open has
  // to stay.
  await writeFile(path.join(folder, 'a.json'), '{')
  fixture.passDays(16)
  await fixture.open()
  expect(await isStored(kept!.sha256)).toBe(true)
  expect(await isStored(dropped!.sha256)).toBe(false)
})

it('sets sources back when the work that changed them fails', async () => {
  const [before, after] = await Promise.all(['before', 'after'].map(name => store(name)))
  await fixture.store.setWorkspaceAssetSource(root, 'conversation:a', [before!.sha256])
  const failed = fixture.store.runWorkspaceAssetTransaction(root, async setSource => {
    await setSource('conversation:a', [after!.sha256])
    // The second change to the same source matters: setting back has to reach "before", the value
    // ahead of the first change, and not "after", the value ahead of the second.
    await setSource('conversation:a', [])
    throw new Error('The disk is full.')
  })
  await expect(failed).rejects.toThrow('The disk is full.')
  fixture.passDays(16)
  await save()
  expect([await isStored(before!.sha256), await isStored(after!.sha256)]).toEqual([true, false])
  // There is no project at this path, so the work is not run and the answer is null instead of 1.
  expect(await fixture.store.runWorkspaceAssetTransaction(fixture.path('home'), async () => 1)).toBeNull()
})

it('takes back the Tasks of an import that were not saved, and no others', async () => {
  const { src, sha256 } = await store('picture')
  const batch = { nativeTabIds: ['document-1', 'document-2'], tabIds: ['document-1', 'document-2'] }
  for (const id of batch.tabIds) await fixture.store.saveTabData(projectId, id, src, { tabKind: 'document' })
  // The workspace record names document-1 alone, which makes document-2 the one unsaved Task of
  // the batch.
  await fixture.store.saveWorkspace(
    projectId,
    workspaceOf([{ id: 'document-1', kind: 'document', title: '' }]),
  )
  await expect(fixture.store.finalizeTaskSessionImport(projectId, batch, 'commit')).rejects.toThrow(
    'The imported Tasks batch was not persisted.',
  )
  expect(await fixture.store.finalizeTaskSessionImport(projectId, batch, 'rollback')).toBe(true)
  expect(await fixture.store.readTabData(projectId, 'document-1', 'document')).not.toBeNull()
  expect(await fixture.store.readTabData(projectId, 'document-2', 'document')).toBeNull()
  fixture.passDays(16)
  await save()
  // Both Tasks cited the picture. Taking back document-2 leaves the citation of document-1, which
  // is enough to keep it.
  expect(await isStored(sha256)).toBe(true)
})
