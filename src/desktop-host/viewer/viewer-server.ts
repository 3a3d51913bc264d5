import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, createServer as createWireServer, type Server } from 'node:net'
import path from 'node:path'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { type Done, FAREWELL, type Told } from './messages.ts'

/** A page that is loaded again is back within this time. */
const RETURN_MS = 3000
/** A connection that nobody has cut may still be dead, as when the computer behind it sleeps. */
const PULSE_MS = 5000

const HEADERS = {
  'cache-control': 'no-store',
  'content-security-policy':
    "default-src 'none'; script-src 'self'; style-src 'unsafe-inline'; connect-src 'self'; frame-ancestors 'none'",
  'cross-origin-resource-policy': 'same-origin',
  'cross-origin-opener-policy': 'same-origin',
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
}

interface Listener {
  entered(): void
  done(event: Done): void
  /** The page may come back by itself; another browser has a new address. */
  lost(): void
  /** The page was closed. The server has a new address. */
  left(): void
}

/** Whoever hasn't shown yet that he may come in could otherwise fill this process with what he sends, or with his presence. */
const MAX_GREETING_BYTES = 4096
const GREETING_MS = 5000
const MAX_STRANGERS = 100

/**
 * Serves the viewer's page, sends it the pictures and takes what the user does, for the one who sits at this machine
 * and nobody else. Its address holds a secret that opens once, in the part that browsers keep to themselves; the page
 * gets a key for it that no page of another place can read. Each side only proves that it knows them, the server first:
 * when one has ended, somebody else may have taken its port.
 */
