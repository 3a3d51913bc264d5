/*
 * Kills a child process at successive points of a change to a project's files and checks that
 * reopening the project leaves one of the expected states. One fixture project is built up front,
 * and every attempt works on its own copy, so that attempts can run side by side. The child makes
 * the change, then a store in the test's own process opens the copy, and the files found there are
 * compared with the table's states. The kill point moves on until a child gets to its end alive.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cp, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { GlobalRoot } from '../project/global-root.ts'
import { ProjectStore } from '../project/project-store.ts'
import type { FileChange } from '../testing/changing-process.ts'
import { buildProcessScript } from '../testing/process-script.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import { temporaryFileOwner } from './atomic-write.ts'

type Files = Record<string, string>
const FILES: Files = {
  'folder/deep/x.txt': 'x',
  'folder/y.txt': 'y',
  'note.md': '# note\n\nText',
  'other/z.txt': 'z',
}

let fixture: StoreFixture
let script: string
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  script = await buildProcessScript('changing-process.ts', fixture.path('script'))
  projectId = (await fixture.open()).projectId
  for (const [name, text] of Object.entries(FILES)) {
    await mkdir(path.dirname(fixture.path('work', name)), { recursive: true })
    await writeFile(fixture.path('work', name), text)
  }
})
afterAll(() => fixture.remove())

/** Makes the change in a copy of the project, killed on the way, and answers what the next open finds. */
async function filesAfterKill(folder: string, [name, request]: FileChange, beforeChange: number) {
  // Fails when the folder exists, so two rows of the table can't use the same kind of change: the
  // folder is named after it and the count.
  await mkdir(folder)
  const root = path.join(folder, 'work')
  for (const part of ['work', 'user-data'])
    await cp(fixture.path(part), path.join(folder, part), { recursive: true })
  // Paths in the table are relative to the project.
  const inFolder = JSON.stringify([name, request]).replaceAll('"/', `"${root}/`)
  const registry = path.join(folder, 'user-data', 'project-store', 'projects.json')
  // The copied registry still names the fixture's folder. Without this the project's id would lead
  // to the shared original instead of the copy.
  await writeFile(registry, (await readFile(registry, 'utf8')).replaceAll(fixture.path('work'), root))
  const child = spawn(process.execPath, [script, folder, inFolder, String(beforeChange)], {
    env: { HOME: folder, PATH: process.env.PATH },
    stdio: 'inherit',
  })
  const [code, signal] = await once(child, 'close')
  // A killed child has a signal and a null code, one that finished has code 0 and no signal. A
  // crash of the script itself fails here.
  expect(signal ?? code).toBe(signal ? 'SIGKILL' : 0)
  // A known project is opened by reading its record, any other as a folder.
  const store = new ProjectStore(new GlobalRoot(path.join(folder, 'user-data', 'project-store')))
  // Even counts open by id and odd ones by folder, so a batch of four tries both ways twice.
  await (beforeChange % 2 === 0 ? store.readWorkspace(projectId) : store.openProject(root))
  return { files: await readFiles(root), wasKilled: signal !== null }
}

/**
 * Leftovers named by `unfinishedPathFor` are not skipped, so one that the reopening failed to
 * remove matches no state.
 */
async function readFiles(root: string): Promise<Files> {
  const files: Files = {}
  for (const name of await readdir(root, { recursive: true })) {
    // A document's save may leave a hidden file, which goes when the folder is listed some minutes later.
    if (name.startsWith('.corvana') || temporaryFileOwner(name) !== undefined) continue
    const entry = await stat(path.join(root, name))
    // An empty folder is listed with a slash at its end, such as `folder/`, so that a forgotten
    // one shows up as a difference.
    if (entry.isFile()) files[name] = await readFile(path.join(root, name), 'utf8')
    else if ((await readdir(path.join(root, name))).length === 0) files[`${name}/`] = ''
  }
  return files
}

const without = (...names: string[]) =>
  Object.fromEntries(Object.entries(FILES).filter(([name]) => !names.some(gone => name.startsWith(gone))))
const movedFolder = { 'other/folder/deep/x.txt': 'x', 'other/folder/y.txt': 'y' }

it.each<[change: FileChange, ...states: Files[]]>([
  [
    ['createWorkspaceEntry', { directoryPath: '/folder', fileType: 'document', kind: 'file', name: 'New' }],
    { ...FILES, 'folder/New.md': '# New\n' },
  ],
  [
    ['renameWorkspaceEntry', { entryPath: '/note.md', name: 'Note.md' }],
    { ...without('note.md'), 'Note.md': '# note\n\nText' },
  ],
  [
    ['renameWorkspaceDocument', { entryPath: '/note.md', title: 'Plan' }],
    { ...without('note.md'), 'Plan.md': '# note\n\nText' },
    { ...without('note.md'), 'Plan.md': '# Plan\n\nText' },
  ],
  [
    ['moveWorkspaceEntries', { entryPaths: ['/note.md', '/folder'], targetDirectoryPath: '/other' }],
    { ...without('note.md'), 'other/note.md': '# note\n\nText' },
    { ...without('note.md', 'folder'), 'other/note.md': '# note\n\nText', ...movedFolder },
  ],
  [
    ['copyWorkspaceEntry', { entryPath: '/note.md', targetDirectoryPath: '/' }],
    { ...FILES, 'note copy.md': '# note\n\nText' },
  ],
  [
    ['importWorkspaceEntries', { sourcePaths: ['/folder'], targetDirectoryPath: '/other' }],
    { ...FILES, ...movedFolder },
  ],
])('%j leaves every file whole wherever it is killed', { timeout: 120_000 }, async (change, ...states) => {
  const found = new Set<number>()
  const killBefore = async (count: number) => {
    const folder = fixture.path(`${change[0]}-${count}`)
    const { files, wasKilled } = await filesAfterKill(folder, change, count)
    // Index 0 is the untouched project, and the row's own states follow from 1.
    const state = [FILES, ...states].findIndex(
      one => JSON.stringify(sorted(one)) === JSON.stringify(sorted(files)),
    )
    if (state === -1) expect(files, `killed before change ${count}`).toEqual(states.at(-1))
    found.add(state)
    return wasKilled
  }
  let count = 1
  // If a change had six steps, counts 1 to 4 would all be killed, and 7 and 8 of the next batch
  // would finish, which ends the loop.
  while ((await Promise.all([0, 1, 2, 3].map(next => killBefore(count + next)))).every(Boolean)) count += 4
  // Every state that the change passes through has been seen, so that the kills did fall into its middle.
  expect(found.size).toBe(states.length + 1)
})

/**
 * Folder listings come in no fixed order, and `JSON.stringify` keeps the order of the keys.
 */
function sorted(files: Files): [string, string][] {
  return Object.entries(files).sort(([a], [b]) => (a < b ? -1 : 1))
}
