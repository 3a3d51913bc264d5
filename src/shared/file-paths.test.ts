import { expect, it } from 'vitest'
import {
  ancestorDirectoryPaths,
  isPathInsideRoot,
  isSamePath,
  lastPathSegment,
  parentPath,
  rebasePath,
  resolvePath,
  topmostPaths,
  withoutTrailingSeparators,
} from './file-paths.ts'

it.each([
  ['/plans/a/b.md', '/plans/a', '/plans/c', '/plans/c/b.md'],
  ['/plans/a', '/plans/a/', '/plans/c', '/plans/c'],
  ['/plans/ab.md', '/plans/a', '/plans/c', '/plans/ab.md'],
  ['/a.md', '/', '/c', '/c/a.md'],
  ['c:/plans/a/b.md', 'C:\\plans\\a', 'C:\\plans\\c', 'C:\\plans\\c/b.md'],
  ['\\\\server\\a\\b.md', '\\\\server\\a', 'C:\\c', 'C:\\c\\b.md'],
  ['/cafe\u0301', '/caf\u00e9', '/c', '/c'],
  // Outside of Windows a backslash is a letter like any other.
  ['/plans/a\\b', '/plans/a', '/plans/c', '/plans/a\\b'],
])('%s leads on after %s has become %s', (path, oldRoot, newRoot, rebased) => {
  expect(rebasePath(path, oldRoot, newRoot)).toBe(rebased)
  expect(isPathInsideRoot(oldRoot, path)).toBe(path !== rebased)
})

it.each([
  ['/a/b.md', '/a'],
  ['/a', '/'],
  ['/', '/'],
  ['C:\\a\\b', 'C:\\a'],
  ['C:\\a', 'C:\\'],
  ['C:\\', 'C:\\'],
  ['a.md', ''],
  ['/a/b\\c', '/a'],
])('%s lies in %s', (path, parent) => expect(parentPath(path)).toBe(parent))

it.each([
  ['/plans', './a//b/../c.md', '/plans/a/c.md'],
  ['/plans/', '/other/./x.md', '/other/x.md'],
  ['/plans', '../x.md', '/x.md'],
  ['/plans', 'a\\b', '/plans/a\\b'],
  ['C:\\plans', 'a/b.md', 'C:\\plans\\a\\b.md'],
  ['C:\\plans', '/C:/plans/a.md', 'C:\\plans\\a.md'],
  ['C:\\plans', '/c/plans/a.md', 'c:\\plans\\a.md'],
  ['\\\\server\\plans', './a.md', '\\\\server\\plans\\a.md'],
  ['\\\\server\\plans', '//server/plans/a.md', '\\\\server\\plans\\a.md'],
])('in %s, %s is %s', (folder, path, resolved) => expect(resolvePath(folder, path)).toBe(resolved))

it('reads a path of ten million separators at once', () => {
  const begun = performance.now()
  expect(withoutTrailingSeparators(`/a${'/'.repeat(10_000_000)}b`).length).toBe(10_000_003)
  // Who reads them again for each one needs hours.
  expect(performance.now() - begun).toBeLessThan(10_000)
}, 30_000)

it('lets a folder speak for what is in it', () => {
  expect(topmostPaths(['/p/a/b/x.md', '/p/a', '/p/ab', '/p/a'])).toEqual(['/p/a', '/p/ab'])
})

it('names the folders on the way to a file', () => {
  expect(ancestorDirectoryPaths('/p', '/p/a/b/c.md')).toEqual(['/p/a', '/p/a/b'])
  expect(ancestorDirectoryPaths('C:\\p', 'c:/p/a\\c.md')).toEqual(['c:/p/a'])
  expect(ancestorDirectoryPaths('/p', '/pq/a/b')).toEqual([])
  expect(lastPathSegment('C:\\a\\b\\')).toBe('b')
  expect(isSamePath('c:\\a', 'C:/a/')).toBe(true)
  expect(isSamePath('/caf\u00e9', '/cafe\u0301')).toBe(true)
})
