/*
 * Runs the operations on workspace entries against real files and checks both their answers and
 * what is on the disk afterwards. Before each test a new fixture opens a workspace, whose root the
 * small helpers use to turn short names into paths; afterwards the fixture is removed. A taken
 * name is mostly reported as an answer, while a forbidden request is an error, and in both cases
 * the tests look for files that were changed all the same. Some tests exchange folders for links
 * in the middle of an operation, to see that nothing outside is touched.
 */
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { importEntry, moveEntry } from '../base/entry-changes.ts'
import { projectServices } from '../project/project-services.ts'
import { projectStore } from '../project/project-store.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import {
  copyWorkspaceEntry,
  importWorkspaceEntries,
  moveWorkspaceEntries,
  moveWorkspaceEntry,
} from './entry-transfers.ts'
import {
  createWorkspaceEntry,
  deleteWorkspaceEntry,
  renameWorkspaceDocument,
  renameWorkspaceEntry,
} from './workspace-entries.ts'

let fixture: StoreFixture
let root: string
beforeEach(async () => {
  fixture = await StoreFixture.create()
  root = (await fixture.open()).root
})
afterEach(() => fixture.remove())

const at = (name: string) => path.join(root, name)
const read = (name: string) => readFileSync(at(name), 'utf8')
/**
 * The workspace's own data directory is left out, so that a test compares only the entries that it
 * is about.
 */
const list = (name = '') => readdirSync(at(name)).filter(entry => entry !== '.corvana')
/**
 * Writes straight to the disk, as another program would, and creates the folders on the way.
 */
function write(files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(at(name)), { recursive: true })
    writeFileSync(at(name), text)
  }
}

/**
 * The accent is a character of its own after the "e". It looks like "é" written as one character,
 * but the two names differ in their bytes.
 */
const DECOMPOSED = 'Cafe\u0301.md'

describe('a new entry', () => {
  // A document gets its extension, and a heading in which the asterisks are escaped, though the
  // file name keeps them plain. An extension that is already there is not doubled. Without a file
  // type the name is still trimmed, and a JSON file starts as an empty object rather than as an
  // empty file.
  it.each([
    [{ fileType: 'document', name: 'Plan *1*' }, 'Plan *1*.md', '# Plan \\*1\\*\n'],
    [
      { fileType: 'canvas', name: 'Board.canvas' },
      'Board.canvas',
      '{\n  "type": "canvas",\n  "version": 1\n}\n',
    ],
    [{ name: ' data.json ' }, 'data.json', '{}\n'],
  ] as const)('%j', async (request, name, content) => {
    const created = await createWorkspaceEntry(root, { directoryPath: root, kind: 'file', ...request })
    expect(created).toMatchObject({ name, path: at(name), status: 'completed' })
    expect(read(name)).toBe(content)
  })

  // Names count as the same if they differ only in letter case or in how an accent is composed,
  // even on a disk that could hold both. "Café" is asked for without an extension and still meets
  // the existing file, so the comparison is made with the full name.
  it.each([
    [DECOMPOSED, 'Caf\u00e9'],
    ['README.md', 'readme.md'],
  ])('conflicts with %s when it is called %s', async (existingName, name) => {
    write({ [existingName]: 'old' })
    const request = { directoryPath: root, fileType: 'document', kind: 'file', name } as const
    // The answer gives the existing name in its own spelling, not in the one that was asked for.
    expect(await createWorkspaceEntry(root, request)).toMatchObject({
      conflict: { existingName },
      status: 'conflict',
    })
    expect(list()).toEqual([existingName])
    expect(read(existingName)).toBe('old')
  })

  it('is refused outside the project and in its data directory', async () => {
    const create = (directoryPath: string, name: string) =>
      createWorkspaceEntry(root, { directoryPath, kind: 'directory', name })
    await expect(create(path.dirname(root), 'x')).rejects.toThrow(
      'The destination is outside the current workspace.',
    )
    // The capital letter matters: the data directory is reserved in other spellings too, as some
    // file systems take them for the same folder.
    await expect(create(at('.Corvana'), 'x')).rejects.toThrow('reserved')
    await expect(create(root, '../x')).rejects.toThrow('File or folder name is invalid.')
  })
})

