import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, link, open, rm } from 'node:fs/promises'
import path from 'node:path'
import { shortenedFileName } from './atomic-write.ts'
import { fileErrorCode } from './file-errors.ts'

/** File systems without hard links answer one of these. */
const NO_HARD_LINK = ['ENOSYS', 'ENOTSUP', 'EOPNOTSUPP', 'EISDIR', 'EPERM', 'EXDEV']

/** Gives a complete file its real name. Fails with EEXIST when the name is taken, and never replaces anything. */
export async function linkOrCopyExclusively(source: string, target: string): Promise<void> {
  try {
    await link(source, target)
  } catch (error) {
    if (!NO_HARD_LINK.includes(fileErrorCode(error) ?? '')) throw error
    await copyExclusively(source, target)
  }
}

async function copyExclusively(source: string, target: string): Promise<void> {
  try {
    await copyFile(source, target, constants.COPYFILE_EXCL)
  } catch (error) {
    // Whatever exists under the name belongs to somebody else; any other failure left a partial copy.
    if (fileErrorCode(error) !== 'EEXIST') await rm(target, { force: true })
    throw error
  }
}

/** Creates a file whole, or not at all when its name is taken (EEXIST). */
export async function createFileExclusively(filePath: string, content: string): Promise<void> {
  const temporary = path.join(
    path.dirname(filePath),
    `.${shortenedFileName(filePath)}.corvana-${randomUUID()}.tmp`,
  )
  try {
    const file = await open(temporary, 'wx')
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await linkOrCopyExclusively(temporary, filePath)
  } finally {
    await rm(temporary, { force: true })
  }
}
