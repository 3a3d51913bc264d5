/*
 * Runs two writers against one project folder and checks that neither loses what the other has
 * saved. The fixture, the built script and the project id are made once and shared, so what one
 * test saves is still there for the next. The first two tests start a second process and keep
 * working beside it until it closes. The last one needs no process: it plays the other writer
 * itself, with an outdated version and with a write past the store.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { buildProcessScript } from '../testing/process-script.ts'
import { StoreFixture } from '../testing/store-fixture.ts'

let fixture: StoreFixture
let script: string
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  script = await buildProcessScript('second-instance.ts', fixture.path('script'))
  projectId = (await fixture.open()).projectId
})
afterAll(() => fixture.remove())

function startSecond(...words: string[]): ChildProcess {
  // The environment is replaced, not extended: HOME points into the fixture, so the child doesn't
  // get the home folder of whoever runs the tests.
  const second = spawn(process.execPath, [script, words[0]!, fixture.folder, ...words.slice(1)], {
    env: { HOME: fixture.folder, PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // After a test that failed it would try for ever to save into a folder that is gone.
  onTestFinished(() => void second.kill())
  return second
}

it('undoes no change that another instance was told is saved', async () => {
  const rounds = 60
  const second = startSecond('count', String(rounds))
  const ended = once(second, 'close')
  // The header has no step because only a save that went through counts. A rejected one becomes
  // undefined, and the next turn reads the new revision and tries again. With 60 saves on each
  // side, both the counter and the revision must end at 120.
  for (let count = 0; count < rounds; ) {
    const stored = await fixture.store.readTabData(projectId, 'canvas')
    const { counted = 0 } = (stored?.data ?? {}) as { counted?: number }
    const options = { expectedRevision: stored?.revision ?? 0 }
    const saved = fixture.store.saveTabData(projectId, 'canvas', { counted: counted + 1 }, options)
    if (await saved.catch(() => undefined)) count++
  }
  expect(await ended).toEqual([0, null])
  expect(await fixture.store.readTabData(projectId, 'canvas')).toMatchObject({
    data: { counted: 2 * rounds },
    revision: 2 * rounds,
  })
})

it('leaves alone what another instance is copying, however late it comes', async () => {
  const files = 300
  await mkdir(fixture.path('work', 'many'))
  for (let index = 0; index < files; index++)
    await writeFile(fixture.path('work', 'many', `${index}`), 'text')
  const second = startSecond('copy', 'many')
  const ended = once(second, 'close')
  // The first output shows that the child is running; before that, the restarts below could all
  // come too early to meet its copying.
  await once(second.stdout!, 'data')
  // The exit code stays null while the child runs, so the project is opened afresh again and again
  // during the copy.
  while (second.exitCode === null) {
    fixture.restart()
    await fixture.store.openProject(fixture.path('work'))
  }
  expect(await ended).toEqual([0, null])
  expect(await readdir(fixture.path('work', 'many copy'))).toHaveLength(files)
})

it('replaces no note that somebody else has written since it was read', async () => {
  const { root } = await fixture.open()
  const note = fixture.path('work', 'note.md')
  const save = (text: string, expectedVersion?: string) =>
    fixture.store.saveTabData(projectId, 'note', text, { expectedVersion, tabKind: 'document' })
  await save('# One')
  const read = await fixture.store.readTabData(projectId, 'note', 'document')
  const { version } = await save('# Two', read!.version)
  // Saving '# Two' has moved the version on, so the one from the earlier read no longer fits.
  await expect(save('# Three', read!.version)).rejects.toMatchObject({ code: 'PROJECT_CONFLICT' })
  expect(await fixture.store.readTabData(projectId, 'note', 'document')).toMatchObject({
    data: '# Two',
    version,
  })
  await writeFile(note, '# Theirs')
  const saved = fixture.store.saveWorkspaceFile(root, note, '# Mine', { expectedVersion: read!.version })
  await expect(saved).rejects.toMatchObject({ code: 'PROJECT_CONFLICT' })
})
