import { stat } from 'node:fs/promises'
import { isNotFound } from './file-errors.ts'

/** Changes whenever somebody writes or replaces the file, so that what was read from it can be kept until then. */
export async function fileVersion(filePath: string): Promise<string> {
  try {
    const { ctimeNs, ino, mtimeNs, size } = await stat(filePath, { bigint: true })
    return `${ino}:${size}:${mtimeNs}:${ctimeNs}`
  } catch (error) {
    if (isNotFound(error)) return 'none'
    throw error
  }
}
