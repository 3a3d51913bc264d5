/*
 * Drives the root watcher against a real temporary folder and compares the events it pushes with
 * what was done on disk. Every test starts from a fresh folder, watcher and `events` array, after
 * the watcher's first full refresh has been received and cleared. Tests then change files and
 * poll, because events arrive some time after the write; fixed delays stand where nothing can be
 * polled for. The last test calls the native folder watch directly instead of going through the
 * class.
 */
import { execFile, execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkspaceSyncEvent } from '../../shared/workspace-tree.ts'
import { watchFolderNatively } from './folder-watch.ts'
import { WorkspaceRootWatcher } from './workspace-root-watcher.ts'

let folder: string
let root: string
let watcher: WorkspaceRootWatcher
let events: WorkspaceSyncEvent[]
beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'corvana-watch-'))
  root = path.join(folder, 'project')
  mkdirSync(path.join(root, 'a', 'deep'), { recursive: true })
  watcher = new WorkspaceRootWatcher()
  events = []
  // The callback reads the variable at each event, so assigning a new array to `events` later
  // drops what came before and collects from there on.
  watcher.subscribe(event => events.push(event))
  await watcher.setRoot(root)
  await vi.waitFor(() =>
    expect(events).toEqual([{ refreshes: [], requiresFullRefresh: true, rootPath: root }]),
  )
  // A full refresh is followed by a pause of 600 ms in which changes are only gathered. Waiting it
  // out means that the first change in a test is held back by the 75 ms debounce alone.
  await delay(650)
  events = []
})
// The watcher goes first, so that removing the folder isn't taken for a lost root that has to be
// watched again.
afterEach(async () => {
  await watcher.dispose()
  rmSync(folder, { force: true, maxRetries: 5, recursive: true })
})

const write = (...names: string[]) => {
  for (const name of names) writeFileSync(path.join(root, name), '')
}
/** What the page has been told of a directory last. */
const shown = (name: string) =>
  events
    .flatMap(event => event.refreshes)
    .findLast(({ directoryPath }) => directoryPath === path.join(root, name))
    ?.children.map(child => child.name)

test('tells which directories look different, once for all changes of a moment', async () => {
  write('a/x', 'a/y', 'b.md', '.hidden')
  await vi.waitFor(() => expect(events).toHaveLength(1))
  // Deeper folders come first, so `a` stands before the root, which the empty object matches. The
  // array must have exactly these two items.
  expect(events[0]).toMatchObject({
    rootPath: root,
    refreshes: [{ directoryPath: path.join(root, 'a') }, {}],
  })
  expect([shown('a'), shown('')]).toEqual([
    ['deep', 'x', 'y'],
    ['a', 'b.md'],
  ])
  // `toMatchObject` passes over extra properties, so the missing flag needs a check of its own.
  expect(events[0]?.requiresFullRefresh).toBeUndefined()
})

test('says nothing of hidden folders, nor of generated ones that nobody looks into', async () => {
  for (const name of ['.corvana', 'node_modules']) mkdirSync(path.join(root, name))
  await vi.waitFor(() => expect(shown('')).toEqual(['a', 'node_modules']))
  events = []
  write('.corvana/x', 'node_modules/x')
  await delay(200)
  expect(events).toEqual([])
  // Listing a folder also includes it in the watch, which is why `y` is reported although `x` was
  // not.
  await watcher.list(path.join(root, 'node_modules'))
  write('node_modules/y')
  await vi.waitFor(() => expect(shown('node_modules')).toEqual(['x', 'y']))
  // Programs put a new folder in the place of the one that the user has open.
  rmSync(path.join(root, 'node_modules'), { recursive: true })
  mkdirSync(path.join(root, 'node_modules'))
  await vi.waitFor(() => expect(shown('node_modules')).toEqual([]))
  write('node_modules/z')
  await vi.waitFor(() => expect(shown('node_modules')).toEqual(['z']))
})

test('hears of files in folders that came with their content', async () => {
  mkdirSync(path.join(folder, 'new', 'b', 'c'), { recursive: true })
  renameSync(path.join(folder, 'new'), path.join(root, 'new'))
  mkdirSync(path.join(root, 'made', 'b', 'c'), { recursive: true })
  await vi.waitFor(() => expect(shown('')).toEqual(['a', 'made', 'new']))
  // The root's new listing says nothing of whether the nested folders are being heard yet, so they
  // get a moment.
  await delay(100)
  write('new/b/c/x', 'made/b/c/x')
  await vi.waitFor(() => expect([shown('new/b/c'), shown('made/b/c')]).toEqual([['x'], ['x']]))
  renameSync(path.join(root, 'new', 'b'), path.join(root, 'a', 'b'))
  await delay(100)
  write('a/b/c/y')
  await vi.waitFor(() => expect(shown('a/b/c')).toEqual(['x', 'y']))
})

