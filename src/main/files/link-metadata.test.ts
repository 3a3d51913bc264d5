/*
 * Runs the link preview reader against a throwaway HTTP server on this machine, and calls the
 * address check and the page parsers directly. The helper swaps two steps of the request: name
 * resolution answers a public address, so the check lets it pass, while the connection goes to the
 * local port. Each server queues its own shutdown, which runs after the test together with the
 * undoing of the spies.
 */
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { isPublicAddress } from '../base/public-request.ts'
import { iconCandidates, readLinkMetadata, titleOfPage } from './link-metadata.ts'

/**
 * Emptied by splice as it is worked off, so no server is stopped a second time after a later test.
 */
const stops: (() => void)[] = []
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.restoreAllMocks()
})

/** A server of this machine in place of a public one. */
async function read(answer: RequestListener, place = '/page') {
  vi.spyOn(console, 'info').mockReturnValue()
  const server = createServer(answer).listen(0, '127.0.0.1')
  stops.push(() => {
    // Closing alone would wait for connections that are still open, such as that of an endless
    // answer.
    server.closeAllConnections()
    server.close()
  })
  await new Promise(resolve => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  return readLinkMetadata(`http://site.example:${port}${place}`, {
    connectTo: () => ({ address: '127.0.0.1', family: 4 }),
    resolve: async () => [{ address: '93.184.216.34', family: 4 }],
  })
}

// An IPv4 address written as IPv6 is judged by the IPv4 address inside it, and a text that is no
// address counts as not public.
test.each([
  ['93.184.216.34', true],
  ['2606:2800:220:1::1', true],
  ['127.0.0.1', false],
  ['10.0.0.5', false],
  ['169.254.169.254', false],
  ['100.64.0.1', false],
  ['198.18.0.1', false],
  ['::1', false],
  ['fc00::1', false],
  ['::ffff:192.168.0.1', false],
  ['nonsense', false],
])('%s is public: %s', (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic)
})

test('a page tells its title and its icon', async () => {
  // The title covers each cleaning step: inner tags go, references are decoded and the line break
  // shrinks to a blank. The number 0x110000 is one past the last code point, 0x10ffff, so it has
  // to stay as written.
  const page = `<html><head><title lang=en>
    Costs &amp; <b>prices</b> &#8212; &#x110000;</title>
    <link rel="apple-touch-icon" href="/big.png"><link rel=icon href='/small.png'></head>`
  // The plain icon ranks 0 and is asked for first, but comes as text/html and is refused. The
  // touch icon ranks 2 and is taken next.
  const metadata = await read(({ url }, response) => {
    if (url === '/page') response.setHeader('content-type', 'text/html; charset=utf-8').end(page)
    // The better one is no picture.
    else if (url === '/small.png') response.setHeader('content-type', 'text/html').end('no')
    else if (url === '/big.png') response.setHeader('content-type', 'image/png').end('png')
    else response.writeHead(404).end()
  })
  expect(metadata).toEqual({
    faviconUrl: `data:image/png;base64,${Buffer.from('png').toString('base64')}`,
    title: 'Costs & prices — &#x110000;',
  })
})

test.each([
  ['<', ''],
  ['<title', ''],
  ['<title></title ', ''],
  ['<meta ', ''],
  ['<meta a="', ''],
  ['<link ', ''],
  ['<link rel=icon href=a>', ''],
  ['a', '<link '],
  [' ', '<link a'],
  ['<', '<title>'],
])(
  'a page that is full of %j holds nobody up',
  (piece, start) => {
    // A count with a fraction is cut off by repeat, so the page is about 10 MiB for a piece of any
    // length here.
    const page = `${start}${piece.repeat((10 * 1024 * 1024) / piece.length)}</title>`
    const begun = performance.now()
    titleOfPage(page)
    iconCandidates(page, 'http://site.example/')
    // Who reads on from each of them needs hours.
    expect(performance.now() - begun).toBeLessThan(10_000)
  },
  30_000,
)

test('what is no page tells nothing, and a page without links still has its icon', async () => {
  expect(await read((_, response) => void response.setHeader('content-type', 'text/plain').end('a'))).toEqual(
    {},
  )
  // The page is a bare letter without a link, so the only candidate is /favicon.ico.
  const metadata = await read(({ url }, response) => {
    const type = url === '/favicon.ico' ? 'image/x-icon' : 'text/html'
    response.setHeader('content-type', type).end('x')
  })
  expect(metadata.faviconUrl).toMatch(/^data:image\/x-icon/)
})

test('nothing leads on to another server, and one that sends for ever is left', async () => {
  await expect(read((_, response) => void response.writeHead(301, { location: '/b' }).end())).rejects.toThrow(
    'Link preview redirects are not allowed.',
  )
  let sent = 0
  const endless: RequestListener = ({ url }, response) => {
    if (url !== '/page') return void response.writeHead(404).end()
    response.setHeader('content-type', 'text/html').write('<title>Endless</title>')
    const chunk = 'x'.repeat(100_000)
    const go = () => {
      // A write that answers false has filled the buffer; the drain event then goes on. The loop
      // ends for good once the reader destroys the connection, and what was counted by then shows
      // how early that was.
      while (!response.destroyed && response.write(chunk)) sent += chunk.length
    }
    response.on('drain', go)
    go()
  }
  expect(await read(endless)).toEqual({ title: 'Endless' })
  expect(sent).toBeLessThan(20_000_000)
  // One private address among the answers is enough to refuse the host, even when a public one
  // comes first.
  const resolve = async () => [
    { address: '93.184.216.34', family: 4 },
    { address: '10.0.0.1', family: 4 },
  ]
  await expect(readLinkMetadata('http://site.example/', { resolve })).rejects.toThrow(
    'Link previews require a publicly routable URL.',
  )
})
