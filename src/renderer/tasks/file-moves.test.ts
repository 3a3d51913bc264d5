import { expect, it } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import {
  findProjectFolderFallback,
  type RecentFile,
  rebaseTaskFilePaths,
  rebaseTreeEntries,
  rememberRecentPath,
  tasksUnderPath,
} from './file-moves.ts'

const file = (path: string): RecentFile => ({ kind: 'file', name: path.slice(1), path })
const task = (filePath?: string): WorkspaceTab => ({
  filePath,
  id: filePath ?? 'x',
  kind: 'document',
  title: 'x',
})

it('takes Tasks and entries along with a folder that moves', () => {
  const tabs = [task('/a/b.md'), task('/ab.md'), task()]
  expect(rebaseTaskFilePaths(tabs, '/a', '/c').map(tab => tab.filePath)).toEqual([
    '/c/b.md',
    '/ab.md',
    undefined,
  ])
  expect(rebaseTaskFilePaths(tabs, '/x', '/c')).toBe(tabs)
  expect(tasksUnderPath(tabs, '/a')).toEqual([tabs[0]])
  const entries = [
    { kind: 'directory', name: 'a', path: '/a' } as const,
    { kind: 'file', name: 'ab', path: '/ab' } as const,
  ]
  const moved = rebaseTreeEntries(entries, '/a', '/c')
  expect(moved[0]).toEqual({ kind: 'directory', name: 'c', path: '/c' })
  expect(moved[1]).toBe(entries[1])
})

it('goes back to the last file that is still there', async () => {
  const history = ['/1', '/2', '/3', '/4'].map(file).reduce<RecentFile[]>(rememberRecentPath, [])
  expect(rememberRecentPath(history, file('/2')).map(entry => entry.path)).toEqual(['/1', '/3', '/4', '/2'])
  const gone = new Set(['/4', '/3', '/2'])
  const isMissing = async (path: string) => gone.has(path)
  expect(await findProjectFolderFallback({ currentPath: '/4', history, isMissing })).toEqual({
    status: 'missing',
    missingPaths: ['/4', '/3', '/2'],
    next: file('/1'),
  })
  expect(await findProjectFolderFallback({ currentPath: '/1', history, isMissing })).toEqual({
    status: 'present',
  })
})
