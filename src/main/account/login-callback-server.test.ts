import { mkdtempSync, rmSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { serveLoginCallbacks } from './login-callback-server.ts'

test.skipIf(process.platform === 'win32')('only links of ours are taken from the socket', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'corvana-callback-'))
  const socketPath = path.join(folder, 'callback.sock')
  const receive = vi.fn()
  const close = await serveLoginCallbacks(socketPath, 'corvana', receive)
  const send = (method: string, address: string, body = '') =>
    new Promise((resolve, reject) => {
      request({ method, path: address, socketPath }, ({ statusCode }) => resolve(statusCode))
        .on('error', reject)
        .end(body)
    })
  try {
    expect(await send('GET', '/')).toBe(404)
    expect(await send('POST', '/callback', 'https://corvana.test')).toBe(400)
    expect(await send('POST', '/callback', `corvana://${'x'.repeat(2_048)}`)).toBe(413)
    expect(receive).not.toHaveBeenCalled()
    expect(await send('POST', '/callback', 'corvana://auth?code=1')).toBe(204)
    expect(receive).toHaveBeenCalledWith('corvana://auth?code=1')
  } finally {
    close()
    rmSync(folder, { recursive: true })
  }
})
