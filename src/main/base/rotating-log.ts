import { appendFile, mkdir, rename, stat } from 'node:fs/promises'
import path from 'node:path'
import { KeyedQueue } from '../../shared/queue.ts'
import { isNotFound } from './file-errors.ts'

export const LOG_MAX_BYTES = 256 * 1024

const writes = new KeyedQueue()

/**
 * Adds one record as a line of JSON. A full log becomes the one older file beside it. Never fails: what is logged
 * has its own way to the user.
 */
export async function appendLogRecord(logFile: string, record: object): Promise<void> {
  const line = `${JSON.stringify(record)}\n`
  await writes
    .run(logFile, async () => {
      await mkdir(path.dirname(logFile), { recursive: true, mode: 0o700 })
      if ((await sizeOf(logFile)) + Buffer.byteLength(line) > LOG_MAX_BYTES) {
        await rename(logFile, `${logFile}.1`).catch(ignoreMissing)
      }
      await appendFile(logFile, line, { mode: 0o600 })
    })
    .catch(error => console.warn(`${path.basename(logFile)} could not be written:`, error))
}

async function sizeOf(filePath: string): Promise<number> {
  return (await stat(filePath).catch(ignoreMissing))?.size ?? 0
}

function ignoreMissing(error: unknown): undefined {
  if (!isNotFound(error)) throw error
}
