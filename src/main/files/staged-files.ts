/*
 * Opens files by their paths and keeps the handles under a random token until a call with that
 * token and the same project takes them. Media files and drops wait in separate rooms, each with
 * its own limit and messages. While files wait, the room owns the handles and closes them after a
 * minute; once taken, closing them is up to the taker.
 */
import { randomUUID } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import { UserError } from '../base/user-error.ts'

/**
 * Files that the user chose or dropped. They are opened at once and wait under a token for the call that uses them,
 * so that a page can hand in exactly what the user gave it and no other path.
 */

const WAITING_TIME_MS = 60_000
/**
 * Counts tokens and not files: a drop of 30 files takes one of the 16 places.
 */
const MAX_WAITING = 16
const MAX_DROPPED_FILES = 30

export interface DroppedFile {
  file: FileHandle
  fileName: string
}

interface Waiting {
  files: DroppedFile[]
  projectId: string
  timer: NodeJS.Timeout
}

class WaitingRoom {
  readonly #waiting = new Map<string, Waiting>()
  readonly #messages: { full: string; gone: string; foreign: string }

  constructor(messages: { full: string; gone: string; foreign: string }) {
    this.#messages = messages
  }

  /**
   * Called before any file is opened, so a full room is reported without handles to clean up.
   */
  assertRoom(): void {
    if (this.#waiting.size >= MAX_WAITING) throw new UserError(this.#messages.full)
  }

  add(projectId: string, files: DroppedFile[]): string {
    const token = randomUUID()
    const timer = setTimeout(() => {
      // The token goes first, so that take cannot hand out handles that are being closed.
      this.#waiting.delete(token)
      void closeFiles(files)
    }, WAITING_TIME_MS)
    // A waiting batch does not keep the process from exiting.
    timer.unref()
    this.#waiting.set(token, { files, projectId, timer })
    return token
  }

  take(token: string, projectId: string): DroppedFile[] {
    const waiting = this.#waiting.get(token)
    if (!waiting) throw new UserError(this.#messages.gone)
    // Thrown before the token is removed, so a call for the wrong project leaves the batch waiting
    // and its timer running.
    if (waiting.projectId !== projectId) throw new UserError(this.#messages.foreign)
    // A token works once. The timer has to stop as well, or it would close the handles while their
    // new owner is reading.
    this.#waiting.delete(token)
    clearTimeout(waiting.timer)
    return waiting.files
  }
}

const mediaFiles = new WaitingRoom({
  foreign: 'The selected media file belongs to another project.',
  full: 'Too many files are waiting to upload.',
  gone: 'The selected media file is no longer available.',
})
const drops = new WaitingRoom({
  foreign: 'The dropped files belong to another project.',
  full: 'Too many file batches are waiting to import.',
  gone: 'The dropped files are no longer available.',
})

export async function stageMediaFile(filePath: string, projectId: string): Promise<string> {
  mediaFiles.assertRoom()
  const file = await openRegularFile(filePath, {
    inaccessible: 'Unable to access the selected media file.',
    notAFile: 'The selected media item is not a file.',
  })
  return mediaFiles.add(projectId, [{ file, fileName: '' }])
}

export async function stageDroppedFiles(
  dropped: readonly { fileName: string; filePath: string }[],
  projectId: string,
): Promise<string> {
  if (dropped.length < 1 || dropped.length > MAX_DROPPED_FILES)
    throw new UserError(`Choose between 1 and ${MAX_DROPPED_FILES} files to import.`)
  drops.assertRoom()
  // Holds what has been opened so far: if the third file fails, the first two are closed before
  // the error goes on.
  const files: DroppedFile[] = []
  try {
    for (const { fileName, filePath } of dropped) {
      if (!fileName || !filePath) throw new UserError('Unable to access a dropped file.')
      const file = await openRegularFile(filePath, {
        inaccessible: `Unable to access “${fileName}”.`,
        notAFile: `“${fileName}” is not a regular file.`,
      })
      files.push({ file, fileName })
    }
    return drops.add(projectId, files)
  } catch (error) {
    await closeFiles(files)
    throw error
  }
}

/** Whoever takes a file closes it. */
export function takeStagedMediaFile(token: string, projectId: string): FileHandle {
  const [staged] = mediaFiles.take(token, projectId)
  if (!staged) throw new Error('A staged media file is missing.')
  return staged.file
}

export function takeDroppedFiles(token: string, projectId: string): DroppedFile[] {
  return drops.take(token, projectId)
}

async function openRegularFile(
  filePath: string,
  messages: { inaccessible: string; notAFile: string },
): Promise<FileHandle> {
  const file = await open(filePath).catch(error => {
    throw new UserError(messages.inaccessible, { cause: error })
  })
  // The check is made on the open handle and not on the path, so it concerns the very file that
  // will be read later, even if the path is replaced meanwhile. A failing stat counts as not being
  // a file.
  const isFile = await file.stat().then(
    entry => entry.isFile(),
    () => false,
  )
  if (isFile) return file
  // The caller has not received this handle yet, so nobody else could close it.
  await file.close()
  throw new UserError(messages.notAFile)
}

/**
 * Does not reject when a close fails, which lets the timer discard the promise.
 */
async function closeFiles(files: readonly DroppedFile[]): Promise<void> {
  // A handle that cannot be closed is gone already.
  await Promise.allSettled(files.map(({ file }) => file.close()))
}
