/*
 * Builds real folder trees under the system's temporary folder and checks which files the search
 * index takes up, in what order, and where it stops. Each test gets an empty root.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { buildFileSearchIndex, findFiles } from './file-search-index.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(path.join(tmpdir(), 'corvana-index-'))
})
afterEach(() => rmSync(root, { force: true, recursive: true }))

function write(...names: string[]) {
  for (const name of names) {
    mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
    writeFileSync(path.join(root, name), '')
  }
}

test('lists what people keep in the folder', async () => {
  // Only `x.txt`, `b.md` and `y.table` may come back. `Build` is searched because generated names
  // are compared with their case, while `Thumbs.db` is skipped in whatever case.
  write('b.md', 'a/x.txt', 'Build/y.table', '.env', '.corvana/z.md', 'node_modules/m.js', 'a/dist/d.js')
  write('a/Thumbs.db', 'desktop.ini', '~$plan.docx')
  // Were the link followed, `x.txt` would be listed twice.
  symlinkSync(path.join(root, 'a'), path.join(root, 'link'))
  const files = await buildFileSearchIndex(root)
  expect(files).toEqual([
    { kind: 'file', name: 'x.txt', path: path.join(root, 'a/x.txt') },
    { kind: 'file', name: 'b.md', path: path.join(root, 'b.md'), fileType: 'document' },
    { kind: 'file', name: 'y.table', path: path.join(root, 'Build/y.table'), fileType: 'table' },
  ])
})

// Three folders of 7,000 files are read as one level and cut to 7,000 + 7,000 + 6,000. With the
// limit reached, `0/deep` on the next level is never opened.
test('stops at the limit, from the outside in', async () => {
  write('0/deep/late.ts')
  for (let folder = 0; folder < 3; folder += 1) {
    mkdirSync(path.join(root, `${folder}`), { recursive: true })
    for (let file = 0; file < 7000; file += 1) writeFileSync(path.join(root, `${folder}/${file}`), '')
  }
  const files = await buildFileSearchIndex(root)
  expect(files).toHaveLength(20_000)
  expect(files.some(({ name }) => name === 'late.ts')).toBe(false)
  expect(await findFiles(root)).toHaveLength(21_001)
})
