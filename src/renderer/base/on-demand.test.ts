// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadInAdvance, onDemand } from './on-demand.ts'

test('parts are loaded while the user pauses, one after another, each with what it brings along', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.stubGlobal('requestIdleCallback', (work: () => void) => setTimeout(work))
  const loaded: string[] = []
  const part = (name: string, brings: readonly string[] = []) =>
    onDemand(async () => {
      loaded.push(name)
      // These join the queue behind the document while the chat loads; `loadNext` then moves them
      // to the front, hence the order expected at the end.
      for (const inner of brings) part(inner)
      return () => null
    })
  part('chat', ['transcript', 'viewer'])
  part('document')
  loadInAdvance()
  await vi.advanceTimersByTimeAsync(400)
  // The key at 400 ms moves the end of the pause from 500 to 900, so nothing has loaded at 800.
  window.dispatchEvent(new Event('keydown'))
  await vi.advanceTimersByTimeAsync(400)
  expect(loaded).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  expect(loaded).toEqual(['chat', 'transcript', 'viewer', 'document'])
})
