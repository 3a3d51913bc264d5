/*
 * Checks the project's files from both sides: calls go to the main process through the RPC client
 * of the page, and the outcome is read from the disk or from what the page is told. One
 * application and one folder serve all tests, so their order matters: Plan.md, left by the second
 * test, is expected by the third. The variables at the top hold the current application, page,
 * folder and clients; follow sets them together, and has to run again after a restart.
 */
import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { RouterClient } from '@orpc/server'
import type { Page } from 'playwright-core'
import { beforeEach, expect, test, vi } from 'vitest'
import type { RpcRouter } from '../src/main/rpc/rpc-router.ts'
import type { WorkspaceSyncEvent } from '../src/shared/workspace-tree.ts'
import type { Application } from './support/application.ts'
import { takeRpcPort } from './support/rpc-client.ts'
import { type Opened, shareApplication } from './support/shared-application.ts'

const shared = shareApplication()
let application: Application
let page: Page
let files: RouterClient<RpcRouter>['workspace']
let projects: RouterClient<RpcRouter>['canvasStorage']
let rootPath: string
// One project serves all tests.
beforeEach(async () => {
  // Opens the application for the first test, and again should an earlier one have left it
  // stopped.
  if (!application?.isRunning) await follow(await shared.open())
})

/**
 * Replaces all shared variables at once, as clients taken from an earlier page do not outlive it.
 * The check at the end makes sure that the application has the expected folder open.
 */
async function follow(opened: Opened): Promise<void> {
  ;({ application, folder: rootPath, page } = opened)
  const client = await takeRpcPort(page)
  files = client.workspace
  projects = client.canvasStorage
  expect(await files.getCurrentWorkspace()).toEqual({ rootPath })
}

const at = (name: string) => path.join(rootPath, name)
/**
 * Leaves out names with a leading dot, such as the application's own folder.
 */
const visible = (name = '') => readdirSync(at(name)).filter(entry => !entry.startsWith('.'))

/** What the page is told. `names` are those in the project's folder; without them the page has to read it again. */
interface Heard {
  at: number
  names?: string
}

test('the page hears of changes by other programs, and only once for many', async () => {
  await page.evaluate(root => {
    const scope = window as unknown as { heard: Heard[] }
    scope.heard = []
    window.addEventListener('corvana:workspace-sync', event => {
      const { refreshes, requiresFullRefresh } = (event as CustomEvent<WorkspaceSyncEvent>).detail
      const listing = refreshes.find(({ directoryPath }) => directoryPath === root)
      // Undefined stands for an event that names no entries and asks for a full reading. An event
      // that does not list the project's folder gives an empty string.
      const names = requiresFullRefresh
        ? undefined
        : (listing?.children ?? []).map(child => child.name).join()
      scope.heard.push({ at: Date.now(), names })
    })
  }, rootPath)
  const heard = () => page.evaluate(() => (window as unknown as { heard: Heard[] }).heard)
  const timeOfHearing = async (names: string) => {
    // A call for a full reading counts as being told of any names, because the page then finds
    // them itself.
    const isTold = (event: Heard) => event.names === undefined || event.names === names
    await vi.waitFor(async () => expect((await heard()).some(isTold)).toBe(true), 10_000)
    return (await heard()).find(isTold)!.at
  }

  // The watch may still be on its way when the page shows, so the first change is only to see that it has begun.
  await vi.waitFor(async () => {
    writeFileSync(at('first.md'), '')
    expect(await heard()).not.toEqual([])
  }, 10_000)
  // Lets late events of the first file arrive before the list is emptied; otherwise they would be
  // counted for the changes that follow.
  await sleep(1000)
  await page.evaluate(() => (window as unknown as { heard: Heard[] }).heard.splice(0))
  const written = Date.now()
  writeFileSync(at('other.md'), '')
  expect((await timeOfHearing('first.md,other.md')) - written).toBeLessThan(1000)

  // The Markdown files are removed last, so a listing with 'many' alone can come only after all
  // 10,000 files were made. The limit of 20 events below shows that the changes were gathered.
  await promisify(execFile)('sh', ['-c', 'mkdir many; cd many; seq 10000 | xargs touch; rm ../*.md'], {
    cwd: rootPath,
  })
  await timeOfHearing('many')
  expect((await heard()).length).toBeLessThan(20)
  const { children } = await files.readWorkspaceDirectory({ directoryPath: at('many'), rootPath })
  expect(children).toHaveLength(10_000)
  rmSync(at('many'), { recursive: true })
})

