import { expect, test, vi } from 'vitest'
import { loadInAdvance, onDemand } from './on-demand.ts'

test('parts are loaded in advance one after another, each with what it brings along', async () => {
  vi.stubGlobal('requestIdleCallback', (work: () => void) => setTimeout(work))
  const loaded: string[] = []
  const part = (name: string, brings: readonly string[] = []) =>
    onDemand(async () => {
      loaded.push(name)
      for (const inner of brings) part(inner)
      return () => null
    })
  part('chat', ['transcript', 'viewer'])
  part('document')
  loadInAdvance()
  await vi.waitFor(() => expect(loaded).toEqual(['chat', 'transcript', 'viewer', 'document']))
})
