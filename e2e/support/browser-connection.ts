import type { ConnectOverCDPTransport } from 'playwright-core'
import { WebSocket } from 'ws'

interface Message {
  id?: number
  method?: string
  params?: { sessionId?: string; targetInfo?: { openerId?: string } }
  sessionId?: string
}

/** Of messages that Playwright hasn't sent; it would stumble over their answers. */
const OWN_ID = 2 ** 30

/** Electron asks the application before there is a window, and only Playwright lets it wait then. */
const HOST_DECIDES = process.env.CORVANA_E2E_HOST !== 'electron'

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
  /** Windows that pages have opened. They wait for the application to allow them, and Playwright would let them run. */
  readonly #popups = new Set<string | undefined>()

  private constructor(socket: WebSocket) {
    this.#socket = socket
    socket.on('message', data => {
      const message: Message = JSON.parse(String(data))
      if (message.id === OWN_ID) return
      const { method, params } = message
      if (method === 'Target.attachedToTarget' && params?.targetInfo?.openerId)
        this.#popups.add(params.sessionId)
      if (method === 'Target.detachedFromTarget') {
        this.#sessions.delete(params?.sessionId)
        this.#popups.delete(params?.sessionId)
      }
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
    if (method === 'Network.enable') this.#sessions.add(sessionId)
    const isLeftOut =
      (method === 'Network.enable' && !this.#hearsRequests) ||
      (method === 'Runtime.runIfWaitingForDebugger' && HOST_DECIDES && this.#popups.has(sessionId))
    if (isLeftOut) {
      setImmediate(() => this.onmessage?.({ id, result: {}, sessionId }))
      return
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
