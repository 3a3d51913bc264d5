import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'

const LOOK_MS = 250
/** So long may a program pause that adds to a file again and again. */
const QUIET_MS = 10_000

/**
 * A file of the user's that is about to be replaced. A program that adds to it, to a log for instance, may have it open
 * and goes on writing in the old one, which nobody can find any more: what it adds there is put behind the new text.
 */
export class ReplacedFile {
  readonly #filePath: string
  readonly #file: FileHandle
  #size: number

  private constructor(filePath: string, file: FileHandle, size: number) {
    this.#filePath = filePath
    this.#file = file
    this.#size = size
  }

  /** Nothing where there is no such file. On Windows none can be replaced while it is open elsewhere. */
  static async hold(filePath: string): Promise<ReplacedFile | undefined> {
    if (process.platform === 'win32') return undefined
    const { O_NOFOLLOW, O_NONBLOCK, O_RDONLY } = constants
    const file = await open(filePath, O_RDONLY | O_NOFOLLOW | O_NONBLOCK).catch(() => undefined)
    return file && new ReplacedFile(filePath, file, (await file.stat()).size)
  }

  async release(): Promise<void> {
    await this.#file.close()
  }

  /** To be called once another file stands in its place. */
  follow(): void {
    let quietSince = performance.now()
    const look = async () => {
      if (await this.#takeOver()) quietSince = performance.now()
      if (performance.now() - quietSince < QUIET_MS) setTimeout(lookAgain, LOOK_MS).unref()
      else await this.release()
    }
    const lookAgain = () =>
      look().catch(error => {
        console.warn('[corvana] What a program went on writing could not be taken over.', error)
        return this.release()
      })
    setTimeout(lookAgain, LOOK_MS).unref()
  }

  async #takeOver(): Promise<boolean> {
    const { size } = await this.#file.stat()
    if (size <= this.#size) return false
    const added = Buffer.alloc(size - this.#size)
    const { bytesRead } = await this.#file.read(added, 0, added.length, this.#size)
    const { O_APPEND, O_NOFOLLOW, O_WRONLY } = constants
    const newer = await open(this.#filePath, O_WRONLY | O_APPEND | O_NOFOLLOW)
    try {
      await newer.appendFile(added.subarray(0, bytesRead))
    } finally {
      await newer.close()
    }
    this.#size += bytesRead
    return true
  }
}
