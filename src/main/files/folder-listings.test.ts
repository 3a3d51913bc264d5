/*
 * Checks folder listings against real files on disk, since the results depend on links, file
 * contents and modification times. Each test fills a fresh folder in `root` and compares what a
 * listing returns or leaves behind. Two tests list once with `listWorkspaceDirectory`; the other
 * keeps one `FolderListings`, because only that remembers entries between calls.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FolderListings, listWorkspaceDirectory } from './folder-listings.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(path.join(tmpdir(), 'corvana-listing-'))
})
// With `force`, a test may already have removed the folder itself, as the second one does.
afterEach(() => rmSync(root, { force: true, recursive: true }))

const write = (name: string, text = '') => writeFileSync(path.join(root, name), text)

// `long.json` names a type but exceeds the 4096 bytes that are read, so its cut-off JSON doesn't
// parse and it stays untyped.
test('shows folders first and files as people count, with the types that names or contents tell', async () => {
  for (const name of ['file10', 'B', 'file2', '.hidden', 'desktop.ini']) write(name)
  write('a.MD')
  write('board.json', ' {"type": "canvas", "version": 1}')
  write('long.json', JSON.stringify({ filler: 'x'.repeat(5000), type: 'table' }))
  mkdirSync(path.join(root, 'z'))
  symlinkSync('z', path.join(root, 'link'))
  expect(await listWorkspaceDirectory(root)).toEqual([
    { children: [], kind: 'directory', name: 'z', path: path.join(root, 'z') },
    { fileType: 'document', kind: 'file', name: 'a.MD', path: path.join(root, 'a.MD') },
    { kind: 'file', name: 'B', path: path.join(root, 'B') },
    { fileType: 'canvas', kind: 'file', name: 'board.json', path: path.join(root, 'board.json') },
    ...['file2', 'file10', 'long.json'].map(name => ({ kind: 'file', name, path: path.join(root, name) })),
  ])
})

// `d` keeps its old, empty type after the write, because an entry of the same name and kind is
// reused until `forget` marks it. New and missing names show without that.
test('reads again only what has changed', async () => {
  const listings = new FolderListings()
  const names = async () => (await listings.list(root)).map(entry => `${entry.name} ${entry.fileType ?? ''}`)
  for (const name of ['b', 'd', 'f']) write(name)
  expect(await names()).toEqual(['b ', 'd ', 'f '])
  write('d', '{"type":"table"}')
  rmSync(path.join(root, 'b'))
  for (const name of ['a', 'c', 'e', 'g']) write(name)
  expect(await names()).toEqual(['a ', 'c ', 'd ', 'e ', 'f ', 'g '])
  listings.forget(path.join(root, 'd'))
  expect(await names()).toEqual(['a ', 'c ', 'd table', 'e ', 'f ', 'g '])
  for (const name of ['a', 'c', 'd', 'e', 'f', 'g']) rmSync(path.join(root, name))
  expect(await names()).toEqual([])
  write('a')
  expect(await names()).toEqual(['a '])
  listings.forget(path.join(root, 'a'))
  expect(await names()).toEqual(['a '])
  rmSync(root, { recursive: true })
  await expect(names()).rejects.toThrow('ENOENT')
})

// The listing doesn't wait for the removal, hence `waitFor`. A time of 0 is far beyond the
// ten-minute limit.
test('clears away what a crashed save has left, but not one that goes on', async () => {
  const [old, young] = [1, 2].map(pid => `.a.md.${pid}.${crypto.randomUUID()}.tmp`) as [string, string]
  write(old)
  write(young)
  utimesSync(path.join(root, old), new Date(0), new Date(0))
  await listWorkspaceDirectory(root)
  await vi.waitFor(() => expect(readdirSync(root)).toEqual([young]))
})
