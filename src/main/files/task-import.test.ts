/*
 * Sends real files through staging, import and finalising, and looks into the project's asset
 * directory to see what is left. One fixture and one project serve all the tests in turn, so each
 * successful import has to be rolled back: the later checks for an empty directory depend on it.
 */
import { readdir, writeFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createDefaultMultiTableDocument } from '../../shared/multi-table/index.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import { stageDroppedFiles } from './staged-files.ts'
import { finalizeTaskSessionImport, importTaskSessionResources } from './task-import.ts'

let fixture: StoreFixture
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  ;({ projectId } = await fixture.open())
  // The import refuses to run unless the project is at the current workspace, so the record that
  // names the folder has to be written before the first drop.
  const current = { rootPath: fixture.path('work'), version: 1 }
  await writeFile(fixture.path('user-data', 'workspace.json'), JSON.stringify(current))
})
afterAll(() => fixture.remove())

/**
 * As latin1, \x89 becomes one byte; UTF-8 would make two of it and spoil the PNG signature. The
 * same text gives the same bytes, and so the same asset.
 */
const picture = (text: string) => Buffer.from(`\x89PNG\r\n\x1a\n${text}`, 'latin1')

/** Drops files of these contents, by name. */
async function drop(contents: Record<string, string | Buffer>) {
  const files = []
  // Entries come in the order they were written for names like these, which the test of the drop's
  // order relies on.
  for (const [fileName, content] of Object.entries(contents)) {
    const filePath = fixture.path(fileName)
    await writeFile(filePath, content)
    files.push({ fileName, filePath })
  }
  const reference = { projectId, selectionToken: await stageDroppedFiles(files, projectId) }
  return { reference, tasks: await importTaskSessionResources(reference) }
}

async function storedAssets(): Promise<string[]> {
  // A directory that does not exist yet counts as one without assets.
  const names = await readdir(fixture.path('work/.corvana/assets'), { recursive: true }).catch(() => [])
  // The recursive listing also names folders; the pattern keeps the entries that end in a full
  // SHA-256 name.
  return names.filter(name => /sha256-[0-9a-f]{64}$/.test(name))
}

it('makes a Task of each file, in the order of the drop', async () => {
  const table = { ...createDefaultMultiTableDocument(), title: 'Costs' }
  const { reference, tasks } = await drop({
    'Plan.md': '# Plan\n\n![](https://example.com/a.png)\n',
    'photo.png': picture('one'),
    'page.html': '<p>Hi</p>',
    'Costs.table': JSON.stringify({ document: table, type: 'table', version: 1 }),
  })
  // Tasks are matched by position, and fields not mentioned, such as the random tabId, are left
  // open.
  expect(tasks).toMatchObject([
    { data: '# Plan\n\n![](https://example.com/a.png)\n', kind: 'document' },
    { kind: 'preview', sessionAsset: { fileName: 'photo.png', kind: 'image', mediaType: 'image/png' } },
    { kind: 'preview', sessionAsset: { kind: 'file', mediaType: 'text/html' } },
    { data: { document: { title: 'Costs' } }, kind: 'multi-table' },
  ])
  // The picture and the page were stored as assets, so the rollback has something to remove.
  await finalizeTaskSessionImport({ ...reference, outcome: 'rollback' })
  expect(await storedAssets()).toEqual([])
})

it.each<[string, string | Buffer, string]>([
  ['notes.docx', 'plain text', '“notes.docx” is not an Office Open XML file.'],
  ['tool.exe', 'MZ', '“tool.exe” cannot be opened in Tasks.'],
  ['photo.jpg', 'plain text', 'Asset content is not a supported image format.'],
  ['Bad.table', '{"document":[]}', 'Unsupported multi-table document.'],
  [
    'Foreign.canvas',
    '{"nodes":[{"id":"1","type":"text"}],"edges":[]}',
    'The imported canvas is not a valid tldraw snapshot.',
  ],
  [
    'Big.md',
    Buffer.alloc(11 * 1024 * 1024, 'a'),
    'Native task imports cannot be larger than 10485760 bytes.',
  ],
  [
    'Lost.md',
    '![Map](<maps/city.png>)',
    'The imported file references local media “maps/city.png”. Save that media to Files first, then retry.',
  ],
  [
    'Brackets.md',
    `${'!['.repeat(200_000)}]. ![](a.png)`,
    'The imported file references local media “a.png”. Save that media to Files first, then retry.',
  ],
  [
    'Old.md',
    `![](asset:sha256-${'0'.repeat(64)})`,
    `The imported file references unavailable asset sha256-${'0'.repeat(64)}.`,
  ],
  [
    'Callout.md',
    `<!-- callout:%5B%22asset%3Asha256-${'1'.repeat(64)}%22%5D -->`,
    `The imported file references unavailable asset sha256-${'1'.repeat(64)}.`,
  ],
])('imports nothing when %s can’t be', async (name, content, message) => {
  // A good picture goes first, so that a file refused during its own import leaves a stored asset
  // to take back. Rows such as "tool.exe" or "Big.md", at 11 MiB, already fail in the checks
  // before anything is stored.
  await expect(drop({ 'first.png': picture('first'), [name]: content })).rejects.toThrow(message)
  expect(await storedAssets()).toEqual([])
})

it('keeps a picture for as long as another drop may need it', async () => {
  const first = await drop({ 'a.png': picture('shared') })
  const second = await drop({ 'b.png': picture('shared') })
  await finalizeTaskSessionImport({ ...first.reference, outcome: 'rollback' })
  // Both drops share one asset because their bytes are equal. Rolling back the first must leave
  // it, as the second still has a claim.
  expect(await storedAssets()).toHaveLength(1)
  await finalizeTaskSessionImport({ ...second.reference, outcome: 'rollback' })
  expect(await storedAssets()).toEqual([])
  // The token was used up by the rollback, so finalising again is refused, whatever the outcome
  // asked for.
  await expect(finalizeTaskSessionImport({ ...second.reference, outcome: 'commit' })).rejects.toThrow(
    'The dropped files are no longer waiting to be finalized.',
  )
})
