import { createHash, randomUUID } from 'node:crypto'
import { open, rm } from 'node:fs/promises'
import path from 'node:path'
import { createProjectFolder, entryOf } from './project-directory.ts'
import { UserError } from './user-error.ts'
import { projectDataDirectoryOf } from './workspace-paths.ts'

/** Large enough to copy fast, small enough that hashing one chunk does not hold up other work. */
export const COPY_CHUNK = 1024 * 1024

function objectsFolder(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'assets', 'objects')
}

export function objectPathOf(workspacePath: string, assetId: string): string {
  const digest = assetId.slice('sha256-'.length)
  const folders = [digest.slice(0, 2), digest.slice(2, 4)]
  return path.join(objectsFolder(workspacePath), ...folders, assetId)
}

/** Entries that are links are refused, as anywhere in the data directory. */
export async function isRegularFile(filePath: string, size?: number): Promise<boolean> {
  const entry = await entryOf(filePath)
  return entry?.isFile() === true && (size === undefined || entry.size === size)
}

/** Copies a source beside the objects and computes its id on the way. Nothing stays behind when it fails. */
export async function writeUpload(
  workspacePath: string,
  source: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  maxBytes: number,
): Promise<{ path: string; id: string; size: number }> {
  const folder = objectsFolder(workspacePath)
  await createProjectFolder(workspacePath, folder)
  const temporary = path.join(folder, `.upload-${process.pid}-${randomUUID()}.tmp`)
  const hash = createHash('sha256')
  let size = 0
  try {
    const file = await open(temporary, 'wx')
    try {
      for await (const chunk of source) {
        size += chunk.byteLength
        if (size > maxBytes) throw new UserError(`Assets cannot be larger than ${maxBytes} bytes.`)
        const written = file.writeFile(chunk)
        hash.update(chunk)
        await written
      }
      await file.sync()
    } finally {
      await file.close()
    }
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
  return { id: `sha256-${hash.digest('hex')}`, path: temporary, size }
}

export function* slicesOf(content: Uint8Array): Iterable<Uint8Array> {
  for (let start = 0; start < content.byteLength; start += COPY_CHUNK)
    yield content.subarray(start, start + COPY_CHUNK)
}
