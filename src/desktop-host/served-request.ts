import { createReadStream, promises as fs } from 'node:fs'
import path from 'node:path'
import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { fromBrowserAddress, isServedFile, widenPolicy } from './addresses.ts'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { LARGE_BODY, offerLargeBody } from './large-bodies.ts'

export type SchemeHandler = (request: Request) => Response | Promise<Response>

/** Video players ask for "everything from here"; whole files would pass through memory for each of them. */
const LARGEST_RANGE = 1 << 20

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain; charset=utf-8',
}

/** A file as an answer, whole or the range asked for. */
export async function fileResponse(file: string, range: string | null): Promise<Response> {
  const info = await fs.stat(file).catch(() => undefined)
  if (!info?.isFile()) return new Response('Not found', { status: 404 })
  const headers = new Headers({
    'content-type': MEDIA_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream',
    'accept-ranges': 'bytes',
  })
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) {
    headers.set('content-length', `${info.size}`)
    return new Response(info.size === 0 ? null : body(file), { headers })
  }
  const start = from ? Number(from) : Math.max(0, info.size - Number(to))
  const end = from && to ? Math.min(Number(to), info.size - 1) : info.size - 1
  if (start > end) {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${info.size}` } })
  }
  headers.set('content-range', `bytes ${start}-${end}/${info.size}`)
  headers.set('content-length', `${end - start + 1}`)
  return new Response(body(file, { start, end }), { status: 206, headers })
}

const body = (file: string, range?: { start: number; end: number }) =>
  Readable.toWeb(createReadStream(file, range)) as ReadableStream<Uint8Array>

/** Only shorter ones are searched for a policy of their own, which has to let in the host's addresses. */
const LARGE_PAGE = 8 * 1024 * 1024

/** Answers a request that the browser holds back for the host. */
export async function answerRequest(
  session: DevToolsSession,
  paused: Fields,
  handlers: Map<string, SchemeHandler>,
): Promise<void> {
  const { requestId, request } = paused
  const address = fromBrowserAddress(request.url)
  try {
    const part = await readBuiltPart(address, request)
    if (part) {
      session.tell('Fetch.fulfillRequest', { requestId, responseCode: 200, ...part })
      return
    }
    const response = await respond(address, request, paused, handlers)
    if (!response) {
      session.tell('Fetch.failRequest', { requestId, errorReason: 'AddressUnreachable' })
      return
    }
    const body: Uint8Array[] = []
    for await (const piece of response.body ?? []) body.push(piece)
    const length = body.reduce((sum, piece) => sum + piece.length, 0)
    const isPage = /^text\/html/i.test(response.headers.get('content-type') ?? '')
    const headers = responseHeaders(response, request, address)
    if (length > (isPage ? LARGE_PAGE : LARGE_BODY)) {
      const url = await offerLargeBody({ body, headers, status: response.status })
      session.tell('Fetch.continueRequest', { method: 'GET', requestId, url })
      return
    }
    const bytes = Buffer.concat(body)
    session.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: response.status,
      responseHeaders: headers,
      body: (isPage ? widenPageText(bytes) : bytes).toString('base64'),
    })
  } catch (error) {
    console.error(`Unable to answer ${address}:`, error)
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' })
  }
}

/** As Vite names what belongs to a built page. */
const NAMED_BY_CONTENT = /[\\/]assets[\\/][^\\/]+-[\w-]{8}\.\w+$/
const KEPT_FOR_GOOD = 'max-age=31536000, immutable'

/**
 * A page is built of a hundred parts, and all of them are asked for at once. A stream and an answer as the web knows it
 * would take longer than reading them.
 */
async function readBuiltPart(
  address: string,
  request: Fields,
): Promise<{ body: string; responseHeaders: Fields[] } | undefined> {
  const [, type] = /^file:.*(\.(?:js|css|woff2))$/.exec(address) ?? []
  if (!type || request.method !== 'GET' || request.headers.Range) return undefined
  const file = fileURLToPath(address)
  if (!NAMED_BY_CONTENT.test(file) || !isServedFile(file)) return undefined
  const bytes = await fs.readFile(file).catch(() => undefined)
  if (!bytes || bytes.length > LARGE_BODY) return undefined
  const responseHeaders = [
    { name: 'content-type', value: MEDIA_TYPES[type] },
    { name: 'cache-control', value: KEPT_FOR_GOOD },
  ]
  return { body: bytes.toString('base64'), responseHeaders }
}

async function respond(
  address: string,
  request: Fields,
  paused: Fields,
  handlers: Map<string, SchemeHandler>,
): Promise<Response | undefined> {
  if (request.method === 'OPTIONS') return new Response(null, { status: 204 })
  const headers = new Headers(request.headers)
  const openRange = /^bytes=(\d+)-$/.exec(headers.get('range') ?? '')
  if (openRange && paused.resourceType === 'Media') {
    headers.set('range', `bytes=${openRange[1]}-${Number(openRange[1]) + LARGEST_RANGE - 1}`)
  }
  if (address.startsWith('file:')) {
    const file = fileURLToPath(address.replace(/[?#].*$/s, ''))
    if (!isServedFile(file)) return new Response('Not found', { status: 404 })
    const response = await fileResponse(file, headers.get('range'))
    // A page that is loaded again has what can't have changed.
    if (NAMED_BY_CONTENT.test(file)) response.headers.set('cache-control', KEPT_FOR_GOOD)
    return response
  }
  const handler = handlers.get(address.slice(0, address.indexOf(':')).toLowerCase())
  if (!handler) return undefined
  const posted = (request.postDataEntries as { bytes?: string }[] | undefined)?.map(({ bytes }) =>
    Buffer.from(bytes ?? '', 'base64'),
  )
  return handler(
    new Request(address, {
      method: request.method,
      headers,
      body:
        posted && request.method !== 'GET' && request.method !== 'HEAD' ? Buffer.concat(posted) : undefined,
    }),
  )
}

function responseHeaders(
  response: Response,
  request: Fields,
  address: string,
): { name: string; value: string }[] {
  const headers = new Headers(response.headers)
  // The browser is given the whole, decoded body.
  headers.delete('content-length')
  headers.delete('content-encoding')
  const policy = headers.get('content-security-policy')
  if (policy) headers.set('content-security-policy', widenPolicy(policy))
  // A scheme that is open to other origins is so to all of them, sandboxed pages included, whatever its handler says.
  const origin = request.headers.Origin ?? request.headers.origin
  if (origin && !address.startsWith('file:')) {
    headers.set('access-control-allow-origin', origin)
    headers.set('access-control-allow-headers', '*')
    headers.set('access-control-allow-methods', '*')
    headers.set('access-control-expose-headers', '*')
  }
  return [...headers].map(([name, value]) => ({ name, value }))
}

function widenPageText(bytes: Buffer): Buffer {
  const text = bytes.toString('utf8')
  // Tag by tag, and none goes beyond the next one's beginning: the page may be a stranger's.
  const widened = text.replace(/<meta\s[^<>]*>/gi, tag =>
    /\shttp-equiv=["']?Content-Security-Policy\b/i.test(tag)
      ? tag.replace(/(?<=\scontent=")[^"]*/i, widenPolicy)
      : tag,
  )
  return widened === text ? bytes : Buffer.from(widened)
}
