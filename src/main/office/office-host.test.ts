/*
 * Drives the real `OfficeHost` over real files, while the editors, their views and the window are
 * fakes. The editors come in through the constructor, and the module mocks replace what would need
 * Electron, a project store or an open workspace. The tests open documents, steer single answers
 * of the fake editors, and check which calls reach them and what state the host reports.
 */
import { EventEmitter } from 'node:events'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { BrowserWindow } from 'electron'
import { beforeEach, expect, it, vi } from 'vitest'
import { testFolder } from '../testing/test-folder.ts'

const home = testFolder()
const folder = () => path.join(home(), 'project')
vi.mock('electron', () => ({}))
vi.mock('../windows/window-messages.ts', () => ({ pushToWindow: vi.fn() }))
vi.mock('./office-drafts.ts', () => ({}))
// Vitest moves this mock above the code around it. `folder` is used only when the root is read, by
// which time it exists.
vi.mock('../project/current-workspace.ts', () => ({ readCurrentWorkspaceRoot: async () => folder() }))
const { OfficeHost } = await import('./office-host.ts')

let pages = 0
class FakeView {
  /**
   * An emitter, because the host listens to events of the page and a test raises one by hand.
   */
  readonly webContents = Object.assign(new EventEmitter(), {
    close: vi.fn(),
    getURL: () => '',
    id: ++pages,
    isDestroyed: () => false,
    isLoading: () => false,
  })
  setBorderRadius = vi.fn()
  setBounds = vi.fn()
  setVisible = vi.fn()
}

/**
 * By default everything succeeds. Tests change single answers with the `Once` variants, after
 * which these apply again.
 */
const api = {
  activate: vi.fn(),
  cancelQuit: vi.fn(),
  create: vi.fn(async () => new FakeView() as unknown),
  initialize: vi.fn(),
  onPathChanged: vi.fn(),
  requestClose: vi.fn(async (): Promise<boolean> => true),
  retarget: vi.fn(),
  save: vi.fn(async () => true),
  setWindow: vi.fn(),
  stop: vi.fn(),
}
const quit = vi.fn()
const task = (tabId: string) => ({ projectId: 'p', tabId })
let host: InstanceType<typeof OfficeHost>
let window: BrowserWindow & { close: ReturnType<typeof vi.fn> }
const file = (name: string) => path.join(folder(), name)

beforeEach(async () => {
  // Forgets the recorded calls but leaves the default answers in place.
  vi.clearAllMocks()
  host = new OfficeHost({ loadEditors: () => ({ api: api as never, directory: '/editors' }), quit })
  window = Object.assign(new EventEmitter(), {
    close: vi.fn(),
    contentView: { addChildView: vi.fn(), removeChildView: vi.fn() },
    getContentSize: () => [1000, 800],
    isDestroyed: () => false,
  }) as never
  await mkdir(file('plans'), { recursive: true })
  // The content is of no matter: the host goes by the name and by what lies on the disk.
  for (const name of ['a.docx', 'plans/b.xlsx']) await writeFile(file(name), 'PK')
})

it('shares one editor between Tasks of the same file, until the last one closes', async () => {
  await host.open(task('1'), file('a.docx'), window)
  await host.open(task('2'), file('a.docx'), window)
  expect(api.create).toHaveBeenCalledTimes(1)
  expect(await host.close(task('1'))).toBe(true)
  // Task 2 still shows the file, so there is nothing to ask yet.
  expect(api.requestClose).not.toHaveBeenCalled()
  expect(host.state(task('2'))).toMatchObject({ filePath: file('a.docx') })
  expect(await host.close(task('2'))).toBe(true)
  expect(api.requestClose).toHaveBeenCalledTimes(1)
})

it('closes none of several when the user keeps one', async () => {
  await host.open(task('1'), file('a.docx'), window)
  await host.open(task('2'), file('plans/b.xlsx'), window)
  // The first document agrees and the second doesn't, so the first must stay open too.
  api.requestClose.mockResolvedValueOnce(true).mockResolvedValueOnce(false)
  expect(await host.closeAll()).toBe(false)
  expect([host.state(task('1')), host.state(task('2'))]).not.toContain(null)
  // The prepared answers are used up and the default yes applies. `a.docx` lies outside `plans`
  // and stays.
  expect(await host.closePath(file('plans'))).toBe(true)
  expect(host.state(task('2'))).toBeNull()
  expect(host.state(task('1'))).not.toBeNull()
})

