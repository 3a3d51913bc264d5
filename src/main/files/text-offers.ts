import { randomUUID } from 'node:crypto'
import { contentHeaders, notFound } from './file-previews.ts'

/** Longer ones take several times as long through a call as by an address. */
const MAX_CALL_LENGTH = 1024 * 1024
const OFFER_LIFETIME_MS = 60_000

/** Long texts on their way to a page, by the id in their address. Each is fetched once. */
const offers = new Map<string, string>()

/** How a text reaches a page: in the answer to its call, or at an address if it is long. */
export function textForPage(text: string): { text: string } | { textUrl: string } {
  if (text.length <= MAX_CALL_LENGTH) return { text }
  const id = randomUUID()
  offers.set(id, text)
  // A page that has gone never asks for it.
  setTimeout(() => offers.delete(id), OFFER_LIFETIME_MS).unref()
  return { textUrl: `corvana-file://text/${id}` }
}

export function serveText(address: string): Response {
  const id = new URL(address).pathname.slice(1)
  const text = offers.get(id)
  if (text === undefined) return notFound()
  offers.delete(id)
  return new Response(text, {
    headers: { ...contentHeaders('text/plain; charset=utf-8'), 'access-control-allow-origin': '*' },
  })
}
