/*
 * Benchmarks of the project store against plain file operations on the same disk: many small
 * assets, saves of a Task, one file of 1 GiB, and opening a project full of conversations. One
 * fixture and project serve the whole file, and the tests build on each other in order, since the
 * Task saves are meant to run with the assets of the first test already stored. In most cases
 * timeInTurns runs the store beside a bare counterpart, and compare or within holds the figures to
 * a limit.
 */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { StoreFixture } from '../src/main/testing/store-fixture.ts'
import { compare, timeInTurns, within } from './figures.ts'

let fixture: StoreFixture
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  projectId = (await fixture.open()).projectId
})
afterAll(() => fixture.remove())

it('stores 10,000 small assets', async () => {
  await mkdir(fixture.path('bare'))
  let stored = 0
  let bare = 0
  const thousands: { ours: number; baseline: number }[] = []
  // Each pass asks for 10 turns of 100 files a side, that is 1,000, and its figures are kept apart
  // so that the first and last passes can be set side by side.
  for (let thousand = 0; thousand < 10; thousand++)
    thousands.push(
      await timeInTurns(10, {
        baseline: async () => {
          for (let count = 0; count < 100; count++) {
            // The running number makes every content, and so every hash and file name, different.
            // Equal contents would land on one file and leave the folder small.
            const content = Buffer.from(`bare ${bare++}`.repeat(100))
            const name = fixture.path('bare', createHash('sha256').update(content).digest('hex'))
            // Written under another name and then renamed, so the final name does not show a
            // half-written file.
            await writeFile(`${name}.tmp`, content)
            await rename(`${name}.tmp`, name)
          }
        },
        ours: async () => {
          for (let count = 0; count < 100; count++) {
            const content = Buffer.from(`asset ${stored++}`.repeat(100))
            await fixture.store.saveAsset(projectId, { content, mimeType: 'image/png' })
          }
        },
      }),
    )
  const total = (name: 'ours' | 'baseline') => thousands.reduce((sum, times) => sum + times[name], 0)
  compare('10,000 small assets', { baseline: total('baseline'), limit: 3, ours: total('ours') })
  // The first figure is scaled by how much the bare writes changed. If those went from 100 to 120
  // ms and the store's first pass took 200 ms, the last is compared with 240 ms. What remains is
  // growth that comes from the number of assets.
  const [first, last] = [thousands[0]!, thousands.at(-1)!]
  compare('the last thousand beside the first', {
    // The machine may have become busier or quieter in between.
    baseline: first.ours * (last.baseline / first.baseline),
    limit: 1.3,
    ours: last.ours,
  })
})

it('saves a Task beside them', async () => {
  // Indented, a line of the list takes 6 spaces, 90 letters, 2 quotes, a comma and a line break:
  // 100 characters, so 1,000 lines give the 100 KB. The count differs for every save, as both
  // sides draw on the same counter.
  const data = (count: number) => ({ count, text: Array(1000).fill('x'.repeat(90)) })
  const file = fixture.path('task.json')
  let count = 0
  const figures = await timeInTurns(10, {
    baseline: async () => {
      for (let save = 0; save < 10; save++) {
        await writeFile(`${file}.tmp`, `${JSON.stringify({ data: data(count++) }, null, 2)}\n`)
        await rename(`${file}.tmp`, file)
      }
    },
    ours: async () => {
      for (let save = 0; save < 10; save++)
        await fixture.store.saveTabData(projectId, 'canvas-1', data(count++))
    },
  })
  compare('100 saves of a 100 KB Task with 10,000 assets', { ...figures, limit: 10 })
})

