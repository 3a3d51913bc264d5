import { write } from 'node:fs'

const FULL_RETRY_MS = 10

/**
 * What is typed into a pseudo-terminal, in order. The kit's own way to write stops the whole process for as long as the
 * shell doesn't read, and a busy one reads late or never.
 */
export class TerminalInput {
  readonly #fd: number
  #waiting: Buffer[] = []
  #closed = false
  #work: Promise<void> | undefined

  constructor(fd: number) {
    this.#fd = fd
  }

  write(text: string): void {
    if (this.#closed) return
    this.#waiting.push(Buffer.from(text))
    this.#work ??= this.#writeAll().finally(() => {
      this.#work = undefined
    })
  }

  /** Resolves when nothing is on its way any more. Its number may then belong to another file. */
  async close(): Promise<void> {
    this.#closed = true
    this.#waiting = []
    await this.#work
  }

  async #writeAll(): Promise<void> {
    for (let next = this.#waiting[0]; next; next = this.#waiting[0]) {
      const result = await this.#writeSome(next)
      if (this.#closed) return
      if (result === 'full') await new Promise(resolve => setTimeout(resolve, FULL_RETRY_MS))
      // The shell has ended; what was meant for it has no reader.
      else if (result === 'gone') this.#waiting = []
      else if (result === next.length) this.#waiting.shift()
      else this.#waiting[0] = next.subarray(result)
    }
  }

  #writeSome(data: Buffer): Promise<number | 'full' | 'gone'> {
    return new Promise(resolve => {
      write(this.#fd, data, (error, written) => {
        if (!error) resolve(written)
        else resolve(error.code === 'EAGAIN' ? 'full' : 'gone')
      })
    })
  }
}
