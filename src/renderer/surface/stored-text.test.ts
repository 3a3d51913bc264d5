import { expect, onTestFinished, test, vi } from 'vitest'

vi.mock('../base/ipc.ts', () => ({ ipc: { client: {} } }))
const { fetchText } = await import('./stored-text.ts')

test('a long document keeps its byte order mark', async () => {
  vi.stubGlobal('fetch', async () => new Response('\ufeff# Plan\n'))
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(await fetchText('corvana-file://text/1')).toBe('\ufeff# Plan\n')
})
