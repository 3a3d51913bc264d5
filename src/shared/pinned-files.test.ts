/*
 * Checks pinned entries as plain data: read from a layout, changed, moved along with a renamed
 * folder, unpinned and placed anew. `file` derives the name from the last part of the path, for
 * both kinds of slash.
 */
import { expect, it } from 'vitest'
import {
  changePinnedEntries,
  type PinnedFileEntry,
  placePinnedEntries,
  readPinnedEntries,
  rebasePinnedEntries,
  unpinDeletedEntries,
} from './pinned-files.ts'

const file = (path: string): PinnedFileEntry => ({ kind: 'file', name: path.split(/[\\/]/).at(-1)!, path })
const paths = (entries: readonly PinnedFileEntry[]) => entries.map(entry => entry.path)

it('reads what it can use, each path once', () => {
  // Only the first entry survives: the others have an unknown kind, a name that is no string, or a
  // path already seen.
  const stored = [
    file('/a'),
    { ...file('/b'), kind: 'link' },
    { kind: 'file', name: 3, path: '/c' },
    file('/a'),
  ]
  expect(
    readPinnedEntries({ workspaceFilePinnedEntries: [...stored, { ...file('/d'), fileType: 'x' }] }),
  ).toEqual([file('/a')])
  expect(readPinnedEntries({ workspaceFilePinnedEntries: 'x' })).toEqual([])
  const layout = { other: 1, workspaceFilePinnedEntries: [file('/a')] }
  // The array is new but its entries are the same objects, which is enough for the layout to be
  // handed back itself.
  expect(changePinnedEntries(layout, entries => [...entries])).toBe(layout)
  expect(changePinnedEntries(layout, () => [])).toEqual({ other: 1, workspaceFilePinnedEntries: [] })
})

// "/p/ab.md" begins with "/p/a" but doesn't lie in it, so it neither moves nor is unpinned.
it.each([
  ['/p/a', '/p/b', ['/p/a', '/p/a/x.md', '/p/ab.md'], ['/p/b', '/p/b/x.md', '/p/ab.md'], ['/p/ab.md']],
  [
    'C:\\p\\a',
    'C:\\p\\b',
    ['C:\\p\\a\\x.md', 'C:\\p\\y.md'],
    ['C:\\p\\b\\x.md', 'C:\\p\\y.md'],
    ['C:\\p\\y.md'],
  ],
])('a folder takes its pinned files along: %s', (from, to, pinned, moved, left) => {
  const entries = pinned.map(file)
  const rebased = rebasePinnedEntries(entries, from, to)
  expect(rebased).toEqual(moved.map(file))
  expect(paths(unpinDeletedEntries(entries, from))).toEqual(left)
})

// The index counts without the placed entries: with "/a" taken out, "/b" and "/c" remain, and 2 is
// their end.
it.each([
  [['/a'], 2, ['/b', '/c', '/a']],
  [['/a'], 1, ['/b', '/a', '/c']],
  [['/x', '/c'], 0, ['/x', '/c', '/a', '/b']],
])('places %s at %i', (placed, index, order) => {
  expect(paths(placePinnedEntries(['/a', '/b', '/c'].map(file), placed.map(file), index))).toEqual(order)
})
