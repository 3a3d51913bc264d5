/*
 * Runs `pathsIn` on lines like those of compilers, Python and git, and compares the names and line
 * numbers that it finds.
 */
import { expect, it } from 'vitest'
import { pathsIn } from './terminal-file-links.ts'

it.each<[string, (string | [string, number])[]]>([
  ['src/app.ts:12:7 - error TS2322: Type', [['src/app.ts', 12]]],
  ['  at run (/home/ada/atlas/src/run.js:3:1)', [['/home/ada/atlas/src/run.js', 3]]],
  ['src/app.ts(12,7): error TS2322', [['src/app.ts', 12]]],
  ['  File "tools/run.py", line 42, in main', [['tools/run.py', 42]]],
  ['modified:   notes/Über.md', ['notes/Über.md']],
  ['Wrote "dist/app.js", and README.md.', ['dist/app.js', 'README.md']],
  ['see http://site.example/a.html or 1.5 s', ['1.5']],
  ['nothing to commit, working tree clean', []],
])('finds the files that are named in %s', (text, files) => {
  const found = pathsIn(text)
  expect(found.map(({ line, path }) => (line === undefined ? path : [path, line]))).toEqual(files)
  // `start` has to be the exact offset of the path, since the link's range on the screen is looked
  // up by it.
  for (const { path, start } of found) expect(text.startsWith(path, start)).toBe(true)
})
