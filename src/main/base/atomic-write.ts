import { randomBytes } from 'node:crypto'
import { type BigIntStats, constants } from 'node:fs'
import { access, copyFile, lstat, mkdir, open, readlink, realpath, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileErrorCode, isNotFound } from './file-errors.ts'
import { versionOf } from './file-version.ts'
import { isProcessAlive, processName } from './living-process.ts'
import { ReplacedFile } from './replaced-file.ts'
import { UserError } from './user-error.ts'

export interface AtomicWriteOptions {
  /** Creates the missing folders above the file. */
  createFolder?: boolean
  /** Permissions of a file that does not exist yet; an existing one keeps its own. */
  mode?: number
  /**
   * The path was checked and has no links in it. Whoever exchanges a folder on it for a link after the check must not have
   * the text elsewhere.
   */
  isChecked?: boolean
  /** The file is the user's: tags, comments and the date of its creation, which he gave it in the Finder, stay. */
  isOfUser?: boolean
  /** Called when only the replacing is left, which it can still refuse. */
  beforeReplace?: () => Promise<void>
}

/** A text, or bytes, which may come in several pieces. */
export type FileContent = string | Uint8Array | readonly Uint8Array[]

/**
 * Replaces a file's content whole or not at all: after a crash or on a full disk the old content is still there.
 * A link stays a link, because the file that it names is replaced.
 */
export async function writeFileAtomically(
  filePath: string,
  content: FileContent,
  options?: AtomicWriteOptions,
): Promise<void> {
  await writeVersion(filePath, content, options)
}

/** The same. Answers the version of what was written, unless somebody else has written there since. */
export async function writeVersion(
  filePath: string,
  content: FileContent,
  options: AtomicWriteOptions = {},
): Promise<string | undefined> {
  if (options.createFolder) await mkdir(path.dirname(filePath), { recursive: true })
  const { existingMode, target } = await fileToReplace(filePath)
  const temporary = temporaryPathFor(target)
  if (options.isChecked) await assertUnmoved(target)
  try {
    // Only macOS copies what belongs to a file beside its content.
    const isCopy = options.isOfUser === true && process.platform === 'darwin' && (await isWritable(target))
    if (isCopy) await copyFile(target, temporary, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
    const file = await open(temporary, isCopy ? 'r+' : 'wx', existingMode ?? options.mode ?? 0o666)
    let written: BigIntStats
    try {
      if (isCopy) await file.truncate()
      await file.writeFile(content)
      await Promise.all([
        // Without the flush a power cut after the rename can leave an empty file under the real name.
        file.sync(),
        // The process's umask may have narrowed the mode that `open` was given.
        existingMode !== undefined && file.chmod(existingMode),
      ])
      written = await file.stat({ bigint: true })
    } finally {
      await file.close()
    }
    if (options.isChecked) await assertUnmoved(target)
    const replaced = options.isOfUser ? await ReplacedFile.hold(target) : undefined
    try {
      await options.beforeReplace?.()
      await renameWhenFree(temporary, target)
    } catch (error) {
      await replaced?.release()
      throw error
    }
    replaced?.follow()
    const shown = await stat(target, { bigint: true }).catch(() => undefined)
    const isOurs =
      shown?.ino === written.ino && shown.mtimeNs === written.mtimeNs && shown.size === written.size
    return isOurs ? versionOf(shown) : undefined
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {
      // The write's own failure is the one to report; the next open of the project removes the leftover.
    })
    throw error
  }
}

async function assertUnmoved(filePath: string): Promise<void> {
  const folder = path.dirname(filePath)
  if ((await realpath(folder)) !== folder)
    throw new UserError('The folder was exchanged for a link while the file was saved.')
}

/** The copy of a locked file would be locked too, and could not even be deleted. */
function isWritable(filePath: string): Promise<boolean> {
  return access(filePath, constants.W_OK).then(
    () => true,
    () => false,
  )
}

/**
 * On Windows nobody can rename or replace a file that a virus scanner or an indexer is reading, which takes it a moment,
 * nor a folder with such a file in it.
 */
export async function renameWhenFree(source: string, target: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      const isBeingRead =
        process.platform === 'win32' && ['EACCES', 'EBUSY', 'EPERM'].includes(fileErrorCode(error) ?? '')
      if (!isBeingRead || attempt === 10) throw error
      await delay(attempt * 20)
    }
  }
}

/** Records are stored with two-space indentation and a final line feed, so that people can read and diff them. */
export function writeJsonAtomically(
  filePath: string,
  value: unknown,
  options?: AtomicWriteOptions,
): Promise<void> {
  return writeFileAtomically(filePath, serialiseRecord(value), options)
}

export function serialiseRecord(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`
}

const TEMPORARY_NAME =
  /(?:^\.upload-\d+-|\.\d+\.|^\..+\.migration-)([0-9a-f]{8}(?:-[0-9a-f]{4}){3})-[0-9a-f]{12}\.tmp$/

/** The last part of a temporary file's name: an id of its own, which begins with the name of the process that writes it. */
export function newTemporaryId(): string {
  const groups = /^(.{8})(.{4})(.{4})(.{4})$/.exec(processName())!.slice(1)
  return [...groups, randomBytes(6).toString('hex')].join('-')
}

/** Hidden, so that the file list doesn't show every save of a document as a file that comes and goes. */
function temporaryPathFor(target: string): string {
  const name = `.${shortenedFileName(target)}.${process.pid}.${newTemporaryId()}.tmp`
  return path.join(path.dirname(target), name)
}

/** Leaves room for a temporary file's suffix: file systems take 255 bytes, which a long name uses up alone. */
export function shortenedFileName(filePath: string): string {
  const name = path.basename(filePath)
  return Buffer.byteLength(name) > 180 ? name.slice(0, 60) : name
}

/** The name of the process that writes a record or an asset upload under this temporary name, or undefined. */
export function temporaryFileOwner(fileName: string): string | undefined {
  return TEMPORARY_NAME.exec(fileName)?.[1]?.replaceAll('-', '')
}

/** What another machine began is its own business, until it has plainly been given up. */
const ABANDONED_AFTER_MS = 24 * 60 * 60 * 1000

/** Whether whoever began this change has ended without finishing it. The file tells when it last got on with it. */
export async function isAbandoned(owner: string, filePath: string): Promise<boolean> {
  const isAlive = await isProcessAlive(owner)
  if (isAlive !== undefined) return !isAlive
  const entry = await lstat(filePath).catch(() => undefined)
  return entry !== undefined && Date.now() - entry.mtimeMs > ABANDONED_AFTER_MS
}

/** The file itself, or the one that a link names, with its permissions when it exists. */
async function fileToReplace(filePath: string): Promise<{ target: string; existingMode?: number }> {
  const entry = await lstat(filePath).catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
  if (!entry) return { target: filePath }
  if (!entry.isSymbolicLink()) return { existingMode: entry.mode & 0o7777, target: filePath }
  return fileToReplace(path.resolve(await realpath(path.dirname(filePath)), await readlink(filePath)))
}
