/*
 * Checks how projects are opened and saved, and what happens to the Tasks in them, against a main
 * process kept in memory. The ipc mock reads and writes the shared `main` object: a test prepares
 * records there, acts through the renderer's functions, then compares what the store shows with
 * what was stored. Promises placed in `main` hold a call back, and `failSaves` makes saves throw.
 * That object outlives a single test, so beforeEach lets earlier saves finish before it puts in
 * fresh records and closes the open project.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'

/** The main process as these tests need it: records by project, and calls that can be held back or made to fail. */
const main = vi.hoisted(() => ({
  records: new Map<string, unknown>(),
  notes: new Map<string, unknown>(),
  currentFolder: null as string | null,
  failSaves: false,
  reads: new Map<string, Promise<void>>(),
  saving: undefined as Promise<void> | undefined,
  switching: undefined as Promise<void> | undefined,
}))

vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      canvasStorage: {
        // A project without an entry in `reads` is answered at once, one with a pending promise
        // waits, and a rejected promise makes the read itself fail. An id without a record gives
        // null, which is how the tests ask for a project that doesn't exist.
        readWorkspace: async ({ projectId }: { projectId: string }) => {
          await main.reads.get(projectId)
          return main.records.get(projectId) ?? null
        },
        // The wait comes before the check of `failSaves`, so a save that is held back fails or
        // succeeds by what the flag says when it is released.
        saveWorkspace: async ({ projectId, workspace }: { projectId: string; workspace: unknown }) => {
          await main.saving
          if (main.failSaves) throw new Error('The disk is full.')
          // The clone keeps the record as it was at the moment of saving. Without it, a later
          // change to the same object in the renderer would look as if it had been saved.
          main.records.set(projectId, structuredClone(workspace))
        },
        readTabData: async ({ tabId }: { tabId: string }) => {
          const data = main.notes.get(tabId)
          return data === undefined ? null : { data }
        },
        saveTabData: async ({ data, tabId }: { data: unknown; tabId: string }) => {
          main.notes.set(tabId, data)
        },
      },
      workspace: {
        // Notes the folder before it waits. A test can thus see that a switch has reached the main
        // process while that switch is still unfinished.
        setCurrentWorkspace: async ({ rootPath }: { rootPath: string | null }) => {
          main.currentFolder = rootPath
          await main.switching
        },
      },
    },
  },
}))

const { deleteTaskGroup } = await import('../tasks/archive-tasks.ts')
const { closeTask } = await import('../tasks/close-task.ts')
const { createWorkspaceTab, duplicateTask } = await import('../tasks/create-task.ts')
const { createTaskGroup } = await import('../tasks/group-tasks.ts')
const { openAndShowWorkspace } = await import('../workspace/open-project.ts')
const { followDeletedEntries, followMovedEntry } = await import('../files/project-files.ts')
const { renameTarget } = await import('../files/rename-target.ts')
const { reopenNewestDraft, restorableDrafts } = await import('../tasks/reopen-task.ts')
const { recordTitleDraft } = await import('../workspace/title-drafts.ts')
const { workspaceSaved } = await import('../workspace/workspace-saving.ts')
const { getWorkspace, notedWorkspace, showWorkspace, updateWorkspace } = await import(
  '../workspace/workspace-store.ts'
)

const record = (tabs: WorkspaceTab[] = []): WorkspaceRecord => ({
  schemaVersion: 1,
  activeTabId: null,
  layout: {},
  tabs,
})
const stored = (projectId: string) => main.records.get(projectId) as WorkspaceRecord
const open = (projectId: string) => openAndShowWorkspace({ projectId, rootPath: `/${projectId}` })
const titles = () => getWorkspace()?.tabs.map(tab => tab.title)

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.stubGlobal('browser', { create: async () => undefined })
  main.failSaves = false
  // Failing and waiting are turned off first, so that the saves awaited next can end. Replacing
  // the records before that would let a late save of the previous test write into the new ones.
  main.saving = undefined
  await workspaceSaved()
  main.records = new Map([
    ['a', record()],
    ['b', record([{ id: 'note', kind: 'document', title: 'Note' }])],
  ])
  main.reads.clear()
  main.switching = undefined
  showWorkspace(null)
})