test('keeps what it knows of files until they change', async () => {
  write('board.json')
  const types = async () => (await watcher.list(root)).map(entry => entry.fileType)
  expect(await types()).toEqual([undefined, undefined])
  writeFileSync(path.join(root, 'board.json'), '{"type": "canvas"}')
  // The type found first, `undefined` for the empty file, is kept until the rewrite is heard, so
  // the listing itself is polled.
  await vi.waitFor(async () => expect(await types()).toEqual([undefined, 'canvas']))
})

test('sums up a flood, and misses nothing of it', { timeout: 60_000 }, async () => {
  // As the page does: it takes in what it is told, and reads again when that is too much to tell.
  let files = 0
  watcher.subscribe(async event => {
    const told = event.refreshes.find(({ directoryPath }) => directoryPath === path.join(root, 'a'))
    // A full refresh carries no listings, so `told` is undefined then and the folder is read
    // instead.
    if (told || event.requiresFullRefresh)
      files = (told?.children ?? (await watcher.list(path.join(root, 'a')))).length
  })
  const flood = (script: string) => promisify(execFile)('sh', ['-c', script], { cwd: root })
  await flood('cd a; seq 10000 | xargs touch')
  // The 10,000 files and the folder `deep`.
  await vi.waitFor(() => expect(files).toBe(10_001), 20_000)
  expect(events.length).toBeLessThan(20)

  events = []
  // 200 new folders are far above the 32 that one event may list. `a/last` is written at the very
  // end, so a count of 10,002 shows that the tail of the flood arrived too.
  await flood('for i in $(seq 200); do mkdir f$i; : > f$i/x; done; : > a/last')
  await vi.waitFor(() => expect(files).toBe(10_002), 20_000)
  // Ten a second at most: a busy machine needs some seconds for the 200 folders.
  expect(events.length).toBeLessThan(60)
})

test('starts again when the system has dropped changes', { timeout: 30_000 }, async () => {
  // While this process is busy, more happens than the system keeps for it: the new folder is among what is lost.
  const script = `cd "$1/a"; seq 20000 | xargs touch; mkdir -p deep/late`
  // The synchronous call blocks the event loop, so no change is handled until the script ends. The
  // second `sh` fills `$0`, which makes the root `$1`.
  execFileSync('sh', ['-c', script, 'sh', root])
  await vi.waitFor(() => expect(events.at(-1)?.requiresFullRefresh).toBe(true), 5000)
  write('a/deep/late/x')
  await vi.waitFor(() => expect(shown('a/deep/late')).toEqual(['x']), 5000)
})

test('follows the folder that was asked for last, and one that takes its place', async () => {
  const [one, two] = ['one', 'two'].map(name => path.join(folder, name)) as [string, string]
  for (const name of [one, two]) mkdirSync(name)
  // Deliberately not awaited: the second call raises the request number while the first is still
  // under way, so the first must give up its watch without sending anything.
  void watcher.setRoot(one)
  await watcher.setRoot(two)
  await vi.waitFor(() => expect(events.at(-1)?.rootPath).toBe(two))
  writeFileSync(path.join(one, 'x'), '')
  renameSync(two, `${two}.old`)
  mkdirSync(two)
  // Leaves time for the restart on the new folder and for the 600 ms pause after its full refresh.
  await delay(800)
  writeFileSync(path.join(two, 'y'), '')
  await vi.waitFor(() => expect(events.at(-1)?.refreshes[0]?.children).toMatchObject([{ name: 'y' }]), 2000)
  expect(events.every(event => event.rootPath === two)).toBe(true)
})

test('goes on when the folder was away and is back', async () => {
  renameSync(root, `${root}.away`)
  await vi.waitFor(() => expect(events.at(-1)?.requiresFullRefresh).toBe(true))
  // Without this, the full refresh sent when the folder went would pass for the one expected on
  // its return. That return is looked for once a second, hence the longer limit below.
  events = []
  renameSync(`${root}.away`, root)
  await vi.waitFor(() => expect(events.at(-1)?.requiresFullRefresh).toBe(true), 3000)
  write('a/x')
  await vi.waitFor(() => expect(shown('a')).toEqual(['deep', 'x']), 2000)
})

test('watches through the system where that can watch whole trees', async () => {
  const link = path.join(folder, 'link')
  symlinkSync(root, link)
  const changes: unknown[] = []
  const watch = await watchFolderNatively(link, {
    // Each call is kept as an array of its arguments, which `String` joins with a comma: folder
    // `a` and name `x` become `<link>/a,x`.
    changed: (...change) => changes.push(change),
    lost: () => changes.push('lost'),
  })
  // The package drops what happens in the moment in which it hands over earlier changes, so each step waits for its own.
  const told = (change: string) => vi.waitFor(() => expect(changes.map(String)).toContain(change))
  mkdirSync(path.join(root, 'dist'))
  await told(`${link},dist`)
  write('a/x', 'dist/x', '.hidden')
  await told(`${link}/a,x`)
  renameSync(root, `${root}.away`)
  await told('lost')
  // The set folds repeated reports into one. Equality shows that `dist` itself is told but not
  // `dist/x` or `.hidden`, and that paths keep the link's spelling.
  expect(new Set(changes.map(String))).toEqual(new Set([`${link}/a,x`, `${link},dist`, 'lost']))
  await watch.end()
})
