import { expect, test } from 'vitest'
import {
  fileUrlForPath,
  localFilePathFromHref,
  resolveRelativeLink,
  rewriteRelativeFileLink,
} from './link-paths.ts'

test.each([
  ['/a/My%20Notes/plan.md:42:7', '/a/My Notes/plan.md'],
  ['/a/plan.md:42-51', '/a/plan.md'],
  ['/a/plan.md#L42C7-L51', '/a/plan.md'],
  ['/a/100%.md', '/a/100%.md'],
  ['C:\\a\\plan.md', 'C:\\a\\plan.md'],
  ['/C:/a/plan.md:4', 'C:/a/plan.md'],
  ['file:///a/b.md', '/a/b.md'],
  ['file://localhost/a/b.md#top', '/a/b.md'],
  ['file:///C:/a/b.md', 'C:/a/b.md'],
  ['file://server/share/x.md', undefined],
  ['//server/x.md', undefined],
  ['notes.md', undefined],
  ['https://example.com/a', undefined],
])('%s names the file %s', (href, path) => {
  expect(localFilePathFromHref(href)).toBe(path)
})

test('a path survives its address', () => {
  for (const path of ['/a b/c#d?%20.md', 'C:/a b/c.md']) {
    expect(localFilePathFromHref(fileUrlForPath(path))).toBe(path)
  }
})

test.each([
  ['notes/plan.md:42', '/atlas/notes/plan.md'],
  ['plan.md:42', '/atlas/plan.md'],
  ['../other/./b%20c.md?x#y', '/other/b c.md'],
  ['#top', undefined],
  ['tel:42', undefined],
  ['mailto:a@b.md', undefined],
])('in /atlas, %s leads to %s', (href, path) => {
  expect(resolveRelativeLink(href, '/atlas')).toBe(path)
})

test('on Windows, links lead on from a drive or a network folder', () => {
  expect(resolveRelativeLink('notes/plan.md', 'C:\\atlas')).toBe('C:\\atlas\\notes\\plan.md')
  expect(resolveRelativeLink('../a.md', '\\\\server\\share\\atlas')).toBe('\\\\server\\share\\a.md')
  expect(resolveRelativeLink('\\\\stranger\\a.png', 'C:\\atlas')).toBe('C:\\atlas\\stranger\\a.png')
})

test('only what a Task can show becomes a path at once', () => {
  expect(rewriteRelativeFileLink('notes/plan.md:42', '/atlas')).toBe('/atlas/notes/plan.md')
  expect(rewriteRelativeFileLink('archive.zip', '/atlas')).toBeUndefined()
  expect(rewriteRelativeFileLink('/plan.md', '/atlas')).toBeUndefined()
})
