import { expect, it } from 'vitest'
import { type FileChange, followMove } from './file-history.ts'

const file = (path: string) => ({ kind: 'file' as const, name: path.split('/').at(-1)!, path })

it.each<[string, FileChange, FileChange]>([
  [
    'what was made',
    { entries: [file('/a/x')], kind: 'created' },
    { entries: [file('/b/x')], kind: 'created' },
  ],
  [
    'the place that was left, but not another entry that has taken it',
    { entries: [{ path: '/a/x' }, { path: '/a' }], kind: 'deleted' },
    { entries: [{ path: '/b/x' }, { path: '/a' }], kind: 'deleted' },
  ],
  [
    'both ends of a move',
    { entries: [{ newPath: '/a', oldPath: '/a/x' }], kind: 'moved' },
    { entries: [{ newPath: '/b', oldPath: '/b/x' }], kind: 'moved' },
  ],
  [
    'a new name',
    { entry: file('/a/x'), kind: 'renamed', oldName: 'y' },
    { entry: file('/b/x'), kind: 'renamed', oldName: 'y' },
  ],
])('follows %s when a folder is renamed', (_, before, after) => {
  expect(followMove(before, { newPath: '/b', oldPath: '/a' })).toEqual(after)
})
