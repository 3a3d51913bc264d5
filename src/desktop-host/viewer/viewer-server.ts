import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createWriteStream, mkdirSync, mkdtempSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import type { Done, Told } from './messages.ts'

/** A page that is loaded again is back within this time. */
const RETURN_MS = 3000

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
  done(events: Done[]): void
  /** Nobody looks any more; the server has a new address. */
  left(): void
}

/**
 * Serves the viewer's page, sends it the pictures and takes what the user does, for the one who sits at this machine
 * and nobody else. Its address holds a secret that opens once, in the part that browsers keep to themselves; the page
 * trades it for a key that no other page can read.
 */
export class ViewerServer {
  #secret: string | undefined = newSecret()
  #key: string | undefined
  #picture: ServerResponse | undefined
  #leaving: NodeJS.Timeout | undefined
  #host = ''
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy())
  })

  constructor(
    readonly page: { text: string; script: string },
    /** Where files lie that the user has dropped. */
    readonly folder: string,
    readonly listener: Listener,
  ) {}

  async open(): Promise<void> {
    this.#server.listen(0, '127.0.0.1')
    await new Promise((resolve, reject) => this.#server.once('listening', resolve).once('error', reject))
    this.#host = `127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  get address(): string {
    return `http://${this.#host}/#${this.#secret ?? ''}`
  }

  /** Each message is its length, the length of the picture behind it, and both. */
  tell(told: Told, picture?: string): void {
    if (!this.#picture) return
    const words = Buffer.from(JSON.stringify(told))
    const bytes = picture ? Buffer.from(picture, 'base64') : Buffer.alloc(0)
    const lengths = Buffer.alloc(8)
    lengths.writeUInt32LE(words.length, 0)
    lengths.writeUInt32LE(bytes.length, 4)
    this.#picture.write(Buffer.concat([lengths, words, bytes]))
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const refuse = () => response.writeHead(403, HEADERS).end()
    const { host, origin, authorization } = request.headers
    // A foreign page reaches this machine by a name of its own, or tells where it comes from.
    if (host !== this.#host || (request.method === 'POST' && origin !== `http://${host}`))
      return void refuse()
    const send = (type: string, body: string) =>
      void response.writeHead(200, { ...HEADERS, 'content-type': `${type}; charset=utf-8` }).end(body)
    const [, place, rest = ''] = /^\/([^/?]*)\/?([^?]*)$/.exec(request.url ?? '') ?? []
    const route = `${request.method} ${place}`
    if (route === 'GET ') return send('text/html', this.page.text)
    if (route === 'GET viewer.js') return send('text/javascript', this.page.script)
    if (route === 'POST enter') {
      if (!isSame(await shortText(request), this.#secret)) return void refuse()
      this.#secret = undefined
      this.#key = newSecret()
      this.#expectReturn()
      return send('text/plain', this.#key)
    }
    if (!isSame(authorization, this.#key)) return void refuse()
    if (route === 'GET pictures') return this.#show(response)
    if (route === 'POST done') {
      this.listener.done(JSON.parse(await text(request)))
      return void response.writeHead(204, HEADERS).end()
    }
    if (route === 'POST file') {
      mkdirSync(this.folder, { recursive: true, mode: 0o700 })
      const file = path.join(mkdtempSync(this.folder + path.sep), path.basename(decodeURIComponent(rest)))
      await pipeline(request, createWriteStream(file))
      return send('text/plain', file)
    }
    refuse()
  }

  #show(response: ServerResponse): void {
    clearTimeout(this.#leaving)
    this.#picture?.end()
    this.#picture = response
    response.writeHead(200, { ...HEADERS, 'content-type': 'application/octet-stream' }).flushHeaders()
    response.once('close', () => {
      if (this.#picture !== response) return
      this.#picture = undefined
      this.#expectReturn()
    })
    this.listener.entered()
  }

  #expectReturn(): void {
    this.#leaving = setTimeout(() => {
      this.#key = undefined
      this.#secret = newSecret()
      this.listener.left()
    }, RETURN_MS)
  }
}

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
  if (!given || !wanted || given.length !== wanted.length) return false
  return timingSafeEqual(Buffer.from(given), Buffer.from(wanted))
}
