import {
  chmod,
  lstat,
  mkdir,
  mkdtemp,
  open,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { writeFileAtomically, writeVersion } from './atomic-write.ts'
import { renameExclusively } from './exclusive-copy.ts'
import { fileVersion } from './file-version.ts'

vi.mock('node:fs/promises', async load => {
  const files = await load<typeof import('node:fs/promises')>()
  return { ...files, rename: vi.fn(files.rename) }
})

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'corvana-write-'))
})
afterEach(() => rm(folder, { force: true, recursive: true }))

it('keeps the permissions of the file that it replaces', async () => {
  const file = path.join(folder, 'run.sh')
  await writeFile(file, 'old')
  await chmod(file, 0o757)
  await writeFileAtomically(file, 'new')
  expect((await stat(file)).mode & 0o777).toBe(0o757)
  expect(await readFile(file, 'utf8')).toBe('new')
})

it('leaves nothing of the old text where it writes over a copy', async () => {
  const file = path.join(folder, 'note.md')
  await writeFile(file, 'a long old text', { mode: 0o640 })
  await onPlatform('darwin', () => writeFileAtomically(file, 'new', { isOfUser: true }))
  expect(await readFile(file, 'utf8')).toBe('new')
  expect((await stat(file)).mode & 0o777).toBe(0o640)
  await chmod(file, 0o440)
  await onPlatform('darwin', () => writeFileAtomically(file, 'newer', { isOfUser: true }))
  expect(await readFile(file, 'utf8')).toBe('newer')
  expect(await readdir(folder)).toEqual(['note.md'])
})

it('writes through a link to the file behind it, whether that exists or not', async () => {
  for (const name of ['real.md', 'missing.md']) {
    const link = path.join(folder, `link-${name}`)
    if (name === 'real.md') await writeFile(path.join(folder, name), 'old')
    await symlink(name, link)
    await writeFileAtomically(link, 'new')
    expect((await lstat(link)).isSymbolicLink()).toBe(true)
    expect(await readFile(path.join(folder, name), 'utf8')).toBe('new')
  }
})

it('leaves nothing behind when it fails', async () => {
  const target = path.join(folder, 'taken')
  await mkdir(path.join(target, 'full'), { recursive: true })
  await expect(writeFileAtomically(target, 'new')).rejects.toThrow()
  expect(await readdir(folder)).toEqual(['taken'])
})

it('waits on Windows for a program that is reading the old file', async () => {
  const file = path.join(folder, 'note.md')
  await writeFile(file, 'old')
  const isBeingRead = Object.assign(new Error('In use.'), { code: 'EPERM' })
  vi.mocked(rename).mockRejectedValueOnce(isBeingRead).mockRejectedValueOnce(isBeingRead)
  await onPlatform('win32', () => writeFileAtomically(file, 'new'))
  expect(await readFile(file, 'utf8')).toBe('new')
})

it('tells the version of what it has written, and none where somebody else was quicker', async () => {
  const file = path.join(folder, 'note.md')
  expect(await writeVersion(file, 'one')).toBe(await fileVersion(file))
  const move = vi.mocked(rename).getMockImplementation()!
  vi.mocked(rename).mockImplementationOnce(async (...paths) => {
    await move(...paths)
    await writeFile(file, 'two')
  })
  expect(await writeVersion(file, 'new')).toBeUndefined()
})

it('leaves a file that cannot be renamed on Windows under its one name', async () => {
  const file = path.join(folder, 'open.docx')
  await writeFile(file, 'text')
  const isOpen = Object.assign(new Error('In use.'), { code: 'EBUSY' })
  vi.mocked(rename).mockRejectedValue(isOpen)
  try {
    const renamed = onPlatform('win32', () => renameExclusively(file, path.join(folder, 'new.docx')))
    await expect(renamed).rejects.toThrow(isOpen)
  } finally {
    vi.mocked(rename).mockReset()
  }
  expect(await readdir(folder)).toEqual(['open.docx'])
})

async function onPlatform(platform: NodeJS.Platform, work: () => Promise<void>): Promise<void> {
  vi.stubGlobal('process', Object.create(process, { platform: { value: platform } }))
  try {
    await work()
  } finally {
    vi.unstubAllGlobals()
  }
}

it('writes a file whose name leaves no room for a suffix', async () => {
  const file = path.join(folder, `${'文'.repeat(84)}.md`)
  await writeFileAtomically(file, 'new')
  expect(await readFile(file, 'utf8')).toBe('new')
})

it('puts nothing behind a link that has taken the place of a checked folder', async () => {
  const real = await realpath(folder)
  await mkdir(path.join(real, 'outside'))
  await symlink(path.join(real, 'outside'), path.join(real, 'notes'), 'junction')
  const write = writeFileAtomically(path.join(real, 'notes', 'a.md'), 'new', { isChecked: true })
  await expect(write).rejects.toThrow('exchanged for a link')
  expect(await readdir(path.join(real, 'outside'))).toEqual([])
})

it('a program that has the file open and adds to it is heard further on', async () => {
  const file = path.join(folder, 'log.md')
  await writeFile(file, 'old\n')
  const log = await open(file, 'a')
  await writeFileAtomically(file, 'new\n', { isOfUser: true })
  await log.appendFile('added\n')
  await vi.waitFor(async () => expect(await readFile(file, 'utf8')).toBe('new\nadded\n'), 5000)
  await writeFileAtomically(file, 'newer\n', { isOfUser: true })
  await log.appendFile('last\n')
  await log.close()
  await vi.waitFor(async () => expect(await readFile(file, 'utf8')).toBe('newer\nlast\n'), 5000)
})