describe('renaming', () => {
  it('changes the letter case alone, but never takes a name from a sibling', async () => {
    write({ 'a.md': 'a', 'notes.txt': 'n' })
    // Every call starts from `notes.txt`, so the rename that succeeds in changing the name has to
    // come last.
    const rename = (name: string) => renameWorkspaceEntry(root, { entryPath: at('notes.txt'), name })
    expect(await rename('A.md')).toMatchObject({ conflict: { existingName: 'a.md' } })
    // An entry does not conflict with itself, so its present name is accepted.
    expect(await rename('notes.txt')).toMatchObject({ status: 'completed' })
    expect(await rename('Notes.txt')).toEqual({
      entryPath: at('Notes.txt'),
      name: 'Notes.txt',
      status: 'completed',
    })
    expect(list()).toEqual(['Notes.txt', 'a.md'])
  })

  it('of the letter case works where the file system takes both spellings for one entry', async () => {
    // Two names of one file are how such a file system looks from outside.
    write({ 'notes.txt': 'n' })
    linkSync(at('notes.txt'), at('Notes.txt'))
    // The target exists, but it is the same file as the source. It must not count as taken, and
    // the content must survive the removal of the old name.
    await moveEntry(root, at('notes.txt'), at('Notes.txt'))
    expect(read('Notes.txt')).toBe('n')
  })

  it('of a document sets its heading below the front matter', async () => {
    write({ 'Old.md': '---\ntags: x\n---\n# Old\n\nText' })
    // The title goes into the file name as it is, but into the heading with its asterisks escaped,
    // or Markdown would read them as emphasis.
    expect(await renameWorkspaceDocument(root, { entryPath: at('Old.md'), title: 'New *one*' })).toEqual({
      entryPath: at('New *one*.md'),
      name: 'New *one*.md',
      status: 'completed',
      title: 'New *one*',
    })
    expect(list()).toEqual(['New *one*.md'])
    expect(read('New *one*.md')).toBe('---\ntags: x\n---\n# New \\*one\\*\n\nText')
  })

  // The heading differs from the file name "README", so it is not a copy of the title and only the
  // file is renamed. In the test above, "Old" was both.
  it('of a document with a heading of its own leaves the text alone', async () => {
    write({ 'README.md': '# The *great* project\n' })
    await renameWorkspaceDocument(root, { entryPath: at('README.md'), title: 'Read me' })
    expect(read('Read me.md')).toBe('# The *great* project\n')
  })

  it('of a document without a title numbers the file and leaves the text alone', async () => {
    write({ 'Untitled.md': '', 'a.md': '# \n\nText' })
    // "Untitled" is taken, so the file and the title in the answer get the number 2. The empty
    // heading stays empty instead of being filled with that makeshift title.
    const request = { entryPath: at('a.md'), preserveEmptyTitle: true, title: 'Untitled' }
    expect(await renameWorkspaceDocument(root, request)).toMatchObject({
      name: 'Untitled (2).md',
      title: 'Untitled (2)',
    })
    expect(read('Untitled (2).md')).toBe('# \n\nText')
  })

  it('of a document that can not be rewritten leaves it as it was', async () => {
    write({ 'a/old.md': '# Old' })
    // The next buffer that is turned into a string fails, and only that one. The document must
    // then be found under its old name, not renamed with a heading that does not match.
    const failure = vi.spyOn(Buffer.prototype, 'toString').mockImplementationOnce(() => {
      throw new Error('unreadable')
    })
    await expect(renameWorkspaceDocument(root, { entryPath: at('a/old.md'), title: 'New' })).rejects.toThrow()
    // The method belongs to all buffers, so the real one has to be back before anything else uses
    // it.
    failure.mockRestore()
    expect(list('a')).toEqual(['old.md'])
  })
})

