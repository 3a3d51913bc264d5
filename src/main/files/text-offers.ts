import { randomUUID } from 'node:crypto'
import { contentHeaders, notFound } from './file-previews.ts'

/** Longer ones take several times as long through a call as by an address. */
const MAX_CALL_LENGTH = 1024 * 1024
const OFFER_LIFETIME_MS = 60_000

/** What is on its way to a page, by the id in its address. Each is fetched once. */
const offers = new Map<string, Blob>()

/** An address at which a page can fetch what is too large for a call. */
export function offerToPage(content: string | Uint8Array<ArrayBuffer>, type: string): string {
  const id = randomUUID()
  offers.set(id, new Blob([content], { type }))
  // A page that has gone never asks for it.
  setTimeout(() => offers.delete(id), OFFER_LIFETIME_MS).unref()
  return `corvana-file://text/${id}`
}

/** How a text reaches a page: in the answer to its call, or at an address if it is long. */
export function textForPage(text: string): { text?: string; textUrl?: string } {
  if (text.length <= MAX_CALL_LENGTH) return { text }
  return { textUrl: offerToPage(text, 'text/plain; charset=utf-8') }
}

/** Long texts on their way from a page, by the id in the address that they are sent to. */
const incoming = new Map<string, string | undefined>()

/** Where a page can send one long text, piece by piece, to be taken by its next call. */
export function createTextUpload(): { textUrl: string } {
  const id = randomUUID()
  incoming.set(id, undefined)
  setTimeout(() => incoming.delete(id), OFFER_LIFETIME_MS).unref()
  return { textUrl: `corvana-file://text/${id}` }
}

export function takeUploadedText(textUrl: string): string {
  const id = textUrl.slice(textUrl.lastIndexOf('/') + 1)
  const text = incoming.get(id)
  if (text === undefined) throw new Error('The text was not received.')
  incoming.delete(id)
  return text
}

async function receiveText(request: Request): Promise<Response> {
  const id = new URL(request.url).pathname.slice(1)
  if (!incoming.has(id)) return notFound()
  const piece = await request.text()
  const text = `${incoming.get(id) ?? ''}${piece}`
  incoming.set(id, text)
  // The page compares: what came cut off must not be stored.
  return new Response(String(text.length), { headers: { 'access-control-allow-origin': '*' } })
}

export async function serveText(request: Request): Promise<Response> {
  if (request.method === 'POST') return receiveText(request)
  const id = new URL(request.url).pathname.slice(1)
  const content = offers.get(id)
  if (content === undefined) return notFound()
  offers.delete(id)
  return new Response(content, {
    headers: { ...contentHeaders(content.type), 'access-control-allow-origin': '*' },
  })
}
