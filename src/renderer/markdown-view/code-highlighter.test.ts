/*
 * Tests CodeHighlighter with a fake worker that records requests and answers only when a test
 * tells it to. That leaves time to ask twice, or to break the worker, while a request is still
 * open.
 */
import { expect, test, vi } from 'vitest'
import { CodeHighlighter, type HighlightReply, type HighlightRequest } from './code-highlighter.ts'

/**
 * Being a real EventTarget, it runs the very listeners that the highlighter adds.
 */
class FakeWorker extends EventTarget {
  readonly requests: HighlightRequest[] = []
  readonly terminate = vi.fn()
  postMessage(request: HighlightRequest): void {
    this.requests.push(request)
  }
  reply(reply: HighlightReply): void {
    this.dispatchEvent(new MessageEvent('message', { data: reply }))
  }
}

function highlighter() {
  const workers: FakeWorker[] = []
  const create = () => {
    const worker = new FakeWorker()
    workers.push(worker)
    return worker as unknown as Worker
  }
  return { highlighter: new CodeHighlighter(create), workers }
}

test('the same code is coloured once', async () => {
  const { highlighter: colours, workers } = highlighter()
  // Trimmed and in lower case, both languages give one key, so the second call joins the first.
  // The request carries the first spelling.
  const answers = Promise.all([colours.highlight('a', 'TS'), colours.highlight('a', 'ts ')])
  expect(workers[0]!.requests).toEqual([{ code: 'a', id: 1, language: 'TS' }])
  const lines = [[{ content: 'a' }]]
  workers[0]!.reply({ id: 1, lines })
  expect(await answers).toEqual([lines, lines])
  expect(colours.known('a', 'ts')).toBe(lines)
})

test('a broken worker costs its colours, and the next code gets a new one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { highlighter: colours, workers } = highlighter()
  const lost = colours.highlight('a', 'ts')
  workers[0]!.dispatchEvent(new ErrorEvent('error', { message: 'Out of memory.' }))
  expect(await lost).toBeUndefined()
  expect(workers[0]!.terminate).toHaveBeenCalled()
  const found = colours.highlight('a', 'ts')
  // Ids go on counting across workers, so the new one is asked with 2.
  workers[1]!.reply({ id: 2, lines: [] })
  expect(await found).toEqual([])
})