describe('switching projects', () => {
  it('ends with the last choice, also when the first one is slow', async () => {
    let answer = () => {}
    main.reads.set(
      'a',
      new Promise(resolve => {
        answer = resolve
      }),
    )
    // Not awaited: this one hangs in its read while 'b' opens completely. Once answered, it has to
    // notice that it is no longer wanted and must change neither the store nor the folder.
    const first = open('a')
    await open('b')
    answer()
    await first
    expect(getWorkspace()?.projectId).toBe('b')
    expect(main.currentFolder).toBe('/b')
  })

  it('stays with the open project, here and in the main process, when the wanted one can’t be read', async () => {
    await open('b')
    main.reads.set('a', Promise.reject(new Error('gone')))
    await expect(open('a')).rejects.toThrow('unavailable')
    expect(getWorkspace()?.projectId).toBe('b')
    expect(main.currentFolder).toBe('/b')
  })

  it('leaves no half of a switch behind when the next choice fails', async () => {
    await open('b')
    let answer = () => {}
    main.switching = new Promise(resolve => {
      answer = resolve
    })
    const first = open('a')
    // Waits until the switch to 'a' has told the main process its folder and is held there.
    // Starting the second choice earlier would test a switch that had not yet changed anything.
    await vi.waitFor(() => expect(main.currentFolder).toBe('/a'))
    // No record has this id, so the read gives null and the opening fails. By then 'a' has been
    // overtaken, which is why both sides must be back at 'b', the last project that was fully
    // open.
    const second = open('gone')
    answer()
    await first
    await expect(second).rejects.toThrow('unavailable')
    expect(getWorkspace()?.projectId).toBe('b')
    expect(main.currentFolder).toBe('/b')
  })

  it('leaves one whose disk doesn’t answer, and comes back to it as it was', async () => {
    vi.useFakeTimers()
    let answer = () => {}
    main.saving = new Promise(resolve => {
      answer = resolve
    })
    // The held save never ends by itself here, so an opening has to give up waiting for it. Ten
    // seconds of faked time are enough for that, and the test doesn't really wait.
    const openSlowly = async (projectId: string) => {
      const opened = open(projectId)
      await vi.advanceTimersByTimeAsync(10_000)
      await opened
    }
    await openSlowly('a')
    // This width exists in memory alone, as no save can get through. Finding it after the way to
    // 'b' and back shows that the unsaved state was kept and not read anew from the record.
    updateWorkspace('a', () => ({ layout: { width: 300 } }))
    await openSlowly('b')
    expect(getWorkspace()?.projectId).toBe('b')
    await openSlowly('a')
    expect(getWorkspace()?.layout).toEqual({ width: 300 })
    vi.useRealTimers()
    // Saves already waiting hold this very promise, and clearing `main.saving` for the next test
    // would not release them.
    answer()
  })

  it('takes along what could not be saved before', async () => {
    await open('a')
    main.failSaves = true
    await createWorkspaceTab('canvas', undefined, { title: 'Sketch' })
    await open('b')
    await open('a')
    expect(titles()).toEqual(['Sketch'])
    await open('b')
    // Saves work again while 'b' is on screen, so opening 'a' has to bring its kept Sketch into
    // the store. The record of 'b' must not receive any of it.
    main.failSaves = false
    await open('a')
    expect(stored('a').tabs).toMatchObject([{ title: 'Sketch' }])
    expect(titles()).toEqual(['Sketch'])
    expect(stored('b').tabs).toMatchObject([{ title: 'Note' }])
  })
})

it('numbers new Tasks by their kind and keeps one from another project out', async () => {
  await open('a')
  // Chats count among themselves: the document in third place doesn't use up a number, so the
  // fourth Task is New Chat 3. Documents share one plain title and differ by id.
  for (const kind of ['agent', 'agent', 'document', 'agent', 'document'] as const)
    await createWorkspaceTab(kind)
  expect(titles()).toEqual(['New Chat 1', 'New Chat 2', 'Untitled', 'New Chat 3', 'Untitled'])
  expect(new Set(getWorkspace()!.tabs.map(tab => tab.id)).size).toBe(5)

  // Started in 'a' but finished after 'b' is open. It must not land in the project that happens to
  // be on screen, so 'b' keeps its single Note.
  const slow = createWorkspaceTab('document', undefined, { initialTabData: '# Late' })
  await open('b')
  await slow
  expect(titles()).not.toContain('Late')
  expect(stored('b').tabs).toHaveLength(1)
})

it('keeps Tasks apart that are made at once', async () => {
  await open('a')
  const texts = ['# One', '# Two', '# Three']
  const made = texts.map(initialTabData => createWorkspaceTab('document', undefined, { initialTabData }))
  // Notes are stored by Task id, so two Tasks with the same id would overwrite each other and the
  // texts would no longer match in order.
  const notes = (await Promise.all(made)).map(tab => main.notes.get(tab!.id))
  expect(notes).toEqual(texts)
})

