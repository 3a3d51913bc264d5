/*
 * Checks how drafts that are held in the store become files, in the project's folder or at a path
 * of the user's choice. Each test gets a new project with a canvas, a document, a table and an
 * imported text file, and its folder is made the current workspace, as saving into the project
 * depends on it. The tests then compare what is on disk, including what must not be there:
 * overwritten files, leftover folders and temporary files.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { appendTrailers, splitTrailers } from '../../shared/document/index.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { writeCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import { StoreFixture, workspaceOf } from '../testing/store-fixture.ts'
import {
  isDraftSaved,
  promoteWorkspaceDraft,
  promoteWorkspaceSessionAsset,
  readSessionAssetText,
  saveSessionDraftTo,
} from './session-drafts.ts'

let fixture: StoreFixture
let root: string
let projectId: string
beforeEach(async () => {
  fixture = await StoreFixture.create()
  const project = await fixture.open()
  root = project.root
  projectId = project.projectId
  await writeCurrentWorkspaceRoot(root)
  const store = projectStore()
  // Has to be saved before the tabs, because the tab "code" refers to the asset by its hash.
  const { asset } = await store.saveWorkspaceAssetWithMetadata(root, { content: Buffer.from('let a') })
  const sessionAsset = {
    assetRef: asset.sha256,
    fileName: 'code.ts',
    kind: 'file',
    mediaType: 'text/plain',
    size: 5,
  } as const
  const tabs: WorkspaceTab[] = [
    { id: 'board', kind: 'canvas', title: 'Board' },
    { id: 'note', kind: 'document', title: 'Note' },
    { id: 'people', kind: 'multi-table', title: 'People' },
    { id: 'code', kind: 'preview', sessionAsset, title: 'code.ts' },
  ]
  await store.saveWorkspace(projectId, workspaceOf(tabs))
  await store.saveTabData(projectId, 'board', { shapes: 1 })
  await store.saveTabData(projectId, 'note', '# Note\n', { tabKind: 'document' })
  await store.saveTabData(projectId, 'people', { document: { rows: 2 } })
})
afterEach(() => fixture.remove())

const read = (name: string) => readFileSync(path.join(root, name), 'utf8')

// The canvas data is put under "data", while the table's already comes with its "document" key and
// keeps it. Both files gain a type and a version.
it.each([
  ['board', 'canvas', 'Plan.canvas', { data: { shapes: 1 }, type: 'canvas', version: 1 }],
  ['people', 'table', 'Plan.table', { document: { rows: 2 }, type: 'table', version: 1 }],
] as const)('saves the draft %s as a %s file', async (tabId, fileType, name, content) => {
  const draft = { directoryPath: root, fileType, name: 'Plan', projectId, tabId }
  expect(await promoteWorkspaceDraft(draft)).toEqual({ filePath: path.join(root, name), name })
  expect(read(name)).toBe(`${JSON.stringify(content, null, 2)}\n`)
})

it('saves a document as its text, and never over another file', async () => {
  // Differs from "Plan.md" in case only. It has to count as taken even where the file system would
  // keep both, and the message gives the name as it is on disk.
  writeFileSync(path.join(root, 'plan.MD'), 'old')
  const draft = { directoryPath: root, fileType: 'document', name: 'Plan', projectId, tabId: 'note' } as const
  await expect(promoteWorkspaceDraft(draft)).rejects.toMatchObject({
    code: 'CONFLICT',
    message: 'A file named "plan.MD" already exists.',
  })
  await promoteWorkspaceDraft({ ...draft, name: 'Other' })
  expect([read('Other.md'), read('plan.MD')]).toEqual(['# Note\n', 'old'])

  const elsewhere = fixture.path('Elsewhere.md')
  writeFileSync(elsewhere, 'replaced')
  // Here the path decides: the name and folder in the draft are not used, and the file that was
  // there is replaced.
  expect(await saveSessionDraftTo(elsewhere, draft)).toEqual({ filePath: elsewhere, name: 'Elsewhere.md' })
  expect(readFileSync(elsewhere, 'utf8')).toBe('# Note\n')
})

it('takes along what a note shows when it leaves the project, and replaces nothing', async () => {
  const store = projectStore()
  const save = (content: string, mimeType: string) =>
    store.saveWorkspaceAssetWithMetadata(root, { content: Buffer.from(content), mimeType })
  const [picture, data] = [await save('pixels', 'image/png'), await save('1,2', 'text/csv')].map(
    ({ asset }) => asset.src,
  )
  // The picture's address is in the note twice, once plain and once percent-encoded inside a
  // comment, and both have to be rewritten. The trailer holds the column widths of a table and
  // must survive that.
  const text = appendTrailers(
    `# Note\n\n![The beach](${picture})\n\n[list (1).csv](${data})\n\n<!-- ${encodeURIComponent(picture!)} -->\n`,
    [[120]],
    undefined,
  )
  await store.saveTabData(projectId, 'note', text, { tabKind: 'document' })
  // Takes the name that the note's folder would get, so the files have to go to "Trip files 2".
  mkdirSync(fixture.path('Trip files'))
  const draft = { fileType: 'document', projectId, tabId: 'note' } as const
  await saveSessionDraftTo(fixture.path('Trip.md'), draft)
  const saved = splitTrailers(readFileSync(fixture.path('Trip.md'), 'utf8'))
  // Files are named after the text of their links. "list (1).csv" loses its round brackets to
  // hyphens, and its blank becomes %20. In the comment the whole address is encoded once more,
  // which turns %20 into %2520.
  expect(saved).toEqual({
    body: [
      '# Note',
      '![The beach](Trip%20files%202/The%20beach.png)',
      '[list (1).csv](Trip%20files%202/list%20-1-.csv)',
      '<!-- Trip%2520files%25202%2FThe%2520beach.png -->\n',
    ].join('\n\n'),
    tableWidths: [[120]],
  })
  expect(readFileSync(fixture.path('Trip files 2/The beach.png'), 'utf8')).toBe('pixels')
  expect(readdirSync(fixture.path('Trip files'))).toEqual([])
  // The file's addresses differ from those in the draft, yet the draft counts as saved.
  expect(await isDraftSaved(draft)).toBe(true)

  // A note that can't be written leaves no folder, and stays a draft.
  mkdirSync(fixture.path('Taken.md'))
  // The added word makes the draft differ from what was saved above. Otherwise it would still
  // count as saved, and the failed attempt would prove nothing.
  await store.saveTabData(projectId, 'note', `${text}more`, { tabKind: 'document' })
  await expect(saveSessionDraftTo(fixture.path('Taken.md'), draft)).rejects.toThrow()
  expect([existsSync(fixture.path('Taken files')), await isDraftSaved(draft)]).toEqual([false, false])

  const board = { fileType: 'canvas', projectId, tabId: 'board' } as const
  await saveSessionDraftTo(fixture.path('Board.canvas'), board)
  expect(await isDraftSaved(board)).toBe(true)
  // Without an asset the canvas counted as saved. Once it points to one, writing the file is no
  // longer enough, and it stays a draft.
  await store.saveTabData(projectId, 'board', { src: picture })
  await saveSessionDraftTo(fixture.path('Board.canvas'), board)
  expect(await isDraftSaved(board)).toBe(false)
})

it('names what a note takes along as the note does', async () => {
  // Each name but that of art.ai also makes up its file's content, which gives every asset a
  // different hash and so an address of its own.
  const names = ['tool.py', 'contract.doc', 'art.ai', 'in a callout.7z', 'in a table.psd', 'a_b [1].rar', '']
  const saved = await Promise.all(
    names.map(name =>
      projectStore().saveWorkspaceAssetWithMetadata(root, {
        content: Buffer.from(name === 'art.ai' ? '%PDF-1.7' : `${name} `),
      }),
    ),
  )
  const [tool, contract, art, inCallout, inTable, link, nameless] = saved.map(({ asset }, index) => ({
    name: names[index],
    url: asset.src,
  }))
  const fence = (language: string, text: string) => `\`\`\`${language}\n${text}\n\`\`\``
  // The lone brace in the caption would mislead a reader that finds the end of the JSON by
  // counting braces.
  const block = { children: [{ props: { ...inCallout, caption: '{' }, type: 'file' }], type: 'callout' }
  // The cell is JSON inside a string of the table's JSON, so the quotes around its address and
  // name are escaped.
  const cell = JSON.stringify({ items: [{ id: 'a', ...inTable }] })
  // The addresses appear in each form a note can have here: blocks, one of them indented in a
  // list, an encoded callout, a table cell and a link with escaped brackets. The JSON nested
  // 50,000 deep could exhaust the stack of a recursive walk.
  const text = [
    fence('corvana-file', JSON.stringify({ caption: '', ...tool })),
    `- list\n\n  ${fence('corvana-file', JSON.stringify(contract)).replaceAll('\n', '\n  ')}`,
    fence('corvana-pdf', JSON.stringify(art)),
    fence('callout', encodeURIComponent(JSON.stringify({ block, version: 1 }))),
    fence('multitable', JSON.stringify({ rows: [{ cells: { a: cell } }] }, null, 2)),
    `[a\\_b \\[1\\].rar](<${link!.url}>)`,
    fence('corvana-file', JSON.stringify(nameless)),
    fence('json', `{"${nameless!.url}":${'['.repeat(50_000)}${']'.repeat(50_000)}}`),
    // Whoever reads on from each bracket needs a minute.
    '[\\'.repeat(200_000),
  ].join('\n\n')
  await projectStore().saveTabData(projectId, 'note', text, { tabKind: 'document' })
  await saveSessionDraftTo(fixture.path('Trip.md'), { fileType: 'document', projectId, tabId: 'note' })
  // Five names stay as they are, square brackets become hyphens, and the empty name becomes
  // "file.bin". That asset is mentioned twice but saved once.
  expect(readdirSync(fixture.path('Trip files')).sort()).toEqual(
    [...names.slice(0, 5), 'a_b -1-.rar', 'file.bin'].sort(),
  )
})

it('saves an imported resource under its own extension', async () => {
  expect(await readSessionAssetText({ projectId, tabId: 'code' })).toBe('let a')
  const request = { directoryPath: root, name: 'copy', projectId, tabId: 'code' }
  // The extension comes from the imported file "code.ts". Below, "COPY.TS" already has it and
  // collides with "copy.ts", since case doesn't count.
  expect((await promoteWorkspaceSessionAsset(request)).name).toBe('copy.ts')
  expect(read('copy.ts')).toBe('let a')
  await expect(promoteWorkspaceSessionAsset({ ...request, name: 'COPY.TS' })).rejects.toThrow(
    'A file or folder with that name already exists.',
  )
  // Holds for the save that worked and for the one that was refused.
  expect(readdirSync(root).filter(name => name.endsWith('.tmp'))).toEqual([])
})

it('refuses what is no draft of the open project', async () => {
  // The tab exists, but it is a document and the request asks for a canvas.
  const draft = { directoryPath: root, fileType: 'canvas', name: 'x', projectId, tabId: 'note' } as const
  await expect(promoteWorkspaceDraft(draft)).rejects.toThrow(
    'Only an open session draft can be saved to Files.',
  )
  const board = { ...draft, tabId: 'board' }
  await expect(promoteWorkspaceDraft({ ...board, directoryPath: fixture.path() })).rejects.toThrow(
    'Choose a location inside the current project folder.',
  )
  mkdirSync(fixture.path('other'))
  // The same draft is refused for its workspace as soon as another folder is the current one.
  await writeCurrentWorkspaceRoot(fixture.path('other'))
  await expect(promoteWorkspaceDraft(board)).rejects.toThrow('belongs to a different workspace')
})
