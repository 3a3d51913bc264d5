import { randomUUID } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { cp, link, lstat, mkdir, open, rm, rmdir, unlink } from 'node:fs/promises'
import path from 'node:path'
import { renameWhenFree, shortenedFileName } from './atomic-write.ts'
import { fileErrorCode, isNotFound } from './file-errors.ts'

/*
 * New names for files and folders. Nothing here replaces an entry: when the name is taken, the operation fails with a
 * code that `isNameTaken` knows. And no name ever stands for half an entry.
 */

export function isNameTaken(error: unknown): boolean {
  return ['EEXIST', 'ENOTEMPTY'].includes(fileErrorCode(error) ?? '')
}

export function nameTakenError(entryPath: string, cause?: unknown): Error {
  return Object.assign(new Error(`"${entryPath}" exists.`, { cause }), { code: 'EEXIST' })
}

/** Where an entry is made before it gets its name. Hidden, so that neither listings nor watchers tell of it. */
export function unfinishedPathFor(target: string): string {
  return path.join(path.dirname(target), `.${shortenedFileName(target)}.corvana-${randomUUID()}.tmp`)
}

export function isUnfinishedPath(entryPath: string): boolean {
  return /^\..*\.corvana-[0-9a-f-]{36}\.tmp$/.test(path.basename(entryPath))
}

/** Creates a file whole. `beforeRename` may refuse by throwing. */
export async function createFileExclusively(
  filePath: string,
  content: string,
  unfinished: string = unfinishedPathFor(filePath),
  beforeRename: () => Promise<void> = async () => {},
): Promise<void> {
  try {
    const file = await open(unfinished, 'wx')
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await beforeRename()
    await renameExclusively(unfinished, filePath)
  } finally {
    await rm(unfinished, { force: true })
  }
}

/** Copies a file, or a folder with the links in it as they are. `accept` sees each path first, and may refuse by throwing. */
export async function copyExclusively(
  source: string,
  target: string,
  unfinished: string,
  accept: (source: string) => Promise<void> = async () => {},
  beforeRename: () => Promise<void> = async () => {},
): Promise<void> {
  try {
    await cp(source, unfinished, {
      errorOnExist: true,
      filter: async entry => {
        await accept(entry)
        return true
      },
      force: false,
      // Where the file system can, a copy shares its content with the original until one of them changes.
      mode: constants.COPYFILE_FICLONE,
      preserveTimestamps: true,
      recursive: true,
      verbatimSymlinks: true,
    })
    await beforeRename()
    await renameExclusively(unfinished, target)
  } finally {
    await rm(unfinished, { force: true, recursive: true })
  }
}

/** Gives an entry another path on the same volume; on another one it fails with EXDEV. */
export async function renameExclusively(source: string, target: string): Promise<void> {
  const entry = await lstat(source)
  if (entry.isFile() && (await linkExclusively(source, target))) return removeOldName(source, target)
  if (entry.isDirectory() && process.platform === 'win32') return renameFolderOnWindows(source, target)
  await claimName(entry, target)
  try {
    await renameWhenFree(source, target)
  } catch (error) {
    await releaseName(target)
    throw error
  }
}

async function linkExclusively(source: string, target: string): Promise<boolean> {
  // There a file that a program has open takes a second name, but doesn't lose the first; and what lies in a folder of
  // OneDrive takes none.
  if (process.platform === 'win32') return false
  try {
    await link(source, target)
    return true
  } catch (error) {
    // File systems without hard links say so in many ways.
    if (!['EEXIST', 'ENOENT', 'EXDEV'].includes(fileErrorCode(error) ?? '')) return false
    throw error
  }
}

/** Another program may have saved a newer file under the old name since it was linked; that one stays. */
async function removeOldName(source: string, target: string): Promise<void> {
  if (!(await isSameFile(source, target))) return
  await unlink(source).catch(async error => {
    if (isNotFound(error)) return
    // From a folder that can't be changed nothing is moved, so there is no second name either.
    if (await isSameFile(source, target)) await unlink(target)
    throw error
  })
}

/** Whether two names stand for one entry. */
export async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all(
    [one, other].map(name =>
      lstat(name, { bigint: true }).catch(error => {
        if (isNotFound(error)) return undefined
        throw error
      }),
    ),
  )
  return a !== undefined && b !== undefined && a.ino === b.ino && a.dev === b.dev
}

/** An empty entry of the same kind, over which the real one can be renamed. */
async function claimName(entry: Stats, target: string): Promise<void> {
  if (entry.isDirectory()) await mkdir(target)
  else await (await open(target, 'wx')).close()
}

/** Removes an empty entry that was to hold a name. One that somebody has filled since is theirs. */
export async function releaseName(target: string): Promise<void> {
  const entry = await lstat(target).catch(() => undefined)
  if (entry?.isFile() && entry.size === 0) await unlink(target)
  // Fails for a folder with content, as it should.
  if (entry?.isDirectory()) await rmdir(target).catch(() => {})
}

/** Windows renames no folder over another one, so that the plain call is exclusive; only its error has to be told apart. */
async function renameFolderOnWindows(source: string, target: string): Promise<void> {
  await renameWhenFree(source, target).catch(async error => {
    const isTaken = await lstat(target).then(
      () => true,
      () => false,
    )
    throw isTaken ? nameTakenError(target, error) : error
  })
}