it('lets a closed Task find its file where it is by now, and forgets one whose file was deleted', async () => {
  await open('a')
  const note = await createWorkspaceTab('document', undefined, { filePath: '/a/drafts/Plan.md' })
  await closeTask(note!.id)
  // The folder moves, not the file: /a/drafts/Plan.md has to become /a/done/Plan.md in a Task that
  // is closed at that time.
  followMovedEntry('a', '/a/drafts', '/a/done')
  await reopenNewestDraft()
  expect(getWorkspace()!.tabs).toMatchObject([{ filePath: '/a/done/Plan.md', id: note!.id }])
  await closeTask(note!.id)
  await followDeletedEntries('a', ['/a/done'])
  expect(restorableDrafts(getWorkspace()!)).toEqual([])
  // With its last draft gone, the record loses the whole property and keeps no empty list.
  expect(stored('a')).not.toHaveProperty('closedDrafts')

  const group = await createTaskGroup()
  for (const name of ['Old', 'New']) {
    await createWorkspaceTab('document', group!.id, { filePath: `/a/${name}.md`, title: name })
  }
  // Both Tasks close together with their group. Deleting the file of one must leave the other
  // restorable.
  await deleteTaskGroup(group!.id)
  await followDeletedEntries('a', ['/a/Old.md'])
  await reopenNewestDraft()
  expect(getWorkspace()!.tabs).toMatchObject([{ title: 'New' }])
})

it('saves the Tasks even when one of them holds what the store refuses', async () => {
  await open('b')
  // One bad address must cost that field alone, not the Task holding it or the save of the whole
  // project.
  updateWorkspace('b', ({ tabs }) => ({ tabs: tabs.map(tab => ({ ...tab, faviconUrl: 'no address' })) }))
  await createWorkspaceTab('browser')
  expect(stored('b').tabs).toHaveLength(2)
  expect(stored('b').tabs![0]).not.toHaveProperty('faviconUrl')
})

it('saves what a Task tells of itself every five seconds at most, and whatever the user does at once', async () => {
  await open('b')
  vi.useFakeTimers()
  try {
    const title = () => stored('b').tabs![0]!.title
    const retitle = (to: string, changes?: typeof notedWorkspace) =>
      updateWorkspace('b', ({ tabs }) => ({ tabs: tabs.map(tab => ({ ...tab, title: to })) }), changes)
    // Ten minutes pass first, so that no earlier save is recent enough to hold back 'First'.
    await vi.advanceTimersByTimeAsync(600_000)
    retitle('First', notedWorkspace)
    await vi.advanceTimersByTimeAsync(1)
    expect(title()).toBe('First')
    retitle('Second', notedWorkspace)
    // 'Second' comes about 1 ms after a save, so 4.9 seconds later it still waits. Another 200 ms
    // make 5.1 seconds, which is past the limit.
    await vi.advanceTimersByTimeAsync(4900)
    expect(title()).toBe('First')
    await vi.advanceTimersByTimeAsync(200)
    expect(title()).toBe('Second')
    retitle('Third', notedWorkspace)
    // Without `notedWorkspace` the change counts as the user's own. It doesn't wait for the five
    // seconds that 'Third' would need, and it is saved in its place.
    retitle('Fourth')
    await vi.advanceTimersByTimeAsync(300)
    expect(title()).toBe('Fourth')
  } finally {
    // Belongs in `finally`: after a failed expectation, faked timers would stay on and could stall
    // the tests that follow.
    vi.useRealTimers()
  }
})

it('gives a Task the typed title without its blanks, also in a closed note, and ignores an empty one', async () => {
  await open('b')
  main.notes.set('note', '# Note\n\nText\n')
  await renameTarget({ target: { kind: 'tab', id: 'note' }, title: ' Plan ' })
  await renameTarget({ target: { kind: 'tab', id: 'note' }, title: '  ' })
  expect(stored('b').tabs![0]!.title).toBe('Plan')
  expect(main.notes.get('note')).toBe('# Plan\n\nText\n')
  // What is typed into a note becomes its title a moment later.
  recordTitleDraft({ kind: 'tab', id: 'note' }, 'Plan B')
  // The draft has not reached the record yet, where the title is still Plan. The copy must take
  // the newer Plan B, both for its own title and for the heading in its text.
  const copy = await duplicateTask('note')
  expect([copy?.title, main.notes.get(copy!.id)]).toEqual(['Plan B copy', '# Plan B copy\n\nText\n'])
})

it('writes the new title into a closed table and into its copy, which would bring the old one back', async () => {
  // A table carries its title twice, in the Task and inside its document, and both have to change
  // together.
  main.records.set('tables', record([{ id: 'costs', kind: 'multi-table', title: 'Costs' }]))
  await open('tables')
  main.notes.set('costs', { document: { rows: [], title: 'Costs' } })
  await renameTarget({ target: { kind: 'tab', id: 'costs' }, title: 'Prices' })
  expect(main.notes.get('costs')).toEqual({ document: { rows: [], title: 'Prices' } })
  const copy = await duplicateTask('costs')
  expect(main.notes.get(copy!.id)).toEqual({ document: { rows: [], title: 'Prices copy' } })
})
