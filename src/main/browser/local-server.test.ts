import { once } from 'node:events'
import { createServer } from 'node:net'
import { expect, it } from 'vitest'
import { isListening, isLocalServer } from './local-server.ts'

it.each([
  ['http://localhost:3000/a', true],
  ['https://app.localhost/', true],
  ['http://127.0.0.1:80/', true],
  ['http://[::1]:3000/', true],
  ['http://localhost.example/', false],
  ['http://192.168.0.7:3000/', false],
])('knows whether %s is on this computer', (url, isLocal) => {
  expect(isLocalServer(url)).toBe(isLocal)
})

it('notices that a server runs', async () => {
  const server = createServer(socket => socket.destroy()).listen(0, 'localhost')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  expect(await isListening(`http://localhost:${port}/a`)).toBe(true)
  server.close()
  await once(server, 'close')
  expect(await isListening(`http://localhost:${port}/a`)).toBe(false)
})
