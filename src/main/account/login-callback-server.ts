import { chmod } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'

/** More than any link back from the browser needs. */
const CALLBACK_BODY_LIMIT = 2_048

/** Takes links on a socket that only this user can open. The answered function closes it. */
export async function serveLoginCallbacks(
  socketPath: string,
  scheme: string,
  receive: (link: string) => void,
): Promise<() => void> {
  const server = createServer({ requestTimeout: 5_000 }, (request, response) => {
    if (request.method !== 'POST' || request.url !== '/callback') response.writeHead(404).end()
    else takeLink(request, response, scheme, receive)
  })
  server.unref()
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(socketPath, resolve)
  })
  await chmod(socketPath, 0o600)
  return () => {
    server.close()
    server.closeAllConnections()
  }
}

function takeLink(
  request: IncomingMessage,
  response: ServerResponse,
  scheme: string,
  receive: (link: string) => void,
): void {
  const parts: Buffer[] = []
  let size = 0
  request.on('data', (part: Buffer) => {
    size += part.length
    if (size <= CALLBACK_BODY_LIMIT) parts.push(part)
    else if (!response.headersSent) {
      response.writeHead(413, { Connection: 'close' }).end(() => request.destroy())
    }
  })
  request.on('end', () => {
    if (response.headersSent) return
    const link = Buffer.concat(parts).toString('utf8')
    const isOurs = link.startsWith(`${scheme}://`)
    if (isOurs) receive(link)
    response.writeHead(isOurs ? 204 : 400).end()
  })
}
