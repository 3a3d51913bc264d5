import { expect, it } from 'vitest'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { folderForDraggedEntries, folderForOutsideFiles } from './file-drop.ts'

const entry = (path: string): WorkspaceTreeEntry => {
  const name = path.split('/').at(-1)!
  return { kind: name.includes('.') ? 'file' : 'directory', name, path }
}

it.each([
  ['a file into a folder', ['/p/x.md'], '/p/a', '/p/a'],
  ['a file between the files of a folder', ['/p/x.md'], '/p/a/y.md', '/p/a'],
  ['a file from a folder onto a file of the project’s own', ['/p/a/y.md'], '/p/x.md', '/p'],
  ['a file from a folder beside all rows', ['/p/a/y.md'], undefined, '/p'],
  ['a file onto its own folder', ['/p/a/y.md'], '/p/a', undefined],
  ['a file beside its neighbour', ['/p/x.md'], '/p/z.md', undefined],
  ['a folder onto itself', ['/p/a'], '/p/a', undefined],
  ['a folder into one of its own', ['/p/a'], '/p/a/b/c', undefined],
  ['one of several that is there already', ['/p/x.md', '/p/a/y.md'], '/p/a', undefined],
])('%s', (_name, paths, hovered, folder) => {
  expect(folderForDraggedEntries(paths, hovered === undefined ? undefined : entry(hovered), '/p')).toBe(
    folder,
  )
})

it('takes files from outside into a folder or the project itself', () => {
  expect(folderForOutsideFiles(entry('/p/a'), '/p')).toBe('/p/a')
  expect(folderForOutsideFiles(entry('/p/a/y.md'), '/p')).toBe('/p')
})