it('stores a large file while other work goes on', async () => {
  const source = fixture.path('large.mp4')
  const file = await open(source, 'w')
  const chunk = Buffer.alloc(1024 * 1024)
  for (let index = 0; index < 1024; index++) {
    // The number at its start makes each MiB differ from the others. The buffer is reused, so the
    // write must be awaited before the next number goes in.
    chunk.writeUInt32LE(index)
    await file.write(chunk)
  }
  await file.close()

  let most = 0
  const before = process.memoryUsage().rss
  // Keeps the highest resident memory above the starting point. It runs until after the timed
  // turns, so the bare copies count towards the peak too.
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage().rss - before)
  }, 20)
  let count = 0
  let changed = 0
  /** Stores the file while a Task is saved again and again; answers the longest that a save took. */
  const storeBesideSaves = async () => {
    // Other bytes each time, or there is nothing to store. Flushed, so that no other write is in the way.
    const edited = await open(source, 'r+')
    // Replaces the single byte at position 9, behind the number that opens the first MiB; the size
    // of the file stays the same.
    await edited.write(Buffer.from([++changed]), 0, 1, 9)
    await edited.sync()
    await edited.close()
    // Left unawaited so that the saves below overlap with it. The limit of 2 GiB leaves room for
    // the file of 1 GiB.
    const stored = fixture.store.saveAssetFile(projectId, { filePath: source, maxBytes: 2 ** 31 })
    let isStored = false
    // The flag turns on success and on failure alike, so the loop ends either way; the outcome
    // itself is taken from awaiting the promise further down.
    void stored.finally(() => {
      isStored = true
    })
    let longestSave = 0
    while (!isStored) {
      const start = performance.now()
      await fixture.store.saveTabData(projectId, 'canvas-1', { count: count++ })
      longestSave = Math.max(longestSave, performance.now() - start)
      await new Promise(resolve => setTimeout(resolve, 200))
    }
    // Drops the asset again, so that copies of 1 GiB do not pile up from pass to pass.
    await fixture.store.discardNewlyCreatedUnreferencedAsset(projectId, await stored)
    return longestSave
  }
  // A first pass whose answer is dropped; the three after it are judged.
  await storeBesideSaves()
  const saves = [await storeBesideSaves(), await storeBesideSaves(), await storeBesideSaves()]
  const figures = await timeInTurns(3, {
    baseline: async () => {
      const hash = createHash('sha256')
      // Hashes and copies in a single read: each part goes through the hash and is passed on
      // unchanged. Parts of 1 MiB keep little of the file in memory at once.
      await pipeline(
        createReadStream(source, { highWaterMark: chunk.length }),
        async function* (content: AsyncIterable<Buffer>) {
          for await (const part of content) {
            hash.update(part)
            yield part
          }
        },
        createWriteStream(fixture.path('copy.mp4')),
      )
      hash.digest('hex')
      await rm(fixture.path('copy.mp4'))
    },
    ours: storeBesideSaves,
  })
  clearInterval(watch)
  // Judged before the bare copies, which leave the disk busy, and by the pass that other programs disturbed least.
  within('the longest save of a Task meanwhile', Math.min(...saves), 100)
  compare('a 1 GiB file, three times', { ...figures, limit: 1.2 })
  console.log(`memory: ${(most / 2 ** 20).toFixed(0)} MB more (limit 64)`)
  expect(most).toBeLessThan(64 * 2 ** 20)
})

it('opens a project with 500 conversations', async () => {
  const { root } = await fixture.open('talkative')
  const folder = `${root}/.corvana/sessions/conversations`
  await mkdir(folder, { recursive: true })
  const names = Array.from({ length: 500 }, (_, index) => `conversation-${index}`)
  for (const id of names) {
    // 40 messages of 5,000 characters are 200,000 a conversation, and 500 of those give the 100
    // MB.
    const messages = Array.from({ length: 40 }, () => ({ content: 'word '.repeat(1000), role: 'assistant' }))
    await writeFile(`${folder}/${id}.json`, JSON.stringify({ id, messages }))
  }
  const figures = await timeInTurns(5, {
    baseline: async () => {
      for (const id of names) JSON.parse(await readFile(`${folder}/${id}.json`, 'utf8'))
    },
    // Opens the same root every turn, while the baseline reads and parses the conversation files
    // one by one.
    ours: () => fixture.store.openProject(root),
  })
  compare('opening 500 conversations of 100 MB, five times', { ...figures, limit: 1.5 })
})
