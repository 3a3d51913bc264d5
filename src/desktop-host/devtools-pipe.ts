import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'

// biome-ignore lint/suspicious/noExplicitAny: the protocol's messages are as many shapes as it has commands
export type Fields = Record<string, any>
type Listener = (params: Fields) => void

/** The browser ends when it is sent more at once. */
const MAX_MESSAGE_BYTES = 100 * 1024 * 1024 - 1

/** One conversation with one target of the browser, or with the browser itself. */
export class DevToolsSession {
  #listeners = new Map<string, Set<Listener>>()
  constructor(
    readonly pipe: DevToolsPipe,
    readonly id: string | undefined,
  ) {}

  send(method: string, params: Fields = {}): Promise<Fields> {
    return this.pipe.send(method, params, this.id)
  }

  /** For commands whose failure only means that the target went away meanwhile. */
  tell(method: string, params: Fields = {}): void {
    this.send(method, params).catch(() => {})
  }

  on(event: string, listener: Listener): () => void {
    let all = this.#listeners.get(event)
    if (!all) {
      all = new Set()
      this.#listeners.set(event, all)
    }
    all.add(listener)
    return () => all.delete(listener)
  }

  /** Listeners of "*" get every event with its name. */
  receive(event: string, params: Fields): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(params)
    for (const listener of this.#listeners.get('*') ?? []) listener({ method: event, params })
  }
}

/** The browser process and the pipe on which it takes commands. It ends by itself when the pipe closes. */
export class DevToolsPipe {
  readonly process: ChildProcess
  readonly root = new DevToolsSession(this, undefined)
  readonly exited: Promise<void>
  #sessions = new Map<string, DevToolsSession>()
  #replies = new Map<
    number,
    { method: string; resolve: (result: Fields) => void; reject: (error: Error) => void; sessionId?: string }
  >()
  #lastId = 0
  #writer: Writable
  #closed = false

  constructor(program: string, userDataDir: string, flags: string[]) {
    const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
    this.process = spawn(
      program,
      ['--remote-debugging-pipe', '--no-first-run', ...asRoot, `--user-data-dir=${userDataDir}`, ...flags],
      // In a group of its own: Ctrl+C is for the application, which then closes its pages in order.
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'], detached: true },
    )
    this.#writer = this.process.stdio[3] as Writable
    this.#writer.on('error', () => {})
    this.#read(this.process.stdio[4] as Readable)
    this.exited = new Promise(resolve => {
      const end = () => {
        this.#closed = true
        for (const { method, reject } of this.#replies.values())
          reject(new Error(`${method}: the browser ended`))
        this.#replies.clear()
        resolve()
      }
      this.process.once('exit', end)
      this.process.once('error', end)
    })
  }

  session(id: string): DevToolsSession {
    let session = this.#sessions.get(id)
    if (!session) {
      session = new DevToolsSession(this, id)
      this.#sessions.set(id, session)
    }
    return session
  }

  /** A target that has gone answers nothing any more, and who waits for that would be kept with all that it holds. */
  forget(id: string): void {
    this.#sessions.delete(id)
    for (const [command, { sessionId }] of this.#replies) if (sessionId === id) this.#replies.delete(command)
  }

  send(method: string, params: Fields, sessionId?: string): Promise<Fields> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the browser ended`))
    const id = ++this.#lastId
    const message = `${JSON.stringify({ id, method, params, sessionId })}\0`
    // A character is three bytes at most.
    if (message.length * 3 > MAX_MESSAGE_BYTES && Buffer.byteLength(message) > MAX_MESSAGE_BYTES)
      return Promise.reject(new Error(`${method}: too large for the browser`))
    this.#writer.write(message)
    return new Promise((resolve, reject) => this.#replies.set(id, { method, resolve, reject, sessionId }))
  }

  #read(stream: Readable): void {
    let pieces: Buffer[] = []
    stream.on('error', () => {})
    stream.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        pieces.push(chunk.subarray(start, end))
        const text = Buffer.concat(pieces).toString('utf8')
        pieces = []
        start = end + 1
        this.#receive(JSON.parse(text))
      }
      if (start < chunk.length) pieces.push(chunk.subarray(start))
    })
  }

  #receive(message: Fields): void {
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.root
      session?.receive(message.method, message.params)
      return
    }
    const reply = this.#replies.get(message.id)
    this.#replies.delete(message.id)
    if (message.error) reply?.reject(new Error(`${reply.method}: ${message.error.message}`))
    else reply?.resolve(message.result)
  }
}
