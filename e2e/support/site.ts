import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'

type Answer = (request: IncomingMessage, response: ServerResponse) => void

/** A web site of this machine, which can be stopped and started again at the same address. */
export class Site {
  /** What was asked for, in order. */
  readonly requests: string[] = []
  /** When each came. */
  readonly times: number[] = []
  /** Breaks every connection as soon as something is asked for. */
  breaks = false
  #server: Server | undefined
  #port = 0
  readonly #sockets = new Set<Socket>()

  constructor(readonly answer: Answer) {}

  get origin(): string {
    return `http://localhost:${this.#port}`
  }

  /** What was asked for until now doesn't count. */
  forget(): void {
    this.requests.length = 0
    this.times.length = 0
  }

  async start(): Promise<this> {
    const server = createServer((request, response) => {
      this.requests.push(request.url ?? '')
      this.times.push(performance.now())
      // A browser asks again by itself when a connection breaks that it has used before.
      response.shouldKeepAlive = false
      if (this.breaks) request.socket.resetAndDestroy()
      else this.answer(request, response)
    })
    server.on('connection', socket => {
      this.#sockets.add(socket)
      socket.once('close', () => this.#sockets.delete(socket))
    })
    server.listen(this.#port, 'localhost')
    await new Promise(resolve => server.once('listening', resolve))
    this.#port = (server.address() as AddressInfo).port
    this.#server = server
    return this
  }

  async stop(): Promise<void> {
    const server = this.#server
    this.#server = undefined
    if (!server) return
    const closed = new Promise(resolve => server.close(resolve))
    for (const socket of this.#sockets) socket.destroy()
    await closed
  }
}
