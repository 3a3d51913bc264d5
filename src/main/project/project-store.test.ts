/*
 * Runs the project store on real folders and checks both what it answers and what then lies on the
 * disk. Each test has a fixture of its own, whose clock can be set and whose store `restart()`
 * replaces. A store kept from before the restart plays a second instance on the same folder.
 * Between the calls the tests move folders and damage, delete or renew records, so what counts is
 * how the store copes with a state that it didn't leave behind.
 */
import { execFileSync } from 'node:child_process'
import { cp, mkdir, readdir, readFile, rename, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { withDraftDeleted } from '../../shared/tasks/closed-drafts.ts'
import type { ClosedDraft, WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { newTemporaryId } from '../base/atomic-write.ts'
import { StoreFixture, temporaryFilesIn, workspaceOf } from '../testing/store-fixture.ts'

let fixture: StoreFixture
beforeEach(async () => {
  fixture = await StoreFixture.create()
})
afterEach(() => fixture.remove())

const readJson = async (...segments: string[]) =>
  JSON.parse(await readFile(fixture.path(...segments), 'utf8'))

describe('identity', () => {
  it('gives a folder that is opened twice at once a single identity', async () => {
    // Both opens start before either has written an identity. Looking first and writing later
    // without a lock would give two ids.
    const opened = await Promise.all([fixture.open(), fixture.open()])
    expect(opened[0].projectId).toBe(opened[1].projectId)
    expect(await fixture.store.listProjects()).toHaveLength(1)
  })

  it('refuses a copy while the original is there, and opens it afterwards', async () => {
    const { projectId, root } = await fixture.open()
    const copy = fixture.path('copy')
    // The copy takes `.corvana` along, and with it the same project id, so the two folders differ
    // only in their paths.
    await cp(root, copy, { recursive: true })
    await expect(fixture.store.openProject(copy)).rejects.toMatchObject({
      code: 'CONFLICT',
      message: `Project identity conflict: "${copy}" is a copy of an existing project at "${root}". Open the original project or move it instead.`,
    })
    await rename(root, fixture.path('away'))
    // Something else may have taken the old place.
    await mkdir(root)
    // The old path exists again but holds no data of this project. That frees the id for the copy,
    // and the registry has to follow to the new path.
    const { manifest } = await fixture.store.openProject(copy)
    expect(manifest.projectId).toBe(projectId)
    expect(await fixture.store.getProjectWorkspacePath(projectId)).toBe(copy)
  })

  it("keeps a moved project's id and lets its Tasks' and pinned files follow", async () => {
    const { projectId, root } = await fixture.open()
    const tab = (id: string, filePath: string): WorkspaceTab => ({ filePath, id, kind: 'preview', title: id })
    // One path lies below the project's folder and one doesn't. Only the first may change with the
    // move: `notes/a.txt` is found below `moved` afterwards, while `/elsewhere/b.txt` stays as it
    // is.
    await fixture.store.saveWorkspace(
      projectId,
      workspaceOf([tab('a', path.join(root, 'notes', 'a.txt')), tab('b', '/elsewhere/b.txt')], {
        layout: {
          workspaceFilePinnedEntries: [{ kind: 'directory', name: 'notes', path: path.join(root, 'notes') }],
        },
      }),
    )
    const moved = fixture.path('moved')
    await rename(root, moved)
    const { manifest, workspace } = await fixture.store.openProject(moved)
    expect(manifest.projectId).toBe(projectId)
    expect(workspace.tabs?.map(({ filePath }) => filePath)).toEqual([
      path.join(moved, 'notes', 'a.txt'),
      '/elsewhere/b.txt',
    ])
    expect(workspace.layout).toEqual({
      workspaceFilePinnedEntries: [{ kind: 'directory', name: 'notes', path: path.join(moved, 'notes') }],
    })
  })

  it('creates nothing in place of a registered folder that is gone', async () => {
    const { root } = await fixture.open()
    await rm(root, { recursive: true })
    await expect(fixture.store.openProject(root)).rejects.toThrow(
      'This workspace folder is no longer available.',
    )
    // Creating the data directory with all its parents would bring `work` back as an empty folder,
    // and the project would seem to have lost everything.
    expect(await readdir(fixture.folder)).not.toContain('work')
  })

  it('refuses a registered folder without its data, a linked data directory and a strange one', async () => {
    const { projectId, root } = await fixture.open()
    const data = path.join(root, '.corvana')
    await rename(data, fixture.path('data'))
    await expect(fixture.store.openProject(root)).rejects.toThrow('its .corvana metadata is missing')

    await symlink(fixture.path('data'), data)
    // The link leads to this project's own intact data, so the link itself is the only reason to
    // refuse. The text read here shows later that the refused save didn't write through it.
    const before = await readFile(fixture.path('data', 'workspace.json'), 'utf8')
    await expect(fixture.store.openProject(root)).rejects.toThrow(
      `"${data}" is a symbolic link; refusing to write through it.`,
    )
    // A save doesn't pass through `openProject`, so it needs a check of its own.
    // `assertProjectLayout` looks at the entry itself, and a link to a directory is no directory
    // there.
    await expect(fixture.store.saveWorkspace(projectId, workspaceOf([]))).rejects.toThrow(
      'Corvana project state points outside the project workspace.',
    )
    expect(await readFile(fixture.path('data', 'workspace.json'), 'utf8')).toBe(before)

    await mkdir(fixture.path('strange', '.corvana'), { recursive: true })
    await writeFile(fixture.path('strange', '.corvana', 'mine.txt'), '')
    await expect(fixture.store.openProject(fixture.path('strange'))).rejects.toThrow(
      'that is not a Corvana project',
    )
  })

  it('opens a project whose very first open was killed, and removes what killed runs left', async () => {
    const data = fixture.path('work', '.corvana')
    // The clean-up decides by the id in the file's name and by the file's age, so both can be set
    // here.
    const leave = async (id: string, at = new Date()) => {
      const file = path.join(data, `project.json.1.${id}.tmp`)
      await writeFile(file, '{')
      await utimes(file, at, at)
      return path.basename(file)
    }
    // Of this machine, but of a process that isn't there.
    const leaveBehind = () => leave(newTemporaryId().replace(/-.{4}-/, '-0000-'))
    await mkdir(data, { recursive: true })
    // A temporary file alone doesn't make the directory a strange one, as `mine.txt` does in the
    // test before: the first open may have died before `project.json` was in place.
    await leaveBehind()
    const { projectId } = await fixture.open()
    expect(await temporaryFilesIn(data)).toEqual([])

    await leaveBehind()
    // Another machine may be at it, unless it has plainly given up.
    const foreign = await leave(crypto.randomUUID())
    // At 25 hours this one counts as given up, while the foreign file written just now has to
    // stay.
    await leave(crypto.randomUUID(), new Date(Date.now() - 25 * 60 * 60 * 1000))
    const own = await leave(newTemporaryId())
    // After a start, a mere read is enough to set off the clean-up; the project need not be opened
    // again.
    fixture.restart()
    await fixture.store.readWorkspace(projectId)
    // `own` carries an id of the running process, which may still be writing, so it stays beside
    // the fresh foreign one.
    expect((await temporaryFilesIn(data)).sort()).toEqual([foreign, own].sort())
  })
})

/** Saves as a window does that has read the record now: on top of what it last knew. */
async function openWindow(projectId: string): Promise<(workspace: WorkspaceRecord) => Promise<void>> {
  // Taken once, so that the window stays with its instance when `fixture.restart()` puts another
  // store in the fixture.
  const { store } = fixture
  let base = (await store.readWorkspace(projectId)) ?? undefined
  return async workspace => {
    await store.saveWorkspace(projectId, workspace, { base })
    // The base becomes what the window sent, not what was stored. Tasks that another instance
    // added are therefore missing from it, which lets the store tell a Task that this window never
    // knew from one that it closed. After a failed save the base stays as it was.
    base = workspace
  }
}

describe("Tasks' data", () => {
  it('lets only one of two saves against the same revision through', async () => {
    const { projectId } = await fixture.open()
    // Different data each time, because saving the same again would not raise the revision to 3.
    for (const count of [1, 2, 3]) await fixture.store.saveTabData(projectId, 'canvas-1', { count })
    // Both saves are under way at once. The first takes revision 3 to 4, and the second then finds
    // 4 where it expects 3. Without turns, both would see 3 and one would silently overwrite the
    // other.
    const saves = await Promise.allSettled(
      ['a', 'b'].map(name =>
        fixture.store.saveTabData(projectId, 'canvas-1', { name }, { expectedRevision: 3 }),
      ),
    )
    expect(saves).toEqual([
      { status: 'fulfilled', value: { revision: 4 } },
      {
        reason: expect.objectContaining({
          code: 'PROJECT_CONFLICT',
          message: `Tab canvas-1 in project ${projectId} changed on disk (expected revision 3, actual revision 4).`,
        }),
        status: 'rejected',
      },
    ])
    expect(await fixture.store.readTabData(projectId, 'canvas-1')).toEqual({
      data: { name: 'a' },
      revision: 4,
    })
  })

  it('keeps data that comes as text as it is, and reads it as data, too', async () => {
    const { projectId } = await fixture.open()
    const { store } = fixture
    // The line breaks and spaces must survive, and neither the inner `revision` of 7 nor the brace
    // after the escaped quote may be taken for a part of the record around the data.
    const text = '{\n  "document": { "revision": 7, "b": "\\"}" }\n}'
    await store.saveTabData(projectId, 'table', { a: 1 })
    expect(await store.readTabText(projectId, 'table')).toMatchObject({ revision: 1 })
    expect(await store.saveTabText(projectId, 'table', text, { expectedRevision: 1 })).toEqual({
      revision: 2,
    })
    // The same text again is no change, so the revision stays at 2.
    expect(await store.saveTabText(projectId, 'table', text)).toEqual({ revision: 2 })
    await expect(store.saveTabText(projectId, 'table', '{}', { expectedRevision: 1 })).rejects.toThrow()
    expect(await store.readTabText(projectId, 'table')).toEqual({
      revision: 2,
      text: Buffer.from(text),
    })
    expect(await store.readTabData(projectId, 'table')).toEqual({ data: JSON.parse(text), revision: 2 })
  })

  it('writes nothing for unchanged data, and documents only as text', async () => {
    const { projectId } = await fixture.open()
    await fixture.store.saveTabData(projectId, 'canvas-1', { a: 1 })
    // Compared as text, the manifest shows that the second save really wrote nothing. The same
    // revision in the answer alone would not prove that.
    const manifest = await readFile(fixture.path('work', '.corvana', 'project.json'), 'utf8')
    expect(await fixture.store.saveTabData(projectId, 'canvas-1', { a: 1 })).toEqual({ revision: 1 })
    expect(await readFile(fixture.path('work', '.corvana', 'project.json'), 'utf8')).toBe(manifest)

    await expect(
      fixture.store.saveTabData(projectId, 'document-1', { a: 1 }, { tabKind: 'document' }),
    ).rejects.toThrow('Document tab data must be Markdown text.')
    // Task ids become file names in `tabs`, so an id with `..` would lead out of that folder.
    await expect(fixture.store.saveTabData(projectId, '../x', {})).rejects.toThrow(
      'Invalid workspace tab id: ../x.',
    )
  })

  it('goes when the Task can no longer be reopened, and not before', async () => {
    const { projectId, root } = await fixture.open()
    const files = async () => (await readdir(path.join(root, '.corvana', 'tabs'))).sort()
    const note: WorkspaceTab = { id: 'document-1', kind: 'document', title: 'a_b' }
    const board: WorkspaceTab = { id: 'canvas-1', kind: 'canvas', title: 'Board' }
    await fixture.store.saveWorkspace(projectId, workspaceOf([note, board]))
    // A new document begins with its title as a heading, and the underscore is escaped so that
    // Markdown doesn't read it as emphasis. Revision 0 means that nothing has been saved into it
    // yet.
    expect(await fixture.store.readTabData(projectId, 'document-1', 'document')).toMatchObject({
      data: '# a\\_b\n',
      revision: 0,
    })

    const draft: ClosedDraft = {
      closedAt: fixture.time.toISOString(),
      expiresAt: new Date(fixture.time.getTime() + 1000).toISOString(),
      tab: note,
    }
    // The document leaves a draft behind and keeps its file. The canvas goes without one, so its
    // file is removed with this very save.
    await fixture.store.saveWorkspace(projectId, workspaceOf([], { closedDrafts: [draft] }))
    expect(await files()).toEqual(['document-1.md'])

    // The clock stands exactly at `expiresAt`, which already counts as expired. The draft is sent
    // along once more, so the store itself has to drop it, from the record as well as from the
    // disk.
    fixture.time = new Date(draft.expiresAt)
    await fixture.store.saveWorkspace(projectId, workspaceOf([], { closedDrafts: [draft] }))
    expect(await files()).toEqual([])
    expect(await fixture.store.readWorkspace(projectId)).not.toHaveProperty('closedDrafts')
  })
})

describe('the workspace record', () => {
  const terminal = (id: string, session: string): WorkspaceTab => ({
    id,
    kind: 'terminal',
    terminalLayout: {
      activePaneId: 'p',
      root: { id: 'p', type: 'terminal', tabs: [session], activeTabId: session },
      version: 1,
    },
    title: id,
  })

  it.each([
    ['a shared terminal session', [terminal('terminal-1', 's'), terminal('terminal-2', 's')]],
    ['a Task id that names no file', [{ id: 'a/b', kind: 'canvas', title: '' } satisfies WorkspaceTab]],
  ])('refuses %s, which it could not open again', async (_, tabs) => {
    const { projectId } = await fixture.open()
    const good = workspaceOf([terminal('terminal-1', 's')])
    // A good record comes first, so that the open below can show that the refused one replaced
    // nothing.
    await fixture.store.saveWorkspace(projectId, good)
    await expect(fixture.store.saveWorkspace(projectId, workspaceOf(tabs))).rejects.toThrow(/^Invalid /)
    const { workspace } = await fixture.store.openProject(fixture.path('work'))
    expect(workspace.tabs).toEqual(good.tabs)
  })

  it('keeps the Tasks that another instance has added, until the window that closes them has seen them', async () => {
    const { projectId, root } = await fixture.open()
    const [one, two, closed]: WorkspaceTab[] = ['one', 'two', 'closed'].map(id => ({
      id,
      kind: 'canvas',
      title: id,
    }))
    const draft: ClosedDraft = {
      closedAt: fixture.time.toISOString(),
      expiresAt: new Date(fixture.time.getTime() + 1000).toISOString(),
      tab: closed,
    }
    // Kept across the restart below: from then on two stores, each with its own memory, work on
    // the same folder.
    const own = fixture.store
    await own.saveWorkspace(projectId, workspaceOf([one!]))
    const saveOwn = await openWindow(projectId)
    fixture.restart()
    const saveOther = await openWindow(projectId)
    const groups = [{ id: 'g', tabIds: ['two'], title: 'g' }]
    // The other window adds `two`, a draft and a group. The first window's base, read earlier,
    // holds only `one`.
    await saveOther(workspaceOf([one!, two!], { closedDrafts: [draft], groups }))
    // A synchronised folder may bring the record first, and an empty file would then stand against the real one.
    await rm(path.join(root, '.corvana', 'tabs', 'two.json'))
    // `two` is missing from this window's base as well as from its new record, so it is unknown
    // here, not closed. The store has to keep it in the record, yet must not create a data file
    // for it.
    await saveOwn(workspaceOf([one!]))
    expect(await own.readTabData(projectId, 'two')).toBeNull()
    await fixture.store.saveTabData(projectId, 'two', { text: 'written elsewhere' })

    // Twice, because the base still lacks `two` after the first save although the stored record
    // has it. If the stored record were taken as the base, the second save would look like closing
    // `two`.
    for (const title of ['renamed', 'again']) {
      await saveOwn(workspaceOf([{ ...one!, title }]))
      expect(await own.readWorkspace(projectId)).toMatchObject({
        closedDrafts: [draft],
        groups,
        tabs: [{ title }, two],
      })
    }
    expect((await own.readTabData(projectId, 'two'))?.data).toEqual({ text: 'written elsewhere' })

    // The settings show the stored record, and delete from there.
    await saveOwn(workspaceOf([one!], { closedDrafts: withDraftDeleted(draft, [], 0) }))
    // Just leaving the draft out kept it alive in the loop above. Only the list that
    // `withDraftDeleted` answers removes it.
    expect((await own.readWorkspace(projectId))?.closedDrafts).toBeUndefined()

    // This window reads the record with `two` in it, so leaving `two` out now means closing it. No
    // draft keeps its data, which goes too.
    const saveAgain = await openWindow(projectId)
    await saveAgain(workspaceOf([one!]))
    expect(await own.readWorkspace(projectId)).toMatchObject({ tabs: [one] })
    expect(await own.readTabData(projectId, 'two')).toBeNull()
  })

  it('leaves a Task closed that another instance still shows, unless something was written into it', async () => {
    const { projectId } = await fixture.open()
    const [one, two]: WorkspaceTab[] = ['one', 'two'].map(id => ({ id, kind: 'canvas', title: id }))
    await fixture.store.saveWorkspace(projectId, workspaceOf([one!, two!]))
    const saveOwn = await openWindow(projectId)
    const saveOther = await openWindow(projectId)
    await saveOwn(workspaceOf([one!]))
    // `two` is in this window's base, so sending it adds nothing new: the stored record lacks it
    // because the other window closed it. The new title of `one` gets through all the same.
    await saveOther(workspaceOf([{ ...one!, title: 'named there' }, two!]))
    const titles = async () => (await fixture.store.readWorkspace(projectId))?.tabs?.map(({ title }) => title)
    expect(await titles()).toEqual(['named there'])
    expect(await fixture.store.readTabData(projectId, 'two')).toBeNull()

    // Writing into the closed Task gives it data again. A window that still shows it then brings
    // it back, because dropping it would lose what was written.
    await fixture.store.saveTabData(projectId, 'two', { text: 'written there' })
    await saveOther(workspaceOf([one!, two!]))
    expect(await titles()).toEqual(['one', 'two'])
  })

  it.each([
    ['damages', (file: string) => writeFile(file, '{"tabs": [],}')],
    ['deletes', (file: string) => rm(file)],
  ])('outlives that another program %s it, and so does the project', async (_, meddle) => {
    const { projectId, root } = await fixture.open()
    const tabs: WorkspaceTab[] = [{ id: 'a', kind: 'canvas', title: 'a' }]
    await fixture.store.saveWorkspace(projectId, workspaceOf(tabs))
    const files = ['project.json', 'workspace.json'].map(name => path.join(root, '.corvana', name))
    for (const file of files) await meddle(file)
    // A store that remembers the records could answer without the disk; the new one has to find
    // the copies.
    fixture.restart()
    expect((await fixture.store.readWorkspace(projectId))?.tabs).toEqual(tabs)
    const opened = await fixture.store.openProject(root)
    expect([opened.manifest.projectId, opened.workspace.tabs]).toEqual([projectId, tabs])
    // Opening has to restore the records themselves, not just read past them. Otherwise damage to
    // the copy would next time leave nothing.
    const [manifest, workspace] = await Promise.all(
      files.map(async file => JSON.parse(await readFile(file, 'utf8'))),
    )
    expect([manifest.projectId, workspace.tabs]).toEqual([projectId, tabs])
  })

  it('gives a group the project that its Tasks share', async () => {
    const { projectId, root } = await fixture.open()
    const tabs: WorkspaceTab[] = [{ id: 'a', kind: 'agent', projectId, title: 'a' }]
    // The group names an outdated project and a Task that doesn't exist. `a` is the only Task left
    // to go by, so its project replaces `old`.
    await fixture.store.saveWorkspace(
      projectId,
      workspaceOf(tabs, { groups: [{ id: 'g', projectId: 'old', tabIds: ['a', 'gone'], title: 'g' }] }),
    )
    expect((await fixture.store.readWorkspace(projectId))?.groups?.[0]?.projectId).toBe(projectId)
    // The file is checked as well, since a correction made only while reading would hide a wrong
    // record on the disk.
    expect(await readJson(path.relative(fixture.folder, root), '.corvana', 'workspace.json')).toMatchObject({
      groups: [{ projectId }],
      workspaceRootPath: root,
    })
  })
})

it('goes on with a new project list and new settings when theirs are damaged, and keeps the old ones', async () => {
  const { projectId } = await fixture.open()
  const file = (name: string) => fixture.path('user-data', 'project-store', name)
  for (const name of ['projects.json', 'global.json']) await writeFile(file(name), '{"schemaVersion"')
  fixture.restart()
  expect(await fixture.store.listProjects()).toEqual([])
  // The id comes from the project's own manifest, so the project enters the new list as the same
  // one. This write also sets the damaged list aside: `change` does so while the list it knows is
  // empty.
  expect((await fixture.open()).projectId).toBe(projectId)
  await fixture.store.updateGlobalSettings({ onboarding: 'done' })
  expect(await fixture.store.readGlobalSettings()).toEqual({ onboarding: 'done' })
  for (const name of ['projects.json', 'global.json'])
    expect(await readFile(file(`${name}.damaged`), 'utf8')).toBe('{"schemaVersion"')
})

describe('what a newer version has stored', () => {
  /** Rewrites the record as a version of tomorrow would, and tells whether it is still so. */
  const renew = async (file: string) => {
    // Nothing but the version differs, so a refusal can't be due to the rest of the record.
    const text = JSON.stringify({ ...JSON.parse(await readFile(file, 'utf8')), schemaVersion: 2 })
    await writeFile(file, text)
    // Compared as text, so that even a rewrite with the same content but other spacing would be
    // noticed.
    return async () => (await readFile(file, 'utf8')) === text
  }
  const NEWER = 'was saved by a newer version of Corvana. Update Corvana to open it.'

  it.each([
    ['This project', 'project'],
    ['This workspace', 'workspace'],
  ])('%s is refused, and neither its record nor the copy is touched', async (name, record) => {
    const { projectId, root } = await fixture.open()
    const files = [`${record}.json`, `${record}.copy.json`].map(file => path.join(root, '.corvana', file))
    const areAsTheyWere = await Promise.all(files.map(renew))
    const refused = async () => {
      await expect(fixture.open()).rejects.toThrow(`${name} ${NEWER}`)
      await expect(fixture.store.readWorkspace(projectId)).rejects.toThrow(`${name} ${NEWER}`)
      await expect(fixture.store.saveWorkspace(projectId, workspaceOf([]))).rejects.toThrow(
        `${name} ${NEWER}`,
      )
    }
    // Asked of the store that has already opened the project, and after the restart of one that
    // hasn't. What is remembered must not let a save through.
    await refused()
    fixture.restart()
    await refused()
    expect(await fixture.store.listProjects()).toHaveLength(1)
    for (const isAsItWas of areAsTheyWere) expect(await isAsItWas()).toBe(true)
    // The copy of a record that is gone is no older one either.
    await rm(files[0]!)
    // Only the copy is left now. `readRecordOrCopy` treats a damaged copy as absent but passes on
    // the error of a newer one; otherwise the project would seem to have no record, and a new one
    // could replace the copy.
    await refused()
    expect(await areAsTheyWere[1]!()).toBe(true)
  })

  it('is told by a Task of a kind that this version doesn’t know, which both records have', async () => {
    const { projectId, root } = await fixture.open()
    await fixture.store.saveWorkspace(projectId, workspaceOf([{ id: 'a', kind: 'canvas', title: 'a' }]))
    const addTo = async (file: string) => {
      const recordFile = path.join(root, '.corvana', file)
      const record = JSON.parse(await readFile(recordFile, 'utf8'))
      record.tabs.push({ id: 'b', kind: 'film', title: 'b' })
      await writeFile(recordFile, JSON.stringify(record))
    }
    await addTo('workspace.json')
    // In one record alone, the unknown kind may be another program's doing, and the known Task can
    // still be read. A save writes record and copy alike, so finding it in both points to a newer
    // version.
    expect((await fixture.store.readWorkspace(projectId))?.tabs).toHaveLength(1)
    await addTo('workspace.copy.json')
    await expect(fixture.open()).rejects.toThrow(`This workspace ${NEWER}`)
  })

  it('in one Task keeps nobody from the others', async () => {
    const { projectId, root } = await fixture.open()
    const tabs = ['a', 'b'].map(id => ({ id, kind: 'canvas' as const, title: id }))
    await fixture.store.saveWorkspace(projectId, workspaceOf(tabs))
    // Only the data file of `a` is renewed. The manifest and the workspace record stay readable,
    // so the project still opens.
    const isAsItWas = await renew(path.join(root, '.corvana', 'tabs', 'a.json'))
    await fixture.open()
    await expect(fixture.store.readTabData(projectId, 'a')).rejects.toThrow(`This Task ${NEWER}`)
    await expect(fixture.store.saveTabData(projectId, 'a', {})).rejects.toThrow(`This Task ${NEWER}`)
    const { asset } = await fixture.store.saveAssetWithMetadata(projectId, { content: Buffer.from('a') })
    const sessionAsset = {
      assetRef: asset.sha256,
      fileName: 'a.png',
      kind: 'image' as const,
      mediaType: 'image/png',
      size: 1,
    }
    const changed = tabs.map(tab => (tab.id === 'a' ? { ...tab, sessionAsset } : tab))
    // The save changes `a` itself and not only its neighbour, and still has to leave the newer
    // data file alone.
    await fixture.store.saveWorkspace(projectId, workspaceOf(changed))
    expect(await fixture.store.saveTabData(projectId, 'b', { text: 'b' })).toEqual({ revision: 1 })
    expect(await isAsItWas()).toBe(true)
  })

  it('of the whole application is read as far as it can be, and never replaced', async () => {
    await fixture.store.updateGlobalSettings({ onboarding: 'done' })
    await fixture.open()
    const files = ['projects.json', 'global.json'].map(name =>
      fixture.path('user-data', 'project-store', name),
    )
    const areAsTheyWere = await Promise.all(files.map(renew))
    fixture.restart()
    // Settings can still be read but not changed, whereas the list of projects is refused even for
    // reading.
    expect(await fixture.store.readGlobalSettings()).toEqual({ onboarding: 'done' })
    await expect(fixture.store.updateGlobalSettings({})).rejects.toThrow(`Your settings file ${NEWER}`)
    await expect(fixture.store.listProjects()).rejects.toThrow(`Your list of projects ${NEWER}`)
    // Opening a folder adds it to the list. If a newer list passed for an empty one, as a damaged
    // list does, this would replace it with a single entry.
    await expect(fixture.open('other')).rejects.toThrow(`Your list of projects ${NEWER}`)
    for (const isAsItWas of areAsTheyWere) expect(await isAsItWas()).toBe(true)
  })
})

it('renames a project for good', async () => {
  const { projectId } = await fixture.open()
  await fixture.open('other')
  await fixture.store.renameProject({ projectId, title: ' Plans ' })
  // Opening the project again writes its entry anew, and the title must then come from the given
  // name, not from the folder's. The spaces around it are gone by then.
  await fixture.open()
  expect((await fixture.store.listProjects()).find(project => project.projectId === projectId)).toMatchObject(
    { customName: 'Plans', title: 'Plans' },
  )
})

it("writes the user's files, and replaces none that it is to create", async () => {
  const { root } = await fixture.open()
  const file = path.join(root, 'notes', 'a.md')
  // `notes` doesn't exist yet, so the folder has to be made along with the file.
  await fixture.store.createWorkspaceFile(root, file, 'first')
  await expect(fixture.store.createWorkspaceFile(root, file, 'second')).rejects.toThrow(
    'A file named "a.md" already exists.',
  )
  expect(await readFile(file, 'utf8')).toBe('first')
  await fixture.store.saveWorkspaceFile(root, file, 'third')
  expect(await readFile(file, 'utf8')).toBe('third')
  // `.corvana` lies inside the workspace, so a check of the workspace's bounds alone would let
  // this through.
  await expect(
    fixture.store.saveWorkspaceFile(root, path.join(root, '.corvana', 'x.md'), ''),
  ).rejects.toThrow('The .corvana directory is reserved for Corvana project data.')
  expect(await temporaryFilesIn(root)).toEqual([])
})

it('takes over the data of early versions', async () => {
  const { projectId, root } = await fixture.open()
  const data = path.join(root, '.corvana')
  // The project is made in today's form and then turned into an early one: data under `snapshot`,
  // conversations directly in the data directory, that directory without its dot, and the project
  // list in the home folder.
  await writeFile(
    path.join(data, 'tabs', 'canvas.json'),
    JSON.stringify({ revision: 7, savedAt: '', schemaVersion: 1, snapshot: { old: true }, tabId: 'canvas' }),
  )
  await mkdir(path.join(data, 'conversations'))
  await writeFile(path.join(data, 'conversations', 'c.json'), '{}')
  await rename(data, path.join(root, 'corvana'))
  await mkdir(fixture.path('home', 'corvana'))
  await rename(
    fixture.path('user-data', 'project-store', 'projects.json'),
    fixture.path('home', 'corvana', 'projects.json'),
  )
  fixture.restart()

  expect((await fixture.open()).projectId).toBe(projectId)
  expect(await readdir(path.join(data, 'sessions', 'conversations'))).toEqual(['c.json'])
  const canvas = (id: string): WorkspaceTab => ({ id, kind: 'canvas', title: '' })
  await fixture.store.saveWorkspace(projectId, workspaceOf([canvas('canvas-1')]))
  // The early data belongs to the id `canvas`, which neither Task has. The first canvas takes it
  // over with its revision 7; the second must start empty, or the same board would appear twice.
  await fixture.store.saveWorkspace(projectId, workspaceOf([canvas('canvas-1'), canvas('canvas-2')]))
  expect(await fixture.store.readTabData(projectId, 'canvas-1')).toEqual({ data: { old: true }, revision: 7 })
  expect(await fixture.store.readTabData(projectId, 'canvas-2')).toEqual({ data: {}, revision: 0 })
})

it("keeps the data directory out of the repository's commits, whatever the folders are named", async () => {
  const repository = fixture.path('repository')
  // Without the system's configuration and with the fixture as home, no ignore rule of the machine
  // can empty the status for the wrong reason.
  const git = (folder: string, ...words: string[]) =>
    execFileSync('git', ['-C', folder, ...words], {
      encoding: 'utf8',
      env: { GIT_CONFIG_NOSYSTEM: '1', HOME: fixture.folder, PATH: process.env.PATH },
    })
  await mkdir(repository)
  git(repository, 'init', '--quiet')
  // `worktree add` needs a commit to check out, and with no configuration at hand the commit needs
  // its identity from the command line.
  git(
    repository,
    '-c',
    'user.name=a',
    '-c',
    'user.email=a@b',
    'commit',
    '--allow-empty',
    '--quiet',
    '-m',
    'a',
  )
  git(repository, 'worktree', 'add', '--quiet', fixture.path('linked'))
  // Brackets are a pattern to Git: unescaped, `app[1]` would match a folder `app1` and not this
  // one. In `linked`, `.git` is a file that points to the main repository, whose `info/exclude`
  // counts for both.
  for (const folder of ['repository/app[1]', 'repository', 'linked']) await fixture.open(folder)
  await fixture.open('repository')
  for (const folder of [repository, fixture.path('linked')])
    expect(git(folder, 'status', '--porcelain', '--untracked-files=all')).toBe('')
  const exclude = await readFile(path.join(repository, '.git', 'info', 'exclude'), 'utf8')
  // `repository` was opened twice and `linked` once, and all three need the same rule in the same
  // file. It may stand there only once.
  expect(exclude.match(/^\/\.corvana\/$/gm)).toHaveLength(1)

  // There is no repository at the first open, and the project isn't opened again after `git init`.
  // Whatever hides the data has to lie in the folder already.
  const { root } = await fixture.open('later a repository')
  git(root, 'init', '--quiet')
  expect(git(root, 'status', '--porcelain', '--untracked-files=all')).toBe('')
})

it('writes nowhere that a repository leads to', async () => {
  const profile = fixture.path('.profile')
  await writeFile(profile, 'alias ll="ls -l"\n')
  await mkdir(fixture.path('foreign/.git/info'), { recursive: true })
  // Adding the rule to this file would follow the link and change the user's profile instead.
  await symlink(profile, fixture.path('foreign/.git/info/exclude'))
  await fixture.open('foreign')
  expect(await readFile(profile, 'utf8')).toBe('alias ll="ls -l"\n')

  await mkdir(fixture.path('elsewhere'))
  await mkdir(fixture.path('pointing'))
  // A `.git` file can name any directory. This one has nothing of a repository in it, so nothing
  // may be created there.
  await writeFile(fixture.path('pointing/.git'), `gitdir: ${fixture.path('elsewhere')}\n`)
  await fixture.open('pointing')
  expect(await readdir(fixture.path('elsewhere'))).toEqual([])

  // On Windows two slashes name another machine.
  await mkdir(fixture.path('shared/info'), { recursive: true })
  await mkdir(fixture.path('worktree'))
  // The extra slash makes two at the start. Where that still names the same local folder, a path
  // that was followed would show up as a file in `shared/info`.
  await writeFile(fixture.path('worktree/.git'), `gitdir: /${fixture.path('shared')}\n`)
  await fixture.open('worktree')
  expect(await readdir(fixture.path('shared/info'))).toEqual([])
})

it('opens a folder whose repository names a file of nothing but line ends', async () => {
  await mkdir(fixture.path('hostile/repository'), { recursive: true })
  await writeFile(fixture.path('hostile/.git'), 'gitdir: repository\n')
  // A pattern that starts anew at each of the 1,048,576 line ends and runs on through the rest
  // would take time that grows with the square of their number.
  await writeFile(fixture.path('hostile/repository/config'), '\n'.repeat(1024 * 1024))
  // Opening within the test's time limit is the whole check.
  await fixture.open('hostile')
})
