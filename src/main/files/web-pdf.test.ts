/*
 * Reads from a server on this machine under the name of a site. The options let the name resolve
 * to a public address, while the connection goes to the loopback address on which the server
 * listens.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { readWebPdf } from './web-pdf.ts'

test('a PDF of the web is read, and nothing else', async () => {
  const server = createServer(({ url }, response) => response.end(url === '/a.pdf' ? '%PDF-1.4' : '<html>'))
  onTestFinished(() => void server.close())
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  const options = {
    connectTo: () => ({ address: '127.0.0.1', family: 4 }),
    resolve: async () => [{ address: '93.184.216.34', family: 4 }],
  }
  const read = (name: string) => readWebPdf(`http://site.example:${port}/${name}`, options)
  expect(new TextDecoder().decode(await read('a.pdf'))).toBe('%PDF-1.4')
  // This answer has status 200 too, so it is the missing PDF mark that refuses it.
  await expect(read('page')).rejects.toThrow('no PDF')
})
