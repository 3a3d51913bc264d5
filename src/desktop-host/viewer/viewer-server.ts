import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createWriteStream, mkdirSync, mkdtempSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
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

/**
 * Serves the viewer's page, sends it the pictures and takes what the user does, for the one who sits at this machine
 * and nobody else. Its address holds a secret that opens once, in the part that browsers keep to themselves; the page
 * trades it for a key that no page of another place can read.
 */
export class ViewerServer {
  #secret: string | undefined = newSecret()
  readonly #key = newSecret()
  /** The tab that shows the application, or will again. */
  #tab: string | undefined
  #socket: WebSocket | undefined
  /** How much has arrived from each tab. What was under way when a connection was cut is sent again. */
  readonly #heard = new Map<string, number>()
  #leaving: NodeJS.Timeout | undefined
  #port = 0
  readonly #sockets = new WebSocketServer({ noServer: true })
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy())
  })

  constructor(
    readonly page: { text: string; script: string },
    /** Where files lie that the user has dropped. */
    readonly folder: string,
    readonly listener: Listener,
  ) {
    this.#server.on('upgrade', (request, socket, head) => {
      const [, tab, how] = placeOf(request)
      const refused = this.#refusal(request, request.headers['sec-websocket-protocol'], tab, how)
      if (refused) return void socket.end(`HTTP/1.1 ${refused} Refused\r\nConnection: close\r\n\r\n`)
      this.#sockets.handleUpgrade(request, socket, head, opened => this.#show(opened, tab))
    })
  }

  /** At the wanted port if it is free, or at any other. Resolves to the one that it is. */
  async open(wantedPort: number): Promise<number> {
    const listen = (port: number) =>
      new Promise<void>((resolve, reject) => {
        this.#server.once('error', reject).listen(port, '127.0.0.1', resolve)
      })
    await listen(wantedPort).catch(() => listen(0))
    this.#port = (this.#server.address() as AddressInfo).port
    return this.#port
  }

  get address(): string {
    return `http://127.0.0.1:${this.#port}/#${this.#secret ?? ''}`
  }

  /** A picture follows its message. */
  tell(told: Told, picture?: Buffer): void {
    this.#socket?.send(JSON.stringify(told))
    if (picture) this.#socket?.send(picture)
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const send = (type: string, body: string) =>
      void response.writeHead(200, { ...HEADERS, 'content-type': `${type}; charset=utf-8` }).end(body)
    const finish = (status: number) => void response.writeHead(status, HEADERS).end()
    if (!isOwnName(request)) return finish(403)
    const [place, name, how] = placeOf(request)
    const route = `${request.method} ${place}`
    if (route === 'GET ') return send('text/html', this.page.text)
    if (route === 'GET viewer.js') return send('text/javascript', this.page.script)
    if (route === 'POST enter') {
      if (!isOwnPage(request) || !isSame(await shortText(request), this.#secret)) return finish(403)
      this.#secret = undefined
      return send('text/plain', this.#key)
    }
    const refused = this.#refusal(request, request.headers.authorization, name, how)
    if (refused) return finish(refused)
    // Browsers don't tell a page why its socket was refused, so it asks here first.
    if (route === 'POST live') return finish(204)
    if (route === 'POST leave') {
      if (name === this.#tab) this.#gone(true)
      return finish(204)
    }
    if (route === 'POST file') {
      mkdirSync(this.folder, { recursive: true, mode: 0o700 })
      const file = path.join(mkdtempSync(this.folder + path.sep), path.basename(decodeURIComponent(name)))
      await pipeline(request, createWriteStream(file))
      return send('text/plain', file)
    }
    finish(403)
  }

  /** The status that turns a request away. A tab that comes back by itself doesn't push away the one after it. */
  #refusal(request: IncomingMessage, key: string | undefined, tab: string, how: string): number | undefined {
    if (!isOwnName(request) || !isOwnPage(request) || !isSame(key, this.#key)) return 403
    return how === 'return' && this.#tab !== undefined && this.#tab !== tab ? 409 : undefined
  }

  #show(socket: WebSocket, tab: string): void {
    clearTimeout(this.#leaving)
    const before = this.#socket
    if (this.#tab !== tab) before?.send(JSON.stringify({ type: 'taken' } satisfies Told))
    before?.close()
    this.#socket = socket
    this.#tab = tab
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
      this.listener.done(JSON.parse(String(text)))
    })
    socket.on('error', () => {})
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
    this.#leaving = setTimeout(() => {
      const silent = this.#socket
      this.#socket = undefined
      silent?.terminate()
      this.#secret = newSecret()
      if (hasLeft) this.listener.left()
      else this.listener.lost()
    }, RETURN_MS)
  }
}

function placeOf({ url = '' }: IncomingMessage): [place: string, name: string, how: string] {
  const [, place = '', name = '', how = ''] = url.replace(/\?.*/, '').split('/')
  return [place, name, how]
}

/** A foreign page reaches this machine by a name of its own. The port may be another computer's, which leads here. */
const isOwnName = ({ headers }: IncomingMessage) =>
  /^(localhost|127\.0\.0\.1)(:\d+)?$/.test(headers.host ?? '')

/** Only the viewer's own page may act. */
const isOwnPage = ({ headers }: IncomingMessage) => headers.origin === `http://${headers.host}`

/** Whoever hasn't shown the secret yet could otherwise fill this process with what he sends. */
const MAX_SECRET_BYTES = 1024

async function shortText(request: IncomingMessage): Promise<string | undefined> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request) {
    length += chunk.length
    if (length > MAX_SECRET_BYTES) return undefined
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString()
}

const newSecret = () => randomBytes(24).toString('base64url')

function isSame(given: string | undefined, wanted: string | undefined): boolean {
  if (!given || !wanted) return false
  // Bytes, not characters: the comparison throws where the lengths differ.
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)]
  return one.length === other.length && timingSafeEqual(one, other)
}
