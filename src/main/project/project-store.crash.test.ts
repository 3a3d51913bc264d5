/*
 * Saves in a child process that is killed before a chosen change or runs into a file size limit,
 * then opens the folder with a new store and checks that the records are whole. The two steps
 * share nothing but the folder, so the second sees only what reached the disk. Each kill gets a
 * folder of its own, since a half-done save would otherwise feed the next run.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { buildProcessScript } from '../testing/process-script.ts'
import { StoreFixture, temporaryFilesIn } from '../testing/store-fixture.ts'
import { GlobalRoot } from './global-root.ts'
import { ProjectStore } from './project-store.ts'

let fixture: StoreFixture
let script: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  script = await buildProcessScript('saving-process.ts', fixture.path('script'))
})
afterAll(() => fixture.remove())

/** Saves the new state over the old one in a process of its own, and answers what it said and how it ended. */
async function saveInProcess(
  folder: string,
  { dieBeforeChange = 0, fileSizeLimit = 'unlimited', size = 0 },
): Promise<{ output: string; signal: string | null }> {
  const words = [process.execPath, script, folder, String(size), String(dieBeforeChange)]
  // `exec` puts the script in the shell's place, so the signal reported is the one that ended the
  // script.
  const child = spawn('sh', ['-c', `ulimit -f ${fileSizeLimit}; exec "$@"`, 'sh', ...words], {
    env: { HOME: folder, PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [output, [, signal]] = await Promise.all([text(child.stdout), once(child, 'close')])
  return { output, signal }
}

/** What a later run finds, a few weeks on: by then whatever nothing cites has been deleted. */
async function stateAfterwards(folder: string) {
  const now = () => new Date(Date.now() + 16 * 24 * 60 * 60 * 1000)
  const store = new ProjectStore(new GlobalRoot(path.join(folder, 'user-data', 'project-store')), { now })
  const root = path.join(folder, 'work')
  const { manifest, workspace } = await store.openProject(root)
  const read = async (id: string) =>
    (await store.readTabData(manifest.projectId, id))?.data as { src: string; state: string }
  const [shared, own] = workspace.tabs ?? []
  const { src, state } = await read('canvas')
  return {
    canvas: state,
    hasPicture: (await store.resolveAsset(manifest.projectId, src.slice('asset:'.length))) !== null,
    ownTask: (await read(own!.id)).state,
    record: shared!.title,
    temporaryFiles: await temporaryFilesIn(path.join(root, '.corvana')),
  }
}

it('holds whole records wherever a save is killed', { timeout: 60_000 }, async () => {
  const found: string[] = []
  const killBefore = async (change: number) => {
    const folder = fixture.path(`killed-${change}`)
    const { signal } = await saveInProcess(folder, { dieBeforeChange: change })
    const state = await stateAfterwards(folder)
    const { canvas, record } = state
    // The second Task's data must be of the same state as the record that lists it, whichever that
    // is. The canvas may differ.
    expect(state, `killed before change ${change}`).toEqual({
      canvas: expect.stringMatching(/^(old|new)$/),
      hasPicture: true,
      ownTask: record,
      record: expect.stringMatching(/^(old|new)$/),
      temporaryFiles: [],
    })
    found.push(`${canvas} canvas, ${record} record`)
    return signal === 'SIGKILL'
  }
  let change = 1
  // Four kill points at a time: 1 to 4, then 5 to 8. The loop ends with the first batch in which a
  // save wasn't killed, because no change was left to die before.
  while ((await Promise.all([0, 1, 2, 3].map(next => killBefore(change + next)))).every(Boolean)) change += 4
  // An old canvas under a new record must not turn up: the data has to be on the disk first.
  expect([...new Set(found)].sort()).toEqual([
    'new canvas, new record',
    'new canvas, old record',
    'old canvas, old record',
  ])
})

it('reports a save that does not fit on the disk, and keeps the old record', async () => {
  const folder = fixture.path('full')
  // The shell counts in blocks of 512 or 1,024 bytes; the records are larger than either way.
  const { output } = await saveInProcess(folder, { fileSizeLimit: '100', size: 400_000 })
  // 100 blocks are at most 102,400 bytes, against a size of 400,000.
  expect(output).toBe('failed EFBIG\n'.repeat(3))
  expect(await stateAfterwards(folder)).toEqual({
    canvas: 'old',
    hasPicture: true,
    ownTask: 'old',
    record: 'old',
    temporaryFiles: [],
  })
})
