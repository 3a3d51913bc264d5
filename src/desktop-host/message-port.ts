import { EventEmitter } from 'node:events'

export interface PortMessage {
  data: unknown
  ports: MessagePortMain[]
}

/** What stands at the far side of a port: another port of this process, or one that a page holds. */
export interface PortPeer {
  /** Who answers this peer; set when a port changes hands. */
  far: PortPeer | undefined
  deliver(message: PortMessage): void
  farClosed(): void
}

export class MessagePortMain extends EventEmitter implements PortPeer {
  far: PortPeer | undefined
  #waiting: PortMessage[] = []
  #started = false
  #closed = false

  postMessage(data: unknown, transfer: MessagePortMain[] = []): void {
    if (transfer.includes(this)) throw new Error('A port cannot be sent through itself.')
    this.far?.deliver({ data: structuredClone(data), ports: transfer.map(port => port.#release()) })
  }

  start(): void {
    this.#started = true
    const waiting = this.#waiting
    this.#waiting = []
    for (const message of waiting) this.deliver(message)
  }

  close(): void {
    if (this.#closed) return
    this.#closed = true
    const far = this.far
    this.far = undefined
    far?.farClosed()
    setImmediate(() => this.emit('close'))
  }

  deliver(message: PortMessage): void {
    if (this.#closed) return
    if (!this.#started) {
      this.#waiting.push(message)
      return
    }
    // As in a page, a port's message never arrives inside the call that posted it.
    setImmediate(() => this.emit('message', message))
  }

  farClosed(): void {
    this.far = undefined
    this.close()
  }

  /** Hands this port's place to a new owner; what arrived meanwhile goes first. */
  moveTo(owner: PortPeer): void {
    const far = this.far
    const waiting = this.#waiting
    this.far = undefined
    this.#closed = true
    this.#waiting = []
    owner.far = far
    if (far) far.far = owner
    for (const message of waiting) owner.deliver(message)
    if (!far) owner.farClosed()
  }

  /** A transferred port is a new object at its destination; the sender's one is dead. */
  #release(): MessagePortMain {
    const port = new MessagePortMain()
    this.moveTo(port)
    return port
  }
}

export class MessageChannelMain {
  readonly port1 = new MessagePortMain()
  readonly port2 = new MessagePortMain()

  constructor() {
    this.port1.far = this.port2
    this.port2.far = this.port1
  }
}
