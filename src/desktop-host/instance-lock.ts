import {
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  watch,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'

export interface SecondInstance {
  argv: string[]
  directory: string
  data: unknown
}

/** Two processes never share both number and start time, so a dead owner's number in new use is not mistaken. */
function processStamp(pid: number): string | undefined {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
    return `${pid}-${stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19]}`
  } catch {
    // No such process, or a system without /proc, where the number alone must do.
    try {
      process.kill(pid, 0)
      return process.platform === 'linux' ? undefined : `${pid}`
    } catch {
      return undefined
    }
  }
}

/**
 * One running application a data folder. The lock is a link that names its owner; a second process leaves its
 * command line as a file, which takes no time to wait for and works however long the folder's path is.
 */
export class InstanceLock {
  #link: string
  #mailbox: string
  #held = false

  constructor(userData: string) {
    // The browser keeps a "SingletonLock" of its own in the same folder.
    this.#link = path.join(userData, 'InstanceLock')
    this.#mailbox = path.join(userData, 'InstanceMessages')
  }

  get held(): boolean {
    return this.#held
  }

  acquire(receive: (second: SecondInstance) => void, mine: SecondInstance): boolean {
    if (this.#held) return true
    mkdirSync(path.dirname(this.#link), { recursive: true, mode: 0o700 })
    for (;;) {
      try {
        symlinkSync(processStamp(process.pid) ?? `${process.pid}`, this.#link)
        break
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
      }
      const owner = this.#owner()
      if (owner !== undefined && processStamp(Number.parseInt(owner, 10)) === owner) {
        if (this.#leaveMessage(owner, mine)) return false
        continue
      }
      rmSync(this.#link, { force: true })
    }
    this.#held = true
    mkdirSync(this.#mailbox, { recursive: true, mode: 0o700 })
    watch(this.#mailbox, { persistent: false }, () => this.#readMessages(receive))
    // One may have come before the watch began.
    setImmediate(() => this.#readMessages(receive))
    return true
  }

  release(): void {
    if (!this.#held) return
    this.#held = false
    rmSync(this.#mailbox, { recursive: true, force: true })
    rmSync(this.#link, { force: true })
  }

  #owner(): string | undefined {
    try {
      return readlinkSync(this.#link)
    } catch {
      return undefined
    }
  }

  /**
   * Addressed to its receiver by name: what a dead one has not read is not for the next. False while there is no
   * mailbox, because the owner has just come or is about to go.
   */
  #leaveMessage(owner: string, message: SecondInstance): boolean {
    const file = path.join(this.#mailbox, `${owner}.${Date.now()}-${process.pid}`)
    try {
      // Under another name until it is whole; the first process reads only finished ones.
      writeFileSync(`${file}.part`, JSON.stringify(message))
      renameSync(`${file}.part`, `${file}.json`)
      return true
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false
      throw error
    }
  }

  #readMessages(receive: (second: SecondInstance) => void): void {
    if (!this.#held) return
    for (const name of readdirSync(this.#mailbox).sort()) {
      if (!name.endsWith('.json')) continue
      const file = path.join(this.#mailbox, name)
      const text = readFileSync(file, 'utf8')
      rmSync(file)
      if (name.startsWith(`${this.#owner()}.`)) receive(JSON.parse(text))
    }
  }
}
