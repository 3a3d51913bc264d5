import type { ConnectOverCDPTransport } from 'playwright-core'
import { WebSocket } from 'ws'

interface Message {
  id?: number
  method?: string
  params?: { sessionId?: string }
  sessionId?: string
}

/** Of messages that Playwright hasn't sent; it would stumble over their answers. */
const OWN_ID = 2 ** 30

/**
 * Playwright's way to an application's browser. It asks to hear of every request of every page, and the five messages
 * that each brings are a third of what loading a page costs the machine. Few tests look at requests, or follow
 * links that lead nowhere, and say so (`hearRequests()`). Whoever intercepts some is understood without it.
 */
export class BrowserConnection implements ConnectOverCDPTransport {
  onmessage?: (message: object) => void
  onclose?: (reason?: string) => void
  readonly #socket: WebSocket
  #hearsRequests = false
  /** Those that Playwright wants to hear of requests from. */
  readonly #sessions = new Set<string | undefined>()

  private constructor(socket: WebSocket) {
    this.#socket = socket
    socket.on('message', data => {
      const message: Message = JSON.parse(String(data))
      if (message.id === OWN_ID) return
      if (message.method === 'Target.detachedFromTarget') this.#sessions.delete(message.params?.sessionId)
      this.onmessage?.(message)
    })
    socket.on('close', () => this.onclose?.())
    socket.on('error', () => {})
  }

  static async open(port: string): Promise<BrowserConnection> {
    const description = await (await fetch(`http://127.0.0.1:${port}/json/version`)).json()
    const socket = new WebSocket(description.webSocketDebuggerUrl, {
      // What Playwright does after an answer comes before the next message; otherwise it misses that a page has loaded.
      allowSynchronousEvents: false,
      perMessageDeflate: false,
    })
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    return new BrowserConnection(socket)
  }

  send(message: Message): void {
    const { id, method, sessionId } = message
    if (method === 'Network.enable') {
      this.#sessions.add(sessionId)
      if (!this.#hearsRequests) {
        setImmediate(() => this.onmessage?.({ id, result: {}, sessionId }))
        return
      }
    }
    if (method === 'Fetch.enable') this.#tell('Network.enable', sessionId)
    this.#socket.send(JSON.stringify(message))
  }

  hearRequests(hears: boolean): void {
    if (hears === this.#hearsRequests) return
    this.#hearsRequests = hears
    for (const sessionId of this.#sessions)
      this.#tell(hears ? 'Network.enable' : 'Network.disable', sessionId)
  }

  #tell(method: string, sessionId: string | undefined): void {
    this.#socket.send(JSON.stringify({ id: OWN_ID, method, sessionId }))
  }

  close(): void {
    this.#socket.close()
  }
}
