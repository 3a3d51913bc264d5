import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { MessagePortMain, type PortMessage, type PortPeer } from './message-port.ts'
import { DOWN, type DownMessage, type UpMessage } from './page-script.ts'
import { createValueCodec } from './value-codec.ts'

const codec = createValueCodec()

/** The page does nothing else while it takes one in. */
const MAX_BATCH = 100

/** A large table takes seconds on a busy machine. After so long a page hangs, and has nothing more to say. */
const LAST_WORDS_MS = 10_000
/** By then a page has told that it is about to leave. */
const NOTICE_MS = 100

const TELL_OF_CLOSING = `window.dispatchEvent(new Event('beforeunload', { cancelable: true }))`

export const readMessages = (payload: string): UpMessage[] => codec.decode(payload) as UpMessage[]

/**
 * The ordered conversation with one document's preload world, and the message ports that live there. It ends with
 * the document.
 */
export class PageChannel {
  #waiting: string[] = []
  #underWay = false
  #ports = new Map<number, PortPeer>()
  #lastPort = 0
  #ended = false
  #leaving: Promise<void> | undefined
  #tellLeft = () => {}
  #tellEnd = () => {}
  readonly #end = new Promise<void>(resolve => {
    this.#tellEnd = resolve
  })

  constructor(
    readonly session: DevToolsSession,
    readonly contextId: number,
  ) {}

  event(channel: string, args: unknown[], ports: MessagePortMain[] = []): void {
    // The page must know a port before the messages that wait on it arrive.
    const pages = ports.map(() => this.#remote(++this.#lastPort * 2))
    this.post(['event', channel, args, pages.map(({ id }) => id)])
    for (const [index, port] of ports.entries()) port.moveTo(pages[index]!.peer)
  }

  /** Throws at once for a value that can't be cloned, in the turn of whoever sent it. */
  post(message: DownMessage): void {
    const text = codec.encode(message)
    if (this.#ended) return
    this.#waiting.push(text)
    if (this.#waiting.length === 1) queueMicrotask(() => this.#flush())
  }

  /** The page may still be saying something. */
  setLeaving(isLeaving: boolean): void {
    if (isLeaving) {
      this.#leaving = new Promise(resolve => {
        this.#tellLeft = resolve
      })
    } else this.#tellLeft()
  }

  /**
   * Resolves when all that the page has posted is here. On Electron it leaves the page's process at once; here it would
   * end with a document that gives way to the next. A page that is about to close hears of it once before, since the
   * browser leaves it no time for the last messages.
   */
  async lastWords({ isClosing = false } = {}): Promise<void> {
    if (this.#ended) return
    const said = async () => {
      if (isClosing) {
        // It may have wanted to leave before, and stayed.
        this.#leaving = undefined
        const params = { contextId: this.contextId, expression: TELL_OF_CLOSING }
        await this.session.send('Runtime.evaluate', params).catch(() => undefined)
      }
      if (!this.#leaving) await sleep(NOTICE_MS)
      await this.#leaving
    }
    await Promise.race([said(), this.#end, sleep(LAST_WORDS_MS, undefined, { ref: false })])
  }

  /** The ports that a page sent along, as ports of this process. */
  adopt(ids: number[]): MessagePortMain[] {
    return ids.map(id => {
      const { peer } = this.#remote(id)
      const port = new MessagePortMain()
      port.far = peer
      peer.far = port
      return port
    })
  }

  fromPort(id: number, data: unknown, ports: number[]): void {
    this.#ports.get(id)?.far?.deliver({ data, ports: this.adopt(ports) })
  }

  portClosed(id: number): void {
    const far = this.#ports.get(id)?.far
    this.#ports.delete(id)
    far?.farClosed()
  }

  end(): void {
    this.#ended = true
    this.#tellEnd()
    for (const id of [...this.#ports.keys()]) this.portClosed(id)
  }

  #remote(id: number): { id: number; peer: PortPeer } {
    const peer: PortPeer = {
      far: undefined,
      deliver: ({ data, ports }: PortMessage) => {
        const pages = ports.map(() => this.#remote(++this.#lastPort * 2))
        this.post(['port', id, data, pages.map(page => page.id)])
        for (const [index, port] of ports.entries()) port.moveTo(pages[index]!.peer)
      },
      farClosed: () => {
        if (this.#ports.delete(id)) this.post(['close', id])
      },
    }
    this.#ports.set(id, peer)
    return { id, peer }
  }

  /** One batch at a time: for a page that is behind, few large ones are less work than many small ones. */
  #flush(): void {
    if (this.#underWay || this.#waiting.length === 0) return
    const batch = this.#waiting.splice(0, MAX_BATCH)
    const params: Fields = {
      contextId: this.contextId,
      expression: `${DOWN}(${JSON.stringify(`[${batch.join()}]`)})`,
    }
    this.#underWay = true
    const taken = () => {
      this.#underWay = false
      this.#flush()
    }
    // It only fails when the document went away meanwhile.
    this.session.send('Runtime.evaluate', params).then(taken, taken)
  }
}
