/*
 * Exercises the history store on a real file in a temporary folder that is new for each test.
 * Since the store reads its file on every call, a second store on the same file shows what was
 * written, and a test may put content there itself. The clock moves on by a minute each time it is
 * asked, so a time stamp also tells how many visits were recorded before.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { BrowserHistoryStore } from './browser-history.ts'

let folder: string
let file: string
let minute: number
const open = () => new BrowserHistoryStore(file, () => new Date(Date.UTC(2030, 0, 1, 0, minute++)))

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'history-'))
  // The folder `deep` is not made here, so the first write has to create it.
  file = path.join(folder, 'deep', 'browser-history.json')
  minute = 0
})
afterEach(() => rmSync(folder, { force: true, recursive: true }))

it('keeps each page once, the last visited first, with its title and its visits', async () => {
  const history = open()
  // The calls start together and must take effect in this order. The visits get minutes 0, 1 and
  // 2; the address with a fragment counts as its own page, and the `file:` address is dropped
  // before the clock is asked.
  await Promise.all([
    history.recordVisit({ title: '', url: 'https://a.example/' }),
    history.updateTitle({ title: `  Harbour\n  ${'x'.repeat(250)}`, url: 'https://a.example/' }),
    history.recordVisit({ title: 'B', url: 'https://a.example/#b' }),
    history.recordVisit({ title: '', url: 'https://a.example/' }),
    history.recordVisit({ title: 'No', url: 'file:///etc/passwd' }),
  ])
  const [first, ...others] = await open().list()
  expect(first).toMatchObject({
    url: 'https://a.example/',
    visitCount: 2,
    visitedAt: '2030-01-01T00:02:00.000Z',
  })
  // The title is cut to 200 characters: `Harbour` and one space make 8, which leaves 192.
  expect(first?.title).toBe(`Harbour ${'x'.repeat(192)}`)
  expect(others.map(({ url }) => url)).toEqual(['https://a.example/#b'])
  expect(await history.list({ query: '  HARBOUR ' })).toHaveLength(1)

  await history.removeEntry('https://a.example/')
  expect(await open().list()).toEqual(others)
  await history.clear()
  expect(await open().list()).toEqual([])
})

it('forgets the page that was visited longest ago', async () => {
  const history = open()
  // Makes the folder, without which the direct write below would fail.
  await history.clear()
  const entries = Array.from({ length: 500 }, (_, index) => ({
    title: '',
    url: `https://a.example/${index}`,
    visitCount: 1,
    visitedAt: '',
  }))
  writeFileSync(file, JSON.stringify({ entries }))
  await history.recordVisit({ title: '', url: 'https://a.example/new' })
  const urls = (await history.list()).map(({ url }) => url)
  // The new page makes 501 entries, so the last one, `/499`, falls out.
  expect([urls.length, urls[0], urls.at(-1)]).toEqual([500, 'https://a.example/new', 'https://a.example/498'])
})

// The last case is sound JSON with a proper list, but neither of its items passes as an entry.
it.each(['not json', '[]', '{"entries": {}}', '{"entries": [{"url": "x"}, null]}'])(
  'takes a damaged file for an empty one: %s',
  async damaged => {
    const history = open()
    await history.clear()
    writeFileSync(file, damaged)
    expect(await history.list()).toEqual([])
    await history.recordVisit({ title: 'A', url: 'https://a.example/' })
    expect(JSON.parse(readFileSync(file, 'utf8')).entries).toHaveLength(1)
  },
)
