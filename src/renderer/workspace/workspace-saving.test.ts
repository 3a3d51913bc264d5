/*
 * Checks when and in which order changed workspaces reach `saveWorkspace`, with the store and the
 * saving code running for real over a mocked `ipc`. A test opens a project, changes it through the
 * store and reads the writes back as strings such as `a: One,Two`. The change itself sets off the
 * save, because the saving module subscribes to the store when it is imported. Unsaved projects,
 * timers and the time of the last write live in that module and outlast a test, so they are
 * flushed before the next one.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent, sendWindowEvent } from '../base/window-events.ts'

/** The records that reached the main process, in their order. */
const main = vi.hoisted(() => ({
  isDiskFull: false,
  /** What the page has said when it was asked whether it may go. */
  mayGo: [] as boolean[],
  /** A refusal takes until then. */
  refusal: Promise.resolve(),
  writes: [] as { projectId: string; titles: string }[],
}))

vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      canvasStorage: {
        saveWorkspace: async ({
          projectId,
          workspace,
        }: {
          projectId: string
          workspace: WorkspaceRecord
        }) => {
          if (main.isDiskFull) {
            // While `refusal` is pending the write stays under way, so a test can let other things
            // happen before it fails.
            await main.refusal
            throw new Error('The disk is full.')
          }
          main.writes.push({ projectId, titles: workspace.tabs!.map(tab => tab.title).join() })
        },
      },
      window: { hasSaved: async ({ canGo }: { canGo: boolean }) => void main.mayGo.push(canGo) },
    },
  },
}))

const { guardUnsavedWorkspace, runInSaveChain, unsavedWorkspace, workspaceSaved } = await import(
  './workspace-saving.ts'
)
const { saveBeforeLeaving } = await import('./leaving.ts')
const { dispatchTitleDraftEvent } = await import('./title-drafts.ts')
const {
  getWorkspace,
  setGroupExpanded,
  showWorkspace,
  takeOverRecord,
  updateWorkspace,
  workspaceFromRecord,
} = await import('./workspace-store.ts')

const record = (...titles: string[]): WorkspaceRecord => {
  const tabs = titles.map((title): WorkspaceTab => ({ id: title, kind: 'document', title }))
  return { activeTabId: null, layout: {}, schemaVersion: 1, tabs }
}
/**
 * Showing a project only sets the store and marks nothing as unsaved, so opening one causes no
 * write.
 */
const open = (projectId: string, ...titles: string[]) =>
  showWorkspace(workspaceFromRecord(projectId, `/${projectId}`, record(...titles)))
const add = (title: string) =>
  updateWorkspace(getWorkspace()!.projectId, ({ tabs }) => ({
    tabs: [...tabs, { id: title, kind: 'document', title }],
  }))
const written = () => main.writes.map(({ projectId, titles }) => `${projectId}: ${titles}`)

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  main.isDiskFull = false
  // The disk has to have room before this, or what an earlier test left unsaved would stay noted.
  // The list is emptied only afterwards, as this flush may write to it.
  await workspaceSaved()
  main.writes = []
})

it('saves a change that nobody asked to save, and many of them in few writes', async () => {
  open('a')
  add('0')
  await vi.waitFor(() => expect(written()).toEqual(['a: 0']))
  for (let count = 1; count <= 20; count++) {
    // The first of these sets a timer for 200 ms after the last write. Those that follow find a
    // save already due by then and add no timer, so one write can carry many titles.
    add(String(count))
    await new Promise(resolve => setTimeout(resolve, 1))
  }
  await vi.waitFor(() => expect(written().at(-1)).toMatch(/,20$/))
  expect(main.writes.length).toBeLessThan(5)
})

it('stores a title as it is typed, and the old one when the user gives it up', async () => {
  open('a', 'Note')
  const target = { id: 'Note', kind: 'tab' as const }
  dispatchTitleDraftEvent('corvana:workspace-title-draft', { target, title: 'Spring pl' })
  // While somebody types, a second passes between two writes.
  await vi.waitFor(() => expect(written()).toEqual(['a: Spring pl']), 3000)
  dispatchTitleDraftEvent('corvana:workspace-title-cancel', { target })
  // Only projects marked as unsaved are written, so the old title on disk also shows that giving
  // up the draft marked the project again.
  await workspaceSaved()
  expect([written().at(-1), getWorkspace()?.tabs[0]?.title]).toEqual(['a: Note', 'Note'])
})