describe('moving', () => {
  it('moves nothing when one of the names is taken', async () => {
    write({ 'a.md': 'a', 'b/c.md': 'c', 'b/x.md': 'x', 'target/A.MD': 'old' })
    const move = (...names: string[]) =>
      moveWorkspaceEntries(root, { entryPaths: names.map(at), targetDirectoryPath: at('target') })
    // `b/c.md` is free to move, but `a.md` meets `A.MD`. Neither moves, and the answer names the
    // entry that is in the way.
    expect(await move('b/c.md', 'a.md')).toEqual({
      names: ['A.MD'],
      reason: 'name-conflict',
      status: 'cancelled',
    })
    expect(list('target')).toEqual(['A.MD'])
    // `b/c.md` goes along inside `b` and is not moved a second time, and `target/A.MD` is already
    // where it should go. Neither of them counts as a conflict.
    expect(await move('b', 'b/c.md', 'target/A.MD')).toEqual({ status: 'completed' })
    expect([list(), list('target/b')]).toEqual([
      ['a.md', 'target'],
      ['c.md', 'x.md'],
    ])
  })

  it('is refused where it would lose something', async () => {
    write({ 'a/b/c.md': '', 'c.md': '' })
    symlinkSync(at('a'), at('link'))
    const move = (name: string, target: string) =>
      moveWorkspaceEntry(root, { entryPath: at(name), targetDirectoryPath: at(target) })
    const intoItself = 'A folder cannot be moved into itself or one of its children.'
    await expect(move('a', 'a/b')).rejects.toThrow(intoItself)
    // The link leads to `a` itself, so the check has to go by the real path of the target and not
    // by its name.
    await expect(move('a', 'link')).rejects.toThrow(intoItself)
    await expect(move('link', 'a')).rejects.toThrow('Symbolic links cannot be moved.')
    await expect(move('c.md', 'a/b')).rejects.toThrow('already exists in the destination.')
    await expect(move('c.md', 'c.md')).rejects.toThrow('The destination is not a folder.')
    // This is the root of the workspace, which can't be moved into a part of itself.
    await expect(move('.', 'a')).rejects.toThrow('The workspace has changed.')
  })

  // The test needs a second file system, because a plain rename does not work across two of them
  // and the entries have to be copied and then removed.
  test.skipIf(!existsSync('/dev/shm'))(
    'keeps links as they are on another volume, and what is new in the source',
    async () => {
      const other = mkdtempSync('/dev/shm/corvana-')
      try {
        write({ 'a/b/x.md': 'x', 'a/y.md': 'y' })
        // The target of the link is relative and must arrive as the same text. Following the link
        // would turn it into a second copy of `y.md`.
        symlinkSync('../y.md', at('a/b/link'))
        const target = path.join(other, 'a')
        // Both volumes lie below it.
        await moveEntry('/', at('a'), target)
        expect(list()).toEqual([])
        expect([readdirSync(target), readlinkSync(path.join(target, 'b/link'))]).toEqual([
          ['b', 'y.md'],
          '../y.md',
        ])
      } finally {
        // This folder is not part of the fixture, whose removal would leave it behind.
        rmSync(other, { recursive: true })
      }
    },
  )
})

test('a folder that is exchanged for a link during a copy leads nowhere', async () => {
  write({ 'source.md': 'x', 'to/note.md': 'n' })
  const outside = fixture.path('outside')
  mkdirSync(outside)
  // The folder gives up its name to a link that leads outside, so the path that the import was
  // given now points to another place.
  const exchange = async () => {
    renameSync(at('to'), at('away'))
    symlinkSync(outside, at('to'))
  }
  // Whether the import fails or still reaches the real folder does not matter here. What counts is
  // that nothing was written through the link.
  await importEntry(root, at('source.md'), at('to/copy.md'), exchange).catch(() => undefined)
  expect(readdirSync(outside)).toEqual([])
})

