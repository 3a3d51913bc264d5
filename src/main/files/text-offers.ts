import { isUtf8 } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { ReadableStream } from 'node:stream/web'
import { contentHeaders, notFound } from './file-previews.ts'

/*
 * Long texts pass through the main process as the bytes that they are stored as: to make a string of 100 MB, or bytes of
 * that, holds up every other call for half a second.
 */

/** Longer ones take several times as long through a call as by an address. */
const MAX_CALL_LENGTH = 1024 * 1024
const OFFER_LIFETIME_MS = 60_000

interface Offer {
  content: Uint8Array
  type: string
}

/** What is on its way to a page, by the id in its address. Each is fetched once. */
const offers = new Map<string, Offer>()

/** An address at which a page can fetch what is too large for a call. */
export function offerToPage(content: Uint8Array, type: string): string {
  const id = randomUUID()
  offers.set(id, { content, type })
  // A page that has gone never asks for it.
  setTimeout(() => offers.delete(id), OFFER_LIFETIME_MS).unref()
  return `corvana-file://text/${id}`
}

/** How a text reaches a page: in the answer to its call, or at an address if it is long. */
export function textForPage(text: Buffer): { text?: string; textUrl?: string } {
  if (text.length <= MAX_CALL_LENGTH) return { text: text.toString() }
  // What another program has damaged shows all that can be read of it.
  const content = isUtf8(text) ? text : Buffer.from(text.toString())
  return { textUrl: offerToPage(content, 'text/plain; charset=utf-8') }
}

/** Long texts on their way from a page, by the id in the address that they are sent to. */
const incoming = new Map<string, { expiry: NodeJS.Timeout; length: number; pieces: Uint8Array[] }>()

/** Where a page can send one long text, piece by piece, to be taken by its next call. */
export function createTextUpload(): { textUrl: string } {
  const id = randomUUID()
  const expiry = setTimeout(() => incoming.delete(id), OFFER_LIFETIME_MS).unref()
  incoming.set(id, { expiry, length: 0, pieces: [] })
  return { textUrl: `corvana-file://text/${id}` }
}

/** At once: a later save of the same Task, which carries its text itself, must not get in front. */
export function takeUploadedText(textUrl: string): Buffer {
  const id = textUrl.slice(textUrl.lastIndexOf('/') + 1)
  const text = incoming.get(id)
  if (!text?.length) throw new Error('The text was not received.')
  incoming.delete(id)
  return Buffer.concat(text.pieces)
}

async function receiveText(request: Request): Promise<Response> {
  const id = new URL(request.url).pathname.slice(1)
  const piece = Buffer.from(await request.arrayBuffer())
  const text = incoming.get(id)
  if (!text) return notFound()
  text.expiry.refresh()
  text.pieces.push(piece)
  text.length += piece.toString().length
  // The page compares: what came cut off must not be stored.
  return new Response(String(text.length), { headers: { 'access-control-allow-origin': '*' } })
}

export async function serveText(request: Request): Promise<Response> {
  if (request.method === 'POST') return receiveText(request)
  const id = new URL(request.url).pathname.slice(1)
  const offer = offers.get(id)
  if (offer === undefined) return notFound()
  offers.delete(id)
  return new Response(ReadableStream.from(piecesOf(offer.content)), {
    headers: { ...contentHeaders(offer.type), 'access-control-allow-origin': '*' },
  })
}

const PIECE_BYTES = 1024 * 1024

function* piecesOf(content: Uint8Array): Generator<Uint8Array> {
  for (let start = 0; start < content.length; start += PIECE_BYTES)
    yield content.subarray(start, start + PIECE_BYTES)
}
