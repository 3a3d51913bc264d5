import { constants } from 'node:fs'
import { type FileHandle, open, realpath, stat } from 'node:fs/promises'
import { UserError } from './user-error.ts'

/** Something else stands where a file should: a pipe, a device, or what a link has led to since it was checked. */
export class NotAFileError extends UserError {
  override name = 'NotAFileError'

  constructor(filePath: string) {
    super(`"${filePath}" is not an ordinary file.`)
  }
}

export interface ReadFileOptions {
  /**
   * The path was checked and has no links in it. Whoever exchanges a part of it for a link after the check must not lead
   * the read elsewhere.
   */
  isChecked?: boolean
}

/**
 * Reads a whole file, if it is one. A folder may come from anywhere, and opening a pipe in it would wait for its other end
 * for ever, and keep the process from ending.
 */
export async function readFileBytes(filePath: string, options?: ReadFileOptions): Promise<Buffer> {
  const file = await openFile(filePath, options)
  try {
    return await file.readFile()
  } finally {
    await file.close()
  }
}

/** Opens it to be read. */
export async function openFile(filePath: string, { isChecked }: ReadFileOptions = {}): Promise<FileHandle> {
  // Windows has neither flag; the comparison below has to do there.
  const { O_NOFOLLOW = 0, O_NONBLOCK = 0, O_RDONLY } = constants
  const file = await open(filePath, O_RDONLY | O_NONBLOCK | (isChecked ? O_NOFOLLOW : 0)).catch(error => {
    if (['ELOOP', 'ENXIO'].includes(error.code)) throw new NotAFileError(filePath)
    throw error
  })
  try {
    const opened = await file.stat()
    if (opened.isDirectory()) throw Object.assign(new Error(`"${filePath}" is a folder.`), { code: 'EISDIR' })
    if (!opened.isFile()) throw new NotAFileError(filePath)
    if (isChecked) {
      const [named, realFile] = await Promise.all([stat(filePath), realpath(filePath)])
      if (realFile !== filePath || opened.dev !== named.dev || opened.ino !== named.ino)
        throw new NotAFileError(filePath)
    }
    return file
  } catch (error) {
    await file.close()
    throw error
  }
}

export async function readFileText(filePath: string, options?: ReadFileOptions): Promise<string> {
  return (await readFileBytes(filePath, options)).toString('utf8')
}
