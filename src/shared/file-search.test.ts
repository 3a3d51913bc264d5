import { expect, test } from 'vitest'
import {
  buildFileTreeFromPaths,
  rankSearchMatches,
  relativeFilePathLabel,
  searchWorkspaceFiles,
} from './file-search.ts'
import type { WorkspaceTreeEntry } from './workspace-tree.ts'

const items = [
  { title: 'notes', detail: 'plan/notes.md' },
  { title: 'old plan' },
  { title: 'Planning' },
  { title: 'plan' },
  { title: 'plan new' },
  { title: 'Weekly report', detail: 'docs\\notes' },
]
const titles = (query: string) => rankSearchMatches(items, query, item => item).map(item => item.title)

test.each([
  ['plan', ['plan', 'Planning', 'plan new', 'old plan', 'notes']],
  ['new plan', ['plan new']],
  ['rep  DOC', ['Weekly report']],
  ['ｐｌａｎ\\n', ['notes']],
  ['zebra', []],
  ['  ', items.map(item => item.title)],
])('finds by "%s" the best matches first', (query, expected) => {
  expect(titles(query)).toEqual(expected)
})

test.each([
  ['/p/a.md', '/p', 'a.md'],
  ['/p/x/a.md', '/p//', 'x/a.md'],
  ['C:\\p\\x\\a.md', 'C:\\p\\', 'x/a.md'],
  ['/px/a.md', '/p', 'a.md'],
])('shows %s inside %s as %s', (path, root, label) => {
  expect(relativeFilePathLabel(path, root)).toBe(label)
})

const file = (path: string): WorkspaceTreeEntry => ({
  kind: 'file',
  name: path.split(/[\\/]/).at(-1)!,
  path,
})

test('folders count for a search inside a project, the ending of own files never', () => {
  const files = [file('/p/trips/list.md'), file('/p/trips.md')]
  expect(searchWorkspaceFiles(files, 'trips')).toEqual([files[1]])
  expect(searchWorkspaceFiles(files, 'trips', '/p')).toEqual([files[1], files[0]])
})

test('a flat list becomes a tree again, each folder once', () => {
  const outline = (entry: WorkspaceTreeEntry): unknown =>
    entry.children ? { [entry.name]: entry.children.map(outline) } : entry.name
  const files = [
    '/p/z.md',
    '/p/b/10.md',
    '/p/b/9.md',
    '/p/b/c/x.md',
    '/p/a/y.md',
    '/other/no.md',
    '/px/no.md',
  ]
  expect(outline(buildFileTreeFromPaths(files.map(file), '/p/'))).toEqual({
    p: [{ a: ['y.md'] }, { b: [{ c: ['x.md'] }, '9.md', '10.md'] }, 'z.md'],
  })
  const windows = buildFileTreeFromPaths([file('C:\\p\\a\\x.md')], 'C:\\p')
  expect(outline(windows)).toEqual({ p: [{ a: ['x.md'] }] })
})