test('pictures stay claimed by the files that cite them, wherever those go', async () => {
  const store = projectStore()
  const { asset } = await store.saveWorkspaceAssetWithMetadata(root, { content: Buffer.from('picture') })
  // The picture has to be saved first, since the note cites it by the address that the store
  // returned.
  await store.saveWorkspaceFile(root, at('a/note.md'), `![](${asset.src})`)
  await copyWorkspaceEntry(root, { entryPath: at('a'), targetDirectoryPath: root })
  await renameWorkspaceEntry(root, { entryPath: at('a'), name: 'b' })
  // The note has now moved twice, from `a/note.md` to `b/note.md` and on to `b/Plan.md`, and its
  // claim has to follow both times.
  await renameWorkspaceDocument(root, { entryPath: at('b/note.md'), title: 'Plan' })
  // Gives one list of pictures for each file at or below the name: `[[sha256]]` is one file with
  // one picture, and `[]` means that no claim is left.
  const claims = (name: string) =>
    store.runWorkspaceAssetTransaction(root, async (_setSource, lock) => [
      ...(await store.fileAssetSources(lock, root, at(name))).values(),
    ])
  expect(await claims('a copy/note.md')).toEqual([[asset.sha256]])
  expect(await claims('b/Plan.md')).toEqual([[asset.sha256]])
  // A claim that stayed at an old path would keep the picture in use for a file that no longer
  // exists.
  expect([await claims('a'), await claims('b/note.md')]).toEqual([[], []])
})

describe('copying', () => {
  it('finds a name of its own', async () => {
    write({ '.env': 'e', 'report.pdf': 'r' })
    const copy = async (name: string) =>
      (await copyWorkspaceEntry(root, { entryPath: at(name), targetDirectoryPath: root })).name
    // The first copy has no number and the second gets 2. In `.env` the dot starts the name and
    // not an extension, so the addition goes to the end.
    expect([await copy('report.pdf'), await copy('report.pdf'), await copy('.env')]).toEqual([
      'report copy.pdf',
      'report copy 2.pdf',
      '.env copy',
    ])
  })

  it('takes in what lies outside, but no links', async () => {
    write({ 'a.md': 'a' })
    const outside = fixture.path('outside')
    mkdirSync(path.join(outside, 'folder'), { recursive: true })
    writeFileSync(path.join(outside, 'folder', 'x'), 'x')
    writeFileSync(path.join(outside, 'A.md'), 'new')
    const add = (...sourcePaths: string[]) =>
      importWorkspaceEntries(root, { sourcePaths, targetDirectoryPath: root })
    const folder = path.join(outside, 'folder')
    // The folder comes first and has a free name, but it is not imported either: one conflict
    // stops the whole import.
    expect(await add(folder, path.join(outside, 'A.md'))).toMatchObject({
      importedPaths: [],
      names: ['a.md'],
    })
    // `a.md` already lies in the destination. It is neither a conflict nor copied, and the answer
    // lists only the folder.
    expect(await add(folder, at('a.md'))).toMatchObject({
      importedPaths: [at('folder')],
      status: 'completed',
    })
    expect([read('folder/x'), read('a.md')]).toEqual(['x', 'a'])

    symlinkSync('x', path.join(outside, 'folder', 'link'))
    // The folder from the import above has to go, or its name would be a conflict before the link
    // could be the reason for the refusal.
    rmSync(at('folder'), { recursive: true })
    await expect(add(folder)).rejects.toThrow('Symbolic links cannot be imported.')
    await expect(add(at('.corvana'))).rejects.toThrow('reserved')
    // Without the link, the only thing left to refuse is that this folder contains the workspace
    // into which it would be imported.
    rmSync(path.join(outside, 'folder', 'link'))
    await expect(add(fixture.path())).rejects.toThrow('A folder cannot be imported into itself.')
    expect(list()).toEqual(['a.md'])
  })
})

