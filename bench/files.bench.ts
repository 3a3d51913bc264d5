/*
 * Times file functions of the main process directly, without starting the application: listing a
 * folder of 50,000 files, building a search index of 20,000 and moving the large folder. Each
 * takes turns with bare file system calls, and the limit is a ratio to them or, for the move, the
 * time beyond them. The tests share one root folder, and each turn of the move has to put the
 * folder back, because the next turn expects it in its old place.
 */
import { close, mkdirSync, open, read, writeFileSync } from 'node:fs'
import { readdir, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, it } from 'vitest'
import { buildFileSearchIndex } from '../src/main/base/file-search-index.ts'
import { moveWorkspaceEntry } from '../src/main/files/entry-transfers.ts'
import { FolderListings, listWorkspaceDirectory } from '../src/main/files/folder-listings.ts'
import { StoreFixture } from '../src/main/testing/store-fixture.ts'
import { compare, timeInTurns, within } from './figures.ts'

let fixture: StoreFixture
let root: string
let crowded: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  root = (await fixture.open()).root
  crowded = path.join(root, 'crowded')
  mkdirSync(crowded)
  for (let index = 0; index < 50_000; index++) writeFileSync(path.join(crowded, `file ${index}.txt`), 'text')
})
afterAll(() => fixture.remove())

/** The least that a look into every file takes. */
async function openEach(folder: string): Promise<void> {
  // One iterator for all 32 chains below: each takes the next name when it is ready, so no file is
  // opened twice and a slow one holds up only its own chain.
  const names = (await readdir(folder)).values()
  const openNext = (buffer: Buffer, done: () => void) => {
    const { value, done: isEnd } = names.next()
    if (isEnd) return done()
    open(path.join(folder, value), (_failure, file) => {
      read(file, buffer, 0, 4096, 0, () => close(file, () => openNext(buffer, done)))
    })
  }
  // Every chain reuses a buffer of its own, which works because it opens its next file only after
  // closing the last. A chain is done when the names run out.
  await Promise.all(
    Array.from({ length: 32 }, () => new Promise<void>(done => openNext(Buffer.alloc(4096), done))),
  )
}

it('lists a folder of 50,000 files', async () => {
  const figures = await timeInTurns(3, {
    baseline: () => openEach(crowded),
    ours: () => listWorkspaceDirectory(crowded),
  })
  compare('first listing of 50,000 files', { ...figures, limit: 1.3 })

  const listings = new FolderListings()
  // Lists once before the clock starts, so the turns below measure a listing after a change and
  // not the first one.
  await listings.list(crowded)
  const changed = path.join(crowded, 'file 7.txt')
  const again = await timeInTurns(20, {
    baseline: () => readdir(crowded),
    ours: async () => {
      await writeFile(changed, 'new')
      // Has to stand between the write and the listing: the changed path is forgotten only once
      // its new content is on disk, and before the folder is asked for again.
      listings.forget(changed)
      await listings.list(crowded)
    },
  })
  compare('listing after one change', { ...again, limit: 3 })
})

it('builds the search index of 20,000 files', async () => {
  const folder = path.join(root, 'indexed')
  for (let index = 0; index < 20_000; index++) {
    // Makes 500 folders of 40 notes each. As 100 divides 500, a chapter lies in one part only:
    // note 1234 goes to part 34, chapter 234, and part 34 also holds the chapters 34, 134, 334 and
    // 434.
    const parent = path.join(folder, `part ${index % 100}`, `chapter ${index % 500}`)
    mkdirSync(parent, { recursive: true })
    writeFileSync(path.join(parent, `note ${index}.md`), '')
  }
  const walk = async (parent: string): Promise<void> => {
    const entries = await readdir(parent, { withFileTypes: true })
    // For a file the expression is `false`, which `Promise.all` accepts like a finished promise;
    // only folders lead further down.
    await Promise.all(entries.map(entry => entry.isDirectory() && walk(path.join(parent, entry.name))))
  }
  const figures = await timeInTurns(20, {
    baseline: () => walk(folder),
    ours: () => buildFileSearchIndex(folder),
  })
  compare('search index of 20,000 files', { ...figures, limit: 1.5 })
})

it('moves a folder of 50,000 files', async () => {
  const target = path.join(root, 'target')
  mkdirSync(target)
  const moved = path.join(target, 'crowded')
  const figures = await timeInTurns(10, {
    baseline: async () => {
      await rename(crowded, moved)
      await rename(moved, crowded)
    },
    ours: async () => {
      await moveWorkspaceEntry(root, { entryPath: crowded, targetDirectoryPath: target })
      await moveWorkspaceEntry(root, { entryPath: moved, targetDirectoryPath: root })
    },
  })
  // Ten rounds of two moves, there and back, make 20. Totals of 1,400 ms and 400 ms would leave 50
  // ms for each move, which is just within the limit.
  within('moving a folder of 50,000 files, beyond its rename', (figures.ours - figures.baseline) / 20, 50)
})
