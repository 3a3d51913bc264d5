/*
 * Serves buffers of chosen sizes from a local server and checks which of them loadSnapshotImages
 * keeps, so that the size limits, the type check and the order of choice are tried together.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadSnapshotImages } from './document-file.ts'

test('pictures go along as far as they fit; others and foreign kinds are left out', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The type check looks at the first bytes alone; the zeros after them just give the picture its
  // size.
  const pictureOf = (megabytes: number, start = [0xff, 0xd8]) => {
    const data = Buffer.alloc(megabytes * 1_000_000)
    data.set(start)
    return data
  }
  const files: Record<string, Buffer> = {
    '/a': pictureOf(5),
    '/b': pictureOf(9),
    '/c': pictureOf(5),
    '/d': pictureOf(5),
    '/e': pictureOf(1, [0x52, 0x49]),
    '/f': pictureOf(1, [0x89, 0x50, 0x4e, 0x47]),
  }
  const server = createServer(({ url }, response) => {
    const data = files[url!]
    if (data) response.end(data)
    else response.writeHead(404).end()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  const served = Object.fromEntries(
    ['a', 'b', 'c', 'd', 'e', 'f', 'gone'].map(id => [
      id,
      { fileUrl: `http://site.example:${port}/${id}`, height: 1, width: 2 },
    ]),
  )
  const images = { ...served, own: { fileUrl: 'data:image/png;base64,iVBORw==', height: 1, width: 2 } }
  // The name resolves to a public address, while connectTo leads the connection itself to the
  // local server.
  const loaded = await loadSnapshotImages(images, {
    connectTo: () => ({ address: '127.0.0.1', family: 4 }),
    resolve: async () => [{ address: '93.184.216.34', family: 4 }],
  })
  // b is over 8 MB by itself. a and c make 10 MB, so d would bring it to 15, over the 12 allowed,
  // while f still fits at 11. e has neither signature.
  expect([...loaded].map(([id, { height, type, width }]) => [id, type, width, height])).toEqual([
    ['a', 'jpg', 2, 1],
    ['c', 'jpg', 2, 1],
    ['f', 'png', 2, 1],
    ['own', 'png', 2, 1],
  ])
})