describe('deleting', () => {
  // Removes the entry for good and records the call, so a test can see whether the trash was asked
  // at all.
  const trash = vi.fn(async (entry: string) => rmSync(entry, { recursive: true }))
  beforeEach(() => {
    // Forgets the calls of the test before, but keeps the implementation.
    trash.mockClear()
    // No folder, so that there can be no trash but the one here.
    vi.stubEnv('XDG_DATA_HOME', import.meta.filename)
  })
  afterEach(() => vi.unstubAllEnvs())

  it('asks for what the caller expects, and for every open document', async () => {
    write({ 'a/x.md': '', 'y.md': '' })
    const remove = (name: string, options = {}) =>
      deleteWorkspaceEntry(root, { entryPath: at(name), ...options }, trash)
    await expect(remove('a', { kind: 'file' })).rejects.toThrow('This path is a folder, not a file.')
    await expect(remove('y.md', { kind: 'directory' })).rejects.toThrow('This path is a file, not a folder.')
    // To expect a folder is not enough if it has content: that also takes `recursive`, as in the
    // last call below.
    await expect(remove('a', { kind: 'directory' })).rejects.toThrow('The folder is not empty.')
    // One answer of `false` means that an editor did not close. The deletion has to stop there, or
    // an open document would lose its file.
    const office = vi.spyOn(projectServices, 'closeOfficeEditors').mockResolvedValueOnce(false)
    await expect(remove('a')).rejects.toThrow('an Office document is still open')
    expect(office).toHaveBeenCalledWith(at('a'))
    // Each refusal above came before the trash was asked, so the folder is still whole for the
    // call that follows.
    expect(trash).not.toHaveBeenCalled()
    expect(await remove('a', { kind: 'directory', recursive: true })).toEqual({ entryPath: at('a') })
    expect(trash).toHaveBeenCalledWith(at('a'))
  })

  it('says so when the trash does not take the entry', async () => {
    write({ 'a.md': 'a' })
    trash.mockRejectedValueOnce(new Error('no trash here'))
    // A failing trash must not lead to a permanent deletion: the error names the entry, and the
    // file is still there.
    await expect(deleteWorkspaceEntry(root, { entryPath: at('a.md') }, trash)).rejects.toThrow(
      '"a.md" could not be moved to the Trash, so it was not deleted.',
    )
    expect(read('a.md')).toBe('a')
  })

  it('says so when the trash was led to another folder', async () => {
    write({ 'a/x.md': 'mine' })
    mkdirSync(fixture.path('outside'))
    writeFileSync(fixture.path('outside/x.md'), '')
    // The folder changes its name while the trash is at work, and a link takes its place. The path
    // `a/x.md` then leads to the file outside, and that is the one removed. The path is empty
    // afterwards, but this does not show that the right file has gone: it lives on as `b/x.md`, so
    // success must not be reported.
    trash.mockImplementationOnce(async entry => {
      renameSync(at('a'), at('b'))
      symlinkSync(fixture.path('outside'), at('a'))
      rmSync(entry)
    })
    await expect(deleteWorkspaceEntry(root, { entryPath: at('a/x.md') }, trash)).rejects.toThrow(
      'it was not deleted',
    )
    expect(read('b/x.md')).toBe('mine')
  })

  it.runIf(process.platform === 'linux')('lets file managers put everything back', async () => {
    // With a usable data folder the entries go into the trash directory inside it, and the
    // function that was passed in is not called.
    vi.stubEnv('XDG_DATA_HOME', fixture.path('data'))
    const inTrash = (name: string) => fixture.path('data/Trash', name)
    // Both files have the same name and path, so the second must not replace the first in the
    // trash. It gets a 2 before its extension.
    for (const text of ['first', 'second']) {
      write({ 'a/50 % ü.md': text })
      await deleteWorkspaceEntry(root, { entryPath: at('a/50 % ü.md') }, trash)
    }
    // The folder is empty by now and goes into the trash as an entry of its own.
    await deleteWorkspaceEntry(root, { entryPath: at('a') }, trash)
    expect(trash).not.toHaveBeenCalled()
    expect(list()).toEqual([])
    expect(readdirSync(inTrash('files')).sort()).toEqual(['50 % ü.2.md', '50 % ü.md', 'a'])
    expect(readFileSync(inTrash('files/50 % ü.2.md'), 'utf8')).toBe('second')
    // The record keeps the original path, without the 2, so that the file can go back under its
    // old name. The path is percent-encoded by its UTF-8 bytes: a space is %20, the percent sign
    // is %25 and "ü" is %C3%BC, while the slashes stay as they are.
    expect(readFileSync(inTrash('info/50 % ü.2.md.trashinfo'), 'utf8')).toMatch(
      new RegExp(
        `^\\[Trash Info\\]\nPath=${at('a/50%20%25%20%C3%BC.md')}\nDeletionDate=[-0-9]{10}T[:0-9]{8}\n$`,
      ),
    )
  })
})
