import { createHash } from 'node:crypto'
import { mkdir, open, readdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { ASSET_ID_PATTERN } from '../../shared/workspace-record.ts'
import { newTemporaryId, renameWhenFree } from '../base/atomic-write.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { SIGNATURE_LENGTH, sniffMediaType } from '../base/media-types.ts'
import { UserError } from '../base/user-error.ts'
import type { AssetIndexEntry } from './asset-index.ts'
import { assetsFolderOf, createProjectFolder, entryOf } from './project-directory.ts'

/** Large enough to copy fast, small enough that hashing one chunk does not hold up other work. */
export const COPY_CHUNK = 1024 * 1024

/** Left to itself the system writes a large copy out in one go, and the flush of a Task's small record waits for it. */
const FLUSH_INTERVAL = 8 * 1024 * 1024

function objectsFolder(workspacePath: string): string {
  return path.join(assetsFolderOf(workspacePath), 'objects')
}

export function objectPathOf(workspacePath: string, assetId: string): string {
  const digest = assetId.slice('sha256-'.length)
  const folders = [digest.slice(0, 2), digest.slice(2, 4)]
  return path.join(objectsFolder(workspacePath), ...folders, assetId)
}

/** The assets that are there, for an index that has to be made anew. */
export async function findStoredAssets(
  workspacePath: string,
  now: Date,
): Promise<Map<string, AssetIndexEntry>> {
  const assets = new Map<string, AssetIndexEntry>()
  const folder = objectsFolder(workspacePath)
  for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
    const id = path.basename(name)
    const filePath = path.join(folder, name)
    if (!ASSET_ID_PATTERN.test(id) || objectPathOf(workspacePath, id) !== filePath) continue
    const entry = await entryOf(filePath)
    if (!entry?.isFile()) continue
    const mimeType = sniffMediaType(await readStart(filePath))
    assets.set(id, {
      createdAt: entry.mtime.toISOString(),
      ...(mimeType && { mimeType }),
      refCount: 0,
      size: entry.size,
      unusedSince: now.toISOString(),
    })
  }
  return assets
}

async function readStart(filePath: string): Promise<Uint8Array> {
  const file = await open(filePath)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(SIGNATURE_LENGTH))
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Entries that are links are refused, as anywhere in the data directory. */
export async function isRegularFile(filePath: string, size?: number): Promise<boolean> {
  const entry = await entryOf(filePath)
  return entry?.isFile() === true && (size === undefined || entry.size === size)
}

function newUploadPath(workspacePath: string): string {
  return path.join(objectsFolder(workspacePath), `.upload-${process.pid}-${newTemporaryId()}.tmp`)
}

/** Copies a source beside the objects and computes its id on the way. Nothing stays behind when it fails. */
export async function writeUpload(
  workspacePath: string,
  source: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  maxBytes: number,
): Promise<{ path: string; id: string; size: number }> {
  const temporary = newUploadPath(workspacePath)
  const file = await withObjectsFolder(workspacePath, () => open(temporary, 'wx'))
  const hash = createHash('sha256')
  let size = 0
  let flushed = 0
  let flush: Promise<void> | undefined
  try {
    try {
      for await (const chunk of source) {
        size += chunk.byteLength
        if (size > maxBytes) throw new UserError(`Assets cannot be larger than ${maxBytes} bytes.`)
        const written = file.writeFile(chunk)
        hash.update(chunk)
        await written
        if (size - flushed < FLUSH_INTERVAL) continue
        // One flush runs beside the copy; the next waits for it, so that no more than two intervals pile up.
        await flush
        flush = file.datasync()
        // Its failure is reported where it is awaited, unless the copy has failed by then.
        flush.catch(() => {})
        flushed = size
      }
      await flush
    } finally {
      await file.close()
    }
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
  return { id: `sha256-${hash.digest('hex')}`, path: temporary, size }
}

/** Gives an upload its place. It is removed when that fails. */
export async function placeUpload(
  workspacePath: string,
  temporary: string,
  objectPath: string,
): Promise<void> {
  try {
    await createObjectFolder(workspacePath, path.dirname(objectPath))
    await renameWhenFree(temporary, objectPath)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

/** Stores small content whose id is known. The object appears whole or not at all. */
export async function writeObject(
  workspacePath: string,
  objectPath: string,
  content: Uint8Array,
): Promise<void> {
  const temporary = newUploadPath(workspacePath)
  // Beside the write, because each step waits for the disk. Neither is left running when the other fails.
  const steps = await Promise.allSettled([
    createObjectFolder(workspacePath, path.dirname(objectPath)),
    withObjectsFolder(workspacePath, () => writeFile(temporary, content, { flag: 'wx' })),
  ])
  try {
    for (const step of steps) if (step.status === 'rejected') throw step.reason
    await renameWhenFree(temporary, objectPath)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

/**
 * Nearly every object has a folder of its own, so making one is quick: only a link can lead out of the project, and the
 * project's check before each save has looked for one above these two levels.
 */
async function createObjectFolder(workspacePath: string, folder: string): Promise<void> {
  const parent = await entryOf(path.dirname(folder))
  if (!parent?.isDirectory()) return createProjectFolder(workspacePath, folder)
  await mkdir(folder).catch(error => {
    if (fileErrorCode(error) !== 'EEXIST') throw error
  })
}

/** Tries the work first: nearly always the folder is there. */
async function withObjectsFolder<T>(workspacePath: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (!isNotFound(error)) throw error
    await createProjectFolder(workspacePath, objectsFolder(workspacePath))
    return work()
  }
}

/**
 * Makes sure that an object survives a power cut. Objects are flushed when something first cites them: until then
 * nobody would miss them, and the flush takes longer than all the rest of storing a picture.
 */
export async function flushObject(objectPath: string): Promise<void> {
  const file = await open(objectPath, 'r+').catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
  // Deleted by hand. The text that cites it is still worth saving.
  if (!file) return
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

export function* slicesOf(content: Uint8Array): Iterable<Uint8Array> {
  for (let start = 0; start < content.byteLength; start += COPY_CHUNK)
    yield content.subarray(start, start + COPY_CHUNK)
}