test('files are created, renamed, moved and thrown away', async () => {
  const shownBoxes = () =>
    application.main(({ dialog }) => {
      const scope = globalThis as unknown as { boxes?: string[] }
      scope.boxes ??= []
      dialog.showMessageBox = async (...values: unknown[]) => {
        scope.boxes!.push((values.at(-1) as { message: string }).message)
        return { checkboxChecked: false, response: 0 }
      }
      return scope.boxes
    })
  // Has to come before the first action that may show a box.
  await shownBoxes()
  const create = (directoryPath: string, name: string) =>
    files.createWorkspaceEntry({ directoryPath, fileType: 'document', kind: 'file', name, rootPath })
  mkdirSync(at('notes'))
  expect(await create(rootPath, 'Caf\u00e9')).toMatchObject({ name: 'Caf\u00e9.md', status: 'completed' })
  // The same word in capitals, with the accent as a separate character. It still counts as taken,
  // so names are compared without regard to case or Unicode form.
  expect(await create(rootPath, 'CAFE\u0301')).toMatchObject({ conflict: { existingName: 'Caf\u00e9.md' } })
  await expect(create(rootPath, 'a/b')).rejects.toThrow('File or folder name is invalid.')

  await files.renameWorkspaceDocument({ entryPath: at('Caf\u00e9.md'), rootPath, title: 'Plan' })
  expect(await files.readWorkspaceDocument({ filePath: at('Plan.md') })).toMatchObject({
    content: '# Plan\n',
    title: 'Plan',
  })
  // Creates plan.md, which differs from Plan.md by its case alone, and that is enough to stop the
  // move.
  await create(at('notes'), 'plan')
  const move = { entryPaths: [at('Plan.md')], rootPath, targetDirectoryPath: at('notes') }
  expect(await files.moveWorkspaceEntries(move)).toEqual({ reason: 'name-conflict', status: 'cancelled' })
  expect(await shownBoxes()).toEqual(['"plan.md" already exists in the destination.'])
  await expect(
    files.moveWorkspaceEntry({ entryPath: at('notes'), rootPath, targetDirectoryPath: at('notes') }),
  ).rejects.toThrow('A folder cannot be moved into itself or one of its children.')

  // A file where the Trash folder belongs makes the move to the Trash fail. The entry must then
  // stay where it is and not be deleted for good; once the file is gone, the same call succeeds.
  const trash = path.join(application.home, '.local/share/Trash')
  mkdirSync(path.dirname(trash), { recursive: true })
  writeFileSync(trash, 'no folder')
  const remove = () => files.deleteWorkspaceEntry({ entryPath: at('notes'), rootPath })
  await expect(remove()).rejects.toThrow('"notes" could not be moved to the Trash, so it was not deleted.')
  expect(visible()).toEqual(['Plan.md', 'notes'])
  rmSync(trash)
  await remove()
  expect(visible()).toEqual(['Plan.md'])
  expect(readFileSync(path.join(trash, 'files/notes/plan.md'), 'utf8')).toBe('# plan\n')
})

test('files are read and written inside the project, and nowhere else', async () => {
  const filePath = at('docs/a.txt')
  mkdirSync(at('docs'))
  await files.writeWorkspaceFile({ content: 'one', filePath })
  await expect(
    files.writeWorkspaceFile({ content: 'two', filePath, refuseExisting: true }),
  ).rejects.toMatchObject({
    code: 'CONFLICT',
    message: 'A file named "a.txt" already exists. Pass overwrite to replace it, or choose another name.',
  })
  expect(await files.readWorkspaceFile({ filePath })).toEqual({ content: 'one' })
  const outside = path.join(application.home, 'x.txt')
  await expect(files.writeWorkspaceFile({ content: '', filePath: outside })).rejects.toThrow(
    'The file is outside the current workspace.',
  )
  await expect(files.readWorkspaceFile({ filePath: at('docs/b.txt') })).rejects.toThrow(
    'This file or folder is no longer available.',
  )
  const contained = (path: string) => files.isWorkspaceFilePathContained({ filePath: path })
  // The three answers tell a missing file from one outside the project, though neither counts as
  // contained.
  expect([await contained(filePath), await contained(at('docs/b.txt')), await contained(outside)]).toEqual([
    { contained: true, missing: false, path: filePath },
    { contained: false, missing: true },
    { contained: false, missing: false },
  ])
  const tree = await files.readWorkspaceTree({ rootPath })
  expect(tree.children.map(child => child.name)).toEqual(['docs', 'Plan.md'])
  const index = await files.readWorkspaceFileSearchIndex({ rootPath })
  expect(index.map(file => file.path)).toEqual([filePath, at('Plan.md')])
  await expect(files.readWorkspaceTree({ rootPath: application.home })).rejects.toThrow(
    'The workspace has changed.',
  )
})

