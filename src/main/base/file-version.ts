import type { BigIntStats, PathLike } from 'node:fs'
import { lstat, stat } from 'node:fs/promises'
import { fileErrorCode } from './file-errors.ts'

/** Changes whenever somebody writes or replaces the file, so that what was read from it can be kept until then. */
export function fileVersion(filePath: string): Promise<string> {
  return versionBy(stat, filePath)
}

/** The same for the entry itself, which may be a folder or a link. */
export function entryVersion(entryPath: string): Promise<string> {
  return versionBy(lstat, entryPath)
}

export const versionOf = ({ ctimeNs, ino, mtimeNs, size }: BigIntStats) =>
  `${ino}:${size}:${mtimeNs}:${ctimeNs}`

async function versionBy(
  look: (path: PathLike, options: { bigint: true }) => Promise<BigIntStats>,
  filePath: string,
): Promise<string> {
  try {
    return versionOf(await look(filePath, { bigint: true }))
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(fileErrorCode(error) ?? '')) return 'none'
    throw error
  }
}
