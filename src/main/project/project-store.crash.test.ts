import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { StoreFixture, temporaryFilesIn, workspaceOf } from './store-fixture.ts'

let fixture: StoreFixture
let script: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  const input = path.join(import.meta.dirname, 'saving-process.ts')
  await build({
    build: {
      outDir: fixture.path('script'),
      rollupOptions: { input, output: { entryFileNames: 'saving.mjs' } },
      ssr: true,
      target: 'node20',
    },
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    ssr: { noExternal: true },
  })
  script = fixture.path('script', 'saving.mjs')
})
afterAll(() => fixture.remove())

function startSaving(size: number, fileSizeLimit = 'unlimited'): ChildProcess {
  const words = [process.execPath, script, fixture.path('user-data'), fixture.path('work'), String(size)]
  return spawn('sh', ['-c', `ulimit -f ${fileSizeLimit}; exec "$@"`, 'sh', ...words], {
    env: { HOME: fixture.path('home'), PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
}

it('holds whole records however often it is killed while saving', { timeout: 60_000 }, async () => {
  let leftovers = 0
  let lastRevision = 0
  for (let round = 0; round < 20; round++) {
    const child = startSaving(200_000)
    const exit = once(child, 'exit')
    await once(child.stdout!, 'data')
    await delay(20 + Math.random() * 60)
    child.kill('SIGKILL')
    await exit

    leftovers += (await temporaryFilesIn(fixture.path('work', '.corvana'))).length
    fixture.restart()
    const { projectId } = await fixture.open()
    expect(await temporaryFilesIn(fixture.path('work', '.corvana'))).toEqual([])
    const canvas = await fixture.store.readTabData(projectId, 'canvas-1')
    expect(canvas?.revision ?? 0).toBeGreaterThanOrEqual(lastRevision)
    lastRevision = canvas?.revision ?? 0
  }
  expect(lastRevision).toBeGreaterThan(0)
  // Otherwise no kill ever hit a write, and the test has shown nothing.
  expect(leftovers).toBeGreaterThan(0)
})

it('reports a save that does not fit on the disk, and keeps the old record', async () => {
  const { projectId } = await fixture.open()
  await fixture.store.saveTabData(projectId, 'canvas-1', 'old')
  await fixture.store.saveWorkspace(
    projectId,
    workspaceOf([{ id: 'canvas-1', kind: 'canvas', title: 'old' }]),
  )
  const files = ['workspace.json', path.join('tabs', 'canvas-1.json')]
  const read = () =>
    Promise.all(
      files.map(async file => JSON.parse(await readFile(fixture.path('work', '.corvana', file), 'utf8'))),
    )
  const before = await read()

  // The shell counts in blocks of 512 or 1,024 bytes; the records are larger than either way.
  const child = startSaving(400_000, '100')
  const output: string[] = []
  child.stdout!.on('data', text => output.push(String(text)))
  await once(child, 'close')
  expect(output.join('')).toContain('failed EFBIG')
  expect(await read()).toEqual(before)
  expect(await temporaryFilesIn(fixture.path('work', '.corvana'))).toEqual([])
})