export class ViewerServer {
  #secret: string | undefined = newSecret()
  readonly #key = newSecret()
  /** Lets the page say goodbye when its connection no longer does. */
  #farewell: string | undefined
  /** The tab that shows the application, or will again. */
  #tab: string | undefined
  #socket: WebSocket | undefined
  /** How much has arrived from each tab. What was under way when a connection was cut is sent again. */
  readonly #heard = new Map<string, number>()
  #leaving: NodeJS.Timeout | undefined
  #port = 0
  /**
   * Another one for each start. While the application isn't running, somebody else may have its port, and leave in the
   * browser of whoever comes what then stands between him and every page of that name.
   */
  readonly #name = `corvana-${randomBytes(8).toString('hex')}.localhost`
  /** Connections that haven't shown a key, the oldest first. */
  readonly #strangers = new Set<Duplex>()
  /** Some had to go since the tab was last there. It may have been among them. */
  #isCrowded = false
  /** Whoever may come in pastes what he likes. Refused, it would be sent again and again. */
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: 0 })
  readonly #server = createServer((request, response) => this.#answer(request, response))
  /** Browsers look for names like ours there first, and would meet whoever else listens. */
  readonly #serverBeside = createWireServer(wire => this.#server.emit('connection', wire))

  constructor(
    readonly page: { text: string; script: string },
    /** Where files lie that the user has dropped. */
    readonly folder: string,
    readonly listener: Listener,
  ) {
    this.#server.on('connection', wire => this.#meet(wire))
    this.#server.on('upgrade', (request, wire, head) => {
      // A tab of an earlier start learns here that it has to go elsewhere.
      if (!LOCAL_NAME.test(nameOf(request)) || !isOwnPage(request)) {
        wire.end('HTTP/1.1 403 Refused\r\nConnection: close\r\n\r\n', () => wire.destroy())
        return
      }
      this.#sockets.handleUpgrade(request, wire, head, socket => {
        socket.on('error', () => {})
        this.#greet(socket, wire).catch(() => socket.terminate())
      })
    })
  }

  /** At the wanted port if it is free, or at any other. Resolves to the one that it is. */
  async open(wantedPort: number): Promise<number> {
    for (let port = wantedPort; ; port = 0) {
      await listen(this.#server, port, '127.0.0.1').catch(() => listen(this.#server, 0, '127.0.0.1'))
      this.#port = (this.#server.address() as AddressInfo).port
      try {
        await listen(this.#serverBeside, this.#port, '::1')
        return this.#port
      } catch (error) {
        // Where there is no such place, nobody else listens there.
        if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') return this.#port
        await new Promise(resolve => this.#server.close(resolve))
      }
    }
  }

  /** Who keeps more connections than there is room for keeps nobody out: his oldest make room. */
  #meet(wire: Duplex): void {
    // Anybody may break off, also while he is being refused.
    wire.on('error', () => {})
    wire.once('close', () => this.#strangers.delete(wire))
    this.#strangers.add(wire)
    const [oldest] = this.#strangers
    if (this.#strangers.size <= MAX_STRANGERS) return
    oldest!.destroy()
    this.#strangers.delete(oldest!)
    this.#isCrowded = true
  }

  get address(): string {
    return `http://${this.#name}:${this.#port}/#${this.#secret ?? ''}`
  }

  /** A picture follows its message. */
  tell(told: Told, picture?: Buffer): void {
    this.#socket?.send(JSON.stringify(told))
    if (picture) this.#socket?.send(picture)
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    const answer = (status: number, type = 'text/plain', text = '') => {
      response.writeHead(status, { ...HEADERS, 'content-type': `${type}; charset=utf-8` }).end(text)
    }
    const isOwnName = nameOf(request) === this.#name
    const route = isOwnName ? `${request.method} ${request.url?.replace(/\?.*/, '')}` : ''
    const { authorization } = request.headers
    if (route === 'GET /') answer(200, 'text/html', this.page.text)
    else if (route === 'GET /viewer.js') answer(200, 'text/javascript', this.page.script)
    else if (route === 'POST /leave' && isOwnPage(request) && isSame(authorization, this.#farewell)) {
      this.#gone(true)
      answer(204)
    } else answer(403, undefined, 'Open the address that Corvana printed last.')
  }

  async #greet(socket: WebSocket, wire: Duplex): Promise<void> {
    let bytes = 0
    const count = (chunk: Buffer) => {
      bytes += chunk.length
      if (bytes > MAX_GREETING_BYTES) wire.destroy()
    }
    wire.on('data', count)
    const signal = AbortSignal.timeout(GREETING_MS)
    const hear = async () => String((await once(socket, 'message', { signal }))[0])

    const theirs = await hear()
    const ours = newSecret()
    const keys = [this.#key, this.#secret ?? newSecret()]
    const proofs = keys.map(key => sign(key, `server ${theirs} ${ours}`))
    socket.send([ours, ...proofs].join(' '))
    const [proof, errand, name = '', how] = (await hear()).split(' ')
    const key = keys.find(key => isSame(proof, sign(key, `page ${theirs} ${ours}`)))
    // Another page may have used the address meanwhile.
    if (!key || (key !== this.#key && key !== this.#secret)) return socket.terminate()
    wire.off('data', count)
    this.#strangers.delete(wire)

    if (errand === 'file') return this.#receive(socket, name)
    if (key === this.#secret) {
      this.#secret = undefined
      socket.send(JSON.stringify({ type: 'key', key: this.#key } satisfies Told))
    }
    // A tab that comes back by itself doesn't push away the one after it.
    if (how === 'take' || this.#tab === undefined || this.#tab === name) return this.#show(socket, name)
    socket.send(JSON.stringify({ type: 'taken' } satisfies Told))
    socket.close()
  }

  /** Piece by piece, each of which has an answer. The last one is where the file lies. */
  async #receive(socket: WebSocket, name: string): Promise<void> {
    const gone = new AbortController()
    socket.once('close', () => gone.abort())
    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
    const place = path.join(mkdtempSync(this.folder + path.sep), path.basename(decodeURIComponent(name)))
    const file = await open(place, 'wx')
    try {
      for (;;) {
        socket.send('')
        const [piece, isPiece] = await once(socket, 'message', { signal: gone.signal })
        if (!isPiece) break
        await file.appendFile(piece)
      }
    } finally {
      await file.close()
    }
    socket.send(place)
  }

  #show(socket: WebSocket, tab: string): void {
    clearTimeout(this.#leaving)
    const before = this.#socket
    if (this.#tab !== tab) before?.send(JSON.stringify({ type: 'taken' } satisfies Told))
    before?.close()
    this.#socket = socket
    this.#tab = tab
    this.#farewell = newSecret()
    this.tell({ type: 'entered', farewell: this.#farewell })
    const heard = () => this.#heard.get(tab) ?? 0
    const tellPulse = () => this.tell({ type: 'pulse', heard: heard() })
    let isAlive = true
    const pulse = setInterval(() => {
      if (!isAlive) return socket.terminate()
      isAlive = false
      socket.ping()
      tellPulse()
    }, PULSE_MS)
    tellPulse()
    socket.on('pong', () => {
      isAlive = true
    })
    socket.on('message', text => {
      if (socket !== this.#socket) return
      this.#heard.set(tab, heard() + 1)
      try {
        this.listener.done(JSON.parse(String(text)))
      } catch {
        // It says nothing that the viewer's page would say.
        socket.terminate()
      }
    })
    socket.on('close', code => {
      clearInterval(pulse)
      if (socket !== this.#socket) return
      this.#socket = undefined
      this.#gone(code === FAREWELL)
    })
    this.listener.entered()
  }

  /** The page says goodbye in two ways. Whichever comes first counts, and what it has sent before is still heard. */
  #gone(hasSaidGoodbye: boolean): void {
    if (hasSaidGoodbye) this.#tab = undefined
    const hasLeft = this.#tab === undefined
    clearTimeout(this.#leaving)
    this.#isCrowded = false
    this.#leaving = setTimeout(() => {
      const silent = this.#socket
      this.#socket = undefined
      silent?.terminate()
      this.#secret = newSecret()
      // A page that is loaded again says goodbye, too, and may not have come through.
      if (hasLeft && !this.#isCrowded) this.listener.left()
      else this.listener.lost()
    }, RETURN_MS)
  }
}

/** What fails later, as when too many come at once, ends nothing. */
const listen = (server: Server, port: number, host: string) =>
  new Promise<void>((resolve, reject) => {
    server.on('error', reject).listen(port, host, resolve)
  })

/** Without the port, which may be another computer's that leads here. */
const nameOf = ({ headers }: IncomingMessage) => headers.host?.replace(/:\d+$/, '') ?? ''
/** A foreign page reaches this machine by a name of its own. */
const LOCAL_NAME = /^[\w-]+\.localhost$/

/** Only the viewer's own page may act. */
const isOwnPage = ({ headers }: IncomingMessage) => headers.origin === `http://${headers.host}`

const newSecret = () => randomBytes(24).toString('base64url')
const sign = (key: string, text: string) => createHmac('sha256', key).update(text).digest('base64')

function isSame(given: string | undefined, wanted: string | undefined): boolean {
  if (!given || !wanted) return false
  // Bytes, not characters: the comparison throws where the lengths differ.
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)]
  return one.length === other.length && timingSafeEqual(one, other)
}
