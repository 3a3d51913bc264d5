import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline, Readable } from 'node:stream'

/** A longer body takes its time as text of the DevTools pipe: some 100 ms for each megabyte on both sides. */
export const LARGE_BODY = 512 * 1024

interface OfferedAnswer {
  /** In the pieces that it came in: to join those of a long one would hold up everybody. */
  body: readonly Uint8Array[]
  headers: { name: string; value: string }[]
  status: number
}

/** What waits to be fetched by the browser: each once, under a name that nobody else knows. */
const offered = new Map<string, OfferedAnswer>()
let opening: Promise<Server> | undefined

function open(): Promise<Server> {
  const server = createServer(({ url = '' }, response) => {
    const answer = offered.get(url)
    offered.delete(url)
    if (!answer) {
      response.writeHead(404).end()
      return
    }
    for (const { name, value } of answer.headers) response.appendHeader(name, value)
    response.writeHead(answer.status)
    // A page that goes away in the middle doesn't matter.
    pipeline(Readable.from(answer.body), response, () => {})
  })
  return new Promise((resolve, reject) => {
    server.on('error', reject)
    server.listen(0, '127.0.0.1', () => {
      server.unref()
      resolve(server)
    })
  })
}

/** The address on this machine from which the browser takes the answer, unseen by the page. */
export async function offerLargeBody(answer: OfferedAnswer): Promise<string> {
  opening ??= open()
  const { port } = (await opening).address() as AddressInfo
  const path = `/${randomUUID()}`
  offered.set(path, answer)
  return `http://127.0.0.1:${port}${path}`
}
