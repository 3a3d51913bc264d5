import { lookup as lookupHost } from 'node:dns/promises'
import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { LookupFunction } from 'node:net'
import ipaddr from 'ipaddr.js'
import { UserError } from './user-error.ts'

const TIME_LIMIT_MS = 10_000

export interface HostAddress {
  address: string
  family: number
}

/** What tests replace: there is no public server that they could ask. */
export interface PublicRequestOptions {
  resolve?: (host: string) => Promise<HostAddress[]>
  connectTo?: (target: HostAddress) => HostAddress
  signal?: AbortSignal
}

/** Addresses of this machine, of its network and of special purposes are nobody's web page. */
export function isPublicAddress(address: string): boolean {
  if (!ipaddr.isValid(address)) return false
  const parsed = ipaddr.process(address)
  if (parsed.range() !== 'unicast') return false
  return parsed.kind() === 'ipv6' || !(parsed as ipaddr.IPv4).match(ipaddr.IPv4.parse('198.18.0.0'), 15)
}

const resolveHost = (host: string): Promise<HostAddress[]> => lookupHost(host, { all: true })

/**
 * Asks a server of the public web, and nobody else: whoever chose the address could otherwise reach what only this
 * machine can. The name is looked up once, and the connection goes where that led. Looking up and answering, up to the
 * end of the body, take ten seconds at most; whoever has read enough destroys the answer.
 */
export async function requestPublicUrl(
  address: string,
  { connectTo = target => target, resolve = resolveHost, signal }: PublicRequestOptions = {},
): Promise<IncomingMessage> {
  const url = new URL(address)
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new UserError('Link previews require an HTTP(S) URL.')
  }
  const host = url.hostname.replace(/^\[|\]$/g, '')
  const limit = AbortSignal.any([AbortSignal.timeout(TIME_LIMIT_MS), ...(signal ? [signal] : [])])
  const expired = new Promise<never>((_, reject) => {
    limit.addEventListener('abort', () => reject(timedOut()), { once: true })
  })
  // It may expire after everybody has got his answer.
  expired.catch(() => undefined)
  const addresses = await Promise.race([resolve(host), expired])
  const [first] = addresses
  if (!first || !addresses.every(({ address }) => isPublicAddress(address))) {
    throw new UserError('Link previews require a publicly routable URL.')
  }
  const target = connectTo(first)
  const lookup: LookupFunction = (_host, options, answer) => {
    if (options.all) answer(null, [target])
    else answer(null, target.address, target.family)
  }
  const send = url.protocol === 'https:' ? requestHttps : requestHttp
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = send(url, {
      agent: false,
      headers: { 'accept-encoding': 'identity' },
      lookup,
      ...(url.protocol === 'https:' && !ipaddr.isValid(host) && { servername: host }),
    })
    const stop = () => request.destroy(timedOut())
    if (limit.aborted) stop()
    limit.addEventListener('abort', stop, { once: true })
    request.once('response', resolve).on('error', reject).end()
  })
  const stop = () => response.destroy(timedOut())
  limit.addEventListener('abort', stop, { once: true })
  response.once('close', () => limit.removeEventListener('abort', stop))
  // Whoever reads it hears of it, too.
  response.on('error', () => undefined)
  const status = response.statusCode ?? 0
  if (status >= 300 && status < 400) {
    response.destroy()
    throw new UserError('Link preview redirects are not allowed.')
  }
  return response
}

const timedOut = () => new UserError('Link preview request timed out.')

/** As much of the body as is wanted; undefined when there is more and `whole` was asked for. */
export async function readBody(
  response: IncomingMessage,
  { maxBytes, whole }: { maxBytes: number; whole: boolean },
): Promise<Buffer | undefined> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of response as AsyncIterable<Buffer>) {
    chunks.push(chunk)
    length += chunk.length
    // Leaving the loop ends the connection.
    if (length > maxBytes) return whole ? undefined : Buffer.concat(chunks).subarray(0, maxBytes)
  }
  return Buffer.concat(chunks)
}
