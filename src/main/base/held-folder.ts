import { constants } from 'node:fs'
import { open, readlink, realpath } from 'node:fs/promises'
import { fileErrorCode } from './file-errors.ts'
import { UserError } from './user-error.ts'

/**
 * A folder that was checked, for a change in it. Whoever exchanges it, or one above it, for a link after the check must not
 * have the change elsewhere.
 */
export interface HeldFolder {
  /** The way to it. Linux has one that leads to the open folder, whatever becomes of its name. */
  path: string
  /** Elsewhere only another look tells, which each step of a change needs. */
  assertUnmoved(): Promise<void>
  release(): Promise<void>
}

/** `folder` is the real path that the check has found. */
export async function holdFolder(folder: string): Promise<HeldFolder> {
  const assertUnmoved = async () => {
    if ((await realpath(folder)) !== folder) throw exchanged()
  }
  const { O_DIRECTORY, O_RDONLY } = constants
  const opened =
    process.platform === 'linux' &&
    (await open(folder, O_RDONLY | O_DIRECTORY).catch(error => {
      // Files can be put into a folder that can't be read.
      if (fileErrorCode(error) === 'EACCES') return undefined
      throw error
    }))
  if (opened) {
    const held = `/proc/self/fd/${opened.fd}`
    // Not `realpath`, which follows the name that it finds here, and fails when that is gone a moment later.
    const realFolder = await readlink(held).catch(() => undefined)
    if (realFolder === folder)
      return { assertUnmoved: async () => {}, path: held, release: () => opened.close() }
    await opened.close()
    if (realFolder !== undefined) throw exchanged()
  }
  await assertUnmoved()
  return { assertUnmoved, path: folder, release: async () => {} }
}

function exchanged(): UserError {
  return new UserError('The folder was exchanged for a link while it was changed.')
}