it('saves before a folder moves and writes to the new place afterwards', async () => {
  await host.open(task('2'), file('plans/b.xlsx'), window)
  const move = vi.fn(() => rename(file('plans'), file('old')))
  // Only the first attempt fails to save; the second one below goes through.
  api.save.mockResolvedValueOnce(false)
  await expect(host.movePath(file('plans'), file('old'), move)).rejects.toThrow(
    'Save the Office document before moving or renaming it.',
  )
  expect(move).not.toHaveBeenCalled()
  await host.movePath(file('plans'), file('old'), move)
  expect(host.state(task('2'))?.filePath).toBe(file('old/b.xlsx'))
  // Leaves out the kind and the page, so that the old and the new path remain.
  expect(api.retarget.mock.calls[0]!.slice(2)).toEqual([file('plans/b.xlsx'), file('old/b.xlsx')])
})

it('holds the quit while a document is kept, and asks again the next time', async () => {
  await host.open(task('1'), file('a.docx'), window)
  api.requestClose.mockResolvedValueOnce(false)
  expect(host.beforeQuit()).toBe(true)
  // Once when the quit is held, and once more when the document is kept.
  await vi.waitFor(() => expect(api.cancelQuit).toHaveBeenCalledTimes(2))
  expect(quit).not.toHaveBeenCalled()
  // The first round is over, so this starts a new one, which gets the default yes.
  expect(host.beforeQuit()).toBe(true)
  await vi.waitFor(() => expect(quit).toHaveBeenCalled())
  // No document is left, so the quit that follows may go on.
  expect(host.beforeQuit()).toBe(false)
})

it('keeps the window until the documents are closed, and begins the editors anew for the next one', async () => {
  host.attachWindow(window)
  await host.open(task('1'), file('a.docx'), window)
  const event = { preventDefault: vi.fn() }
  window.emit('close', event as never)
  expect(event.preventDefault).toHaveBeenCalled()
  // The fake `close` raises no further event, so the sequence ends here.
  await vi.waitFor(() => expect(window.close).toHaveBeenCalled())
  expect(api.stop).toHaveBeenCalledTimes(1)
  await host.open(task('1'), file('a.docx'), window)
  expect(api.initialize).toHaveBeenCalledTimes(2)
})

it('counts an editor as closed whose process has ended, also while it asks', async () => {
  await host.open(task('1'), file('a.docx'), window)
  const view = (await api.create.mock.results[0]!.value) as FakeView
  // This answer never comes, so only the end of the process can settle the close.
  api.requestClose.mockReturnValueOnce(new Promise(() => {}))
  const closed = host.closeAll()
  // The host listens for the end before it asks, so the event below can't come too early.
  await vi.waitFor(() => expect(api.requestClose).toHaveBeenCalled())
  view.webContents.emit('render-process-gone')
  expect(await closed).toBe(true)
})

it('gives up an editor that never comes', async () => {
  // Only the timeouts are faked; promises and file access go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  api.create.mockReturnValueOnce(new Promise(() => {}))
  // The expectation is attached before the time moves, so the rejection finds a handler.
  const opened = expect(host.open(task('1'), file('a.docx'), window)).rejects.toThrow('did not open in time')
  await vi.waitFor(() => expect(api.create).toHaveBeenCalled())
  await vi.advanceTimersByTimeAsync(15_000)
  await opened
  vi.useRealTimers()
  // The failed opening left neither an entry nor a pending opening behind.
  expect(host.beforeQuit()).toBe(false)
})

it.each([
  ['a file outside the project', '../outside.docx'],
  ['another kind of file', 'notes.txt'],
])('refuses %s', async (_, name) => {
  // The file is there in both cases, so the refusal is not for a missing one.
  await writeFile(file(name), '').catch(() => undefined)
  await expect(host.open(task('1'), file(name), window)).rejects.toThrow(/current workspace/)
  expect(api.create).not.toHaveBeenCalled()
})
