import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** A longer body takes its time as text of the DevTools pipe: some 100 ms for each megabyte on both sides. */
export const LARGE_BODY = 512 * 1024

interface OfferedAnswer {
  body: Buffer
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
    response.writeHead(answer.status, { 'content-length': answer.body.length }).end(answer.body)
  })
  return new Promise((resolve, reject) => {
    server.once('error', reject)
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