it('writes nothing for what was only read, or is not stored', async () => {
  open('a', 'Note')
  setGroupExpanded('a', 'g', true)
  // Stored fields are compared by identity: the same `tabs` array counts as no change, and
  // `pinnedOpen` isn't a stored field.
  updateWorkspace('a', ({ pinnedOpen, tabs }) => ({ pinnedOpen: !pinnedOpen, tabs }))
  const before = getWorkspace()!
  takeOverRecord(before, record('Note', 'From elsewhere'))
  expect(getWorkspace()).toMatchObject({ pinnedOpen: false, tabs: [{}, { title: 'From elsewhere' }] })
  open('b')
  await workspaceSaved()
  expect(written()).toEqual([])

  // What was read before a change is older than the change.
  open('a', 'Note')
  const read = getWorkspace()!
  add('New')
  // `add` made a new `tabs` array, so the lists no longer match those of `read` and the record is
  // ignored.
  takeOverRecord(read, record('Note'))
  await workspaceSaved()
  expect(written()).toEqual(['a: Note,New'])
})

it('writes the last change of a project that was left, after the steps before it', async () => {
  open('a')
  const step = runInSaveChain(async () => {
    await new Promise(resolve => setTimeout(resolve, 5))
    main.writes.push({ projectId: 'a', titles: 'step' })
  })
  add('One')
  // From here on the store no longer holds `a`, so the save falls back on the copy noted with the
  // last change.
  open('b')
  await workspaceSaved()
  await step
  expect(written()).toEqual(['a: step', 'a: One'])
})

it('sends what waits when the window closes, and asks when the disk refused it', async () => {
  const stop = guardUnsavedWorkspace()
  open('a')
  add('One')
  window.dispatchEvent(new Event('pagehide'))
  // The save timer can't fire within a microtask, so the write comes from `pagehide` itself, which
  // doesn't wait for the queue.
  await Promise.resolve()
  expect(written()).toEqual(['a: One'])

  // `dispatchEvent` answers false once a listener has called `preventDefault`, which works on
  // cancelable events only.
  const isAskedToStay = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  main.isDiskFull = true
  add('Two')
  // This resolves although the write fails: the error is caught, the project noted again and the
  // failure remembered for `beforeunload`.
  await workspaceSaved()
  expect(isAskedToStay()).toBe(true)
  expect(unsavedWorkspace('a')?.tabs).toHaveLength(2)
  main.isDiskFull = false
  add('Three')
  await vi.waitFor(() => expect(written().at(-1)).toBe('a: One,Two,Three'))
  expect(isAskedToStay()).toBe(false)
  stop()
})

it('lets the page go behind a change when the disk has taken it, and not when that is still to be seen', async () => {
  const stops = [guardUnsavedWorkspace(), saveBeforeLeaving()]
  // The array is read when the test ends, so the listener pushed to it further down is removed as
  // well.
  onTestFinished(() => stops.forEach(stop => void stop()))
  const leave = () =>
    window.dispatchEvent(Object.assign(new Event('beforeunload', { cancelable: true }), { isTrusted: true }))
  open('a')
  await workspaceSaved()
  expect(leave()).toBe(true)
  main.isDiskFull = true
  add('One')
  expect(leave()).toBe(false)
  await vi.waitFor(() => expect(main.mayGo).toEqual([false]))
  // There is room again.
  main.isDiskFull = false
  expect(leave()).toBe(false)
  await vi.waitFor(() => expect(main.mayGo).toEqual([false, true]))

  // A save begins something that changes a Task in the end.
  let begun: Promise<void> | undefined
  stops.push(
    onWindowEvent('corvana:workspace-tab-flush-request', ({ flushes }) => {
      // The first flush returns before its change is made, and only a later one waits for it. One
      // round of flushes would therefore let the page go without `Renamed`.
      flushes.push(async () => {
        if (begun) await begun
        else begun = new Promise(resolve => setTimeout(resolve, 20)).then(() => void add('Renamed'))
      })
    }),
  )
  add('Two')
  leave()
  await vi.waitFor(() => expect(main.mayGo).toEqual([false, true, true]))
  expect(written().at(-1)).toBe('a: One,Two,Renamed')
})

it('saves what the disk refused as soon as it takes it again', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  open('a')
  main.isDiskFull = true
  add('One')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(written()).toEqual([])
  main.isDiskFull = false
  // A failed save is tried again after 15 seconds, so 20 seconds hold at least one more attempt
  // without any new change.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(written()).toEqual(['a: One'])
})

it('saves again when the folder is back before a write that missed it has failed', async () => {
  open('a')
  main.isDiskFull = true
  let refuse = () => {}
  main.refusal = new Promise(resolve => {
    refuse = resolve
  })
  add('One')
  const missed = workspaceSaved()
  // Lets the queued write start and meet the full disk. Otherwise it would find room after the
  // next line and never fail.
  await new Promise(resolve => setTimeout(resolve))
  main.isDiskFull = false
  // This queues a step behind the write that is still waiting. The step looks for a failure only
  // when its turn comes, after `refuse` has caused one.
  sendWindowEvent('corvana:workspace-sync', { refreshes: [], requiresFullRefresh: true, rootPath: '/a' })
  refuse()
  await missed
  // `waitFor` gives up after a second by default, long before the 15-second retry, so the write
  // has to come from the sync event.
  await vi.waitFor(() => expect(written()).toEqual(['a: One']))
})
