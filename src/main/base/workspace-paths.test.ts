/*
 * Runs the path checks against a real folder tree, because links and missing entries only show
 * their effect on a disk. One tree is built before all tests and shared by them; tests that need
 * more entries add them beside it under names of their own, so the order of the tests does not
 * matter. The cases go through the user's files first and then through the data directory, and
 * compare the exact message, since several checks in a row could each refuse the same path.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import {
  assertProjectDataDirectory,
  assertRootNotReserved,
  resolveProjectDataPath,
  resolveWorkspaceEntryPath,
  spelledOnDisk,
} from './workspace-paths.ts'

const OUTSIDE = 'The path is outside the current workspace.'
const RESERVED = 'The .corvana directory is reserved for Corvana project data.'
const DANGLING = 'The path contains a symbolic link that cannot be resolved safely.'

let base: string
let root: string
beforeAll(async () => {
  // The system's temporary folder may itself lie behind a link, as on macOS. Without `realpath`
  // here, the canonical paths that the tests expect below `root` would not match.
  base = await realpath(await mkdtemp(path.join(tmpdir(), 'corvana-paths-')))
  root = path.join(base, 'work')
  await mkdir(path.join(root, '.corvana', 'tabs'), { recursive: true })
  await mkdir(path.join(root, 'notes'))
  await mkdir(path.join(base, 'elsewhere'))
  await writeFile(path.join(root, 'notes', 'a.md'), '')
  // As written, `out` lies inside the root. Only its real path shows that it leads away.
  await symlink(path.join(base, 'elsewhere'), path.join(root, 'out'))
  // Nothing ever creates `gone`, so `realpath` fails here while `lstat` still finds the link. That
  // difference tells a dangling link from a name that is merely missing.
  await symlink(path.join(base, 'gone'), path.join(root, 'dangling'))
  await symlink('.corvana', path.join(root, 'data'))
  await symlink('notes', path.join(root, 'inside'))
  await mkdir(path.join(root, '.git'))
  await symlink('.git', path.join(root, 'history'))
})
afterAll(() => rm(base, { force: true, recursive: true }))

describe("the user's files", () => {
  // `path.join` collapses the dots first, so `notes/../../x` arrives as `x` beside the root.
  // `data/tabs/new.json` takes the longest way: it doesn't exist, so the first look at real paths
  // lets it go, and only the path put together from the real `data/tabs` and the missing name is
  // found to lie in `.corvana`.
  it.each([
    ['notes/../../x', OUTSIDE],
    ['.', OUTSIDE],
    ['out', OUTSIDE],
    ['out/new.md', OUTSIDE],
    ['dangling/new.md', DANGLING],
    ['dangling', DANGLING],
    ['.corvana', RESERVED],
    ['.Corvana/tabs/x.json', RESERVED],
    ['.CORVANA', RESERVED],
    ['notes/../.corvana/workspace.json', RESERVED],
    ['data', RESERVED],
    ['data/tabs/new.json', RESERVED],
  ])('refuses %s', async (target, message) => {
    const refused = resolveWorkspaceEntryPath(root, path.join(root, target), { allowMissing: true })
    await expect(refused).rejects.toMatchObject({ message, name: 'WorkspacePathBoundaryError' })
  })

  it.each([
    ['.git', false],
    ['.Git/config', false],
    ['notes/.GIT/hooks/new', false],
    ['notes/.g\u200cit', false],
    ['history/config', false],
    ['.gitignore', true],
    ['.github/a.yml', true],
  ])('with Git spared, takes %s: %s', async (target, isTaken) => {
    const options = { allowMissing: true, sparesGit: true }
    // Turns the outcome into a boolean, where false stands for the refusal on behalf of Git, told
    // by its wording.
    const taken = resolveWorkspaceEntryPath(root, path.join(root, target), options).then(
      () => true,
      error => !error.message.includes('reserved for Git'),
    )
    expect(await taken).toBe(isTaken)
  })

  // `inside/a.md` is taken although it passes a link, because the link stays within the root; the
  // canonical path then differs from the resolved one. For `notes/new/b.md` two names are missing,
  // and both are put back behind the real `notes`.
  it.each([
    ['inside/a.md', 'notes/a.md'],
    ['notes/new/b.md', 'notes/new/b.md'],
    ['.corvana-notes', '.corvana-notes'],
  ])('accepts %s', async (target, canonical) => {
    const accepted = await resolveWorkspaceEntryPath(root, path.join(root, target), { allowMissing: true })
    expect(accepted).toEqual({
      canonicalPath: path.join(root, canonical),
      canonicalRootPath: root,
      resolvedPath: path.join(root, target),
    })
  })

  // A lookup can miss the folder and then find it there a moment later, which looks like a
  // dangling link until the second lookup succeeds.
  it('accepts a file in a folder that somebody makes at this moment', async () => {
    for (let round = 0; round < 200; round++) {
      const folder = path.join(base, 'elsewhere', `made ${round}`)
      const checks = Array.from({ length: 6 }, (_, index) =>
        resolveWorkspaceEntryPath(base, path.join(folder, `${index}.md`), { allowMissing: true }),
      )
      // Lets between 0 and 19 turns of the event loop pass, so that over the rounds the folder
      // appears at different steps of the six checks. Round 25, for example, waits 5 turns.
      for (let turn = 0; turn < round % 20; turn++) await new Promise(setImmediate)
      await mkdir(folder)
      await expect(Promise.all(checks)).resolves.toHaveLength(6)
    }
  })

  // The target is not below `link` as written, but it is below the real root, so it is spelled
  // anew from there: `notes/a.md` is joined to `link`.
  it('takes the real path of a file in a project that a link leads to', async () => {
    const link = path.join(base, 'link')
    await symlink(root, link)
    const file = path.join('notes', 'a.md')
    expect(await resolveWorkspaceEntryPath(link, path.join(root, file))).toEqual({
      canonicalPath: path.join(root, file),
      canonicalRootPath: root,
      resolvedPath: path.join(link, file),
    })
  })

  // These paths need no disk. The part below the canonical root is put behind `/p`:
  // `/private/p/Readme.md` gives `/p/Readme.md`, which differs from the request only in case and
  // is taken. `a.md` is another name than `link.md`, so there the request's own spelling stays.
  it.each([
    ['/p/README.MD', '/private/p/Readme.md', '/p/Readme.md'],
    ['/p/Caf\u00e9.md', '/private/p/Cafe\u0301.md', '/p/Cafe\u0301.md'],
    ['/p/link.md', '/private/p/a.md', '/p/link.md'],
  ])('%s is spelled as the disk spells %s', (resolvedPath, canonicalPath, spelled) => {
    const entry = { canonicalPath, canonicalRootPath: '/private/p', resolvedPath }
    expect(spelledOnDisk('/p', entry)).toBe(spelled)
  })

  it('refuses new names on Windows that its programs cannot open', async () => {
    vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
    try {
      const resolve = (name: string) =>
        resolveWorkspaceEntryPath(root, path.join(root, name), { allowMissing: true })
      // Only missing names are judged, each part of the path by itself: in `a /b.md` it is the
      // folder's closing space that is refused.
      for (const name of ['a.md:b', 'What?.md', 'con.md', 'LPT1', 'a.', 'a /b.md'])
        await expect(resolve(name), name).rejects.toThrow('Windows does not take the name')
      for (const name of ['contents.md', '.env', 'a b/ü.md', 'com10'])
        expect(await resolve(name)).toMatchObject({ resolvedPath: path.join(root, name) })
    } finally {
      vi.unstubAllGlobals()
    }
  })

  it("refuses a workspace inside a project's data directory, also through a link", async () => {
    await expect(assertRootNotReserved(path.join(root, '.Corvana', 'x'))).rejects.toThrow(RESERVED)
    // Nothing in this path as written is reserved; the real path of the link contains `.corvana`.
    await expect(assertRootNotReserved(path.join(root, 'data'))).rejects.toThrow(RESERVED)
  })
})

describe('the data directory', () => {
  // With no directory to resolve, the real path of its parent is taken and the rest appended, so
  // the target need not exist even without `allowMissing`.
  it('gives canonical paths before it exists', async () => {
    const target = path.join(base, 'elsewhere', '.corvana', 'assets', 'a')
    const { canonicalPath } = await resolveProjectDataPath(path.join(base, 'elsewhere'), target)
    expect(canonicalPath).toBe(target)
  })

  it('may be neither a link nor a file', async () => {
    const message = 'Corvana project state points outside the project workspace.'
    for (const [name, make] of [
      ['linked', (entry: string) => symlink(path.join(base, 'elsewhere'), entry)],
      ['file', (entry: string) => writeFile(entry, '')],
    ] as const) {
      const workspace = path.join(base, name)
      await mkdir(workspace)
      await make(path.join(workspace, '.corvana'))
      // The link is refused for leading out of the workspace, the file for being no directory.
      // Both end in the same message.
      await expect(assertProjectDataDirectory(workspace)).rejects.toThrow(message)
      await expect(
        resolveProjectDataPath(workspace, path.join(workspace, '.corvana', 'x'), { allowMissing: true }),
      ).rejects.toThrow('Corvana project state points outside its data directory.')
    }
  })

  it.runIf(process.platform === 'linux')('is refused where the system allows no folders', async () => {
    // Making a folder in `/proc` fails with ENOENT. The error must come through unchanged, as only
    // EEXIST is taken for success.
    await expect(assertProjectDataDirectory('/proc')).rejects.toMatchObject({ code: 'ENOENT' })
  })
})