test('a text that is edited reaches the page whole, however long it is', async () => {
  // Fetches inside the page and returns the length alone, so that megabytes of text need not
  // travel back to the test.
  const read = (url = '') => page.evaluate(async address => (await (await fetch(address)).text()).length, url)
  const fileLength = 11 * 1024 * 1024
  writeFileSync(at('long.table'), 'x'.repeat(fileLength))
  const { fileUrl } = await files.getWorkspaceFilePreview({ filePath: at('long.table') })
  expect(await read(fileUrl)).toBe(fileLength)
  // The same 11 MiB get a Markdown name. As a note they are over the limit for opening, but a note
  // that is already open is still delivered, by an address to fetch from.
  renameSync(at('long.table'), at('long.md'))
  const note = { filePath: at('long.md'), mayBeFetched: true }
  await expect(files.readWorkspaceDocument({ ...note, isOpening: true })).rejects.toThrow('longer than 10 MB')
  // Grown while it was open, it is read before each save.
  expect(await read((await files.readWorkspaceDocument(note)).textUrl)).toBe(fileLength)
  rmSync(at('long.md'))

  const { id: projectId } = await projects.openProject({ rootPath })
  const task = { projectId, tabId: 'table' }
  const short = '{"words":["short"]}'
  const long = JSON.stringify({ words: ['x'.repeat(1024 * 1024)] })
  // A save has to name the revision it builds on: 0 leads to 1, a second save from 0 is refused as
  // a conflict, and one from 1 leads to 2. A reader that already knows the current revision gets
  // no text.
  expect(await projects.saveTabText({ ...task, expectedRevision: 0, text: short })).toEqual({ revision: 1 })
  expect(await projects.readTabText(task)).toEqual({ revision: 1, text: short })
  expect(await projects.readTabText({ ...task, knownRevision: 1 })).toEqual({ revision: 1 })
  await expect(projects.saveTabText({ ...task, expectedRevision: 0, text: long })).rejects.toMatchObject({
    code: 'PROJECT_CONFLICT',
  })
  await projects.saveTabText({ ...task, expectedRevision: 1, text: long })
  const stored = await projects.readTabText(task)
  // The text of over a million characters comes as an address instead of inline, as the short one
  // did.
  expect(stored).toEqual({ revision: 2, textUrl: expect.any(String) })
  expect(await read(stored?.textUrl)).toBe(long.length)
})

test('a copy that was cut off is gone once the project is opened again', async () => {
  mkdirSync(at('big'))
  for (let index = 0; index < 5000; index++) writeFileSync(at(`big/${index}`), 'text')
  // It would be done before a busy machine lets the test look.
  await application.main(() => {
    const { promises } = process.getBuiltinModule('node:fs')
    const { cp } = promises
    // The copy is really made, but its promise stays pending, so the application is held at the
    // point where the files are written and the copy is not yet finished.
    promises.cp = async (...copy) => {
      await cp(...copy)
      await new Promise(() => {})
    }
    // Makes modules that imported cp by name see the replacement as well.
    process.getBuiltinModule('node:module').syncBuiltinESMExports()
  })
  // Not awaited, since it cannot finish. The empty catch takes the error that comes when the
  // application is killed.
  files.copyWorkspaceEntry({ entryPath: at('big'), rootPath, targetDirectoryPath: rootPath }).catch(() => {})
  const unfinished = () => readdirSync(rootPath).filter(name => name.endsWith('.tmp'))
  await vi.waitFor(() => expect(unfinished()).toHaveLength(1), { interval: 5, timeout: 5000 })
  await application.kill()
  // One temporary entry is left and the final name was not given, so a half-made copy cannot be
  // mistaken for a whole one.
  expect([unfinished().length, existsSync(at('big copy'))]).toEqual([1, false])
  await follow(await shared.startAgain())
  // The cleaning is expected after the project is opened, and it runs on its own, hence the poll.
  // The source must keep all its 5000 files.
  await projects.openProject({ rootPath })
  await expect.poll(unfinished).toEqual([])
  expect(visible('big')).toHaveLength(5000)
})
