import { afterEach, expect, test, vi } from 'vitest'
import { toolSuccess } from '../../tools/tool-executor.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { deliverToolResult, prepareToolResultForIpc } from './tool-results.ts'

const cycle: Record<string, unknown> = {}
cycle.self = cycle

test.each([
  ['a cycle', cycle, /is not serializable data/],
  ['nothing', undefined, /produced no result data/],
  [
    'too much',
    'x'.repeat(5 * 1024 * 1024),
    /too large to send to the Agent \(5\.0 MiB exceeds the 4 MiB limit\)/,
  ],
  [
    'too many pieces',
    Array(20_001).fill(0),
    /cannot reach the Agent: .*20,000.* Retry with a narrower request\./,
  ],
])('a result with %s tells the agent what to do', (_name, data, message) => {
  expect(prepareToolResultForIpc(toolSuccess(data, 'Done.'))).toEqual({
    success: false,
    message: expect.stringMatching(message),
  })
})

test('a long message is cut, and the data is a copy that JSON can hold', () => {
  const data = { when: new Date(0), kept: undefined }
  expect(prepareToolResultForIpc(toolSuccess(data, 'x'.repeat(20_000)))).toEqual({
    success: true,
    data: { when: '1970-01-01T00:00:00.000Z' },
    message: 'x'.repeat(16_384),
  })
})

afterEach(() => vi.useRealTimers())

test.each<[string, () => Promise<{ accepted: boolean }>, RegExp | undefined]>([
  ['takes it', async () => ({ accepted: true }), undefined],
  ['is gone', async () => ({ accepted: false }), /no longer waiting for the task_list result/],
  [
    'can’t be reached',
    () => Promise.reject(new Error('Closed.')),
    /could not be returned to the Agent runtime: Closed\./,
  ],
  ['says nothing', () => new Promise(() => {}), /did not confirm the task_list result within 30 seconds/],
])('an agent that %s', async (_name, respondToToolCall, message) => {
  vi.useFakeTimers()
  const delivery = deliverToolResult({ agent: { respondToToolCall } } as unknown as ChatClient, {
    driverId: 'codex',
    requestId: '1',
    result: toolSuccess([], 'None.'),
    runId: '1',
    toolName: 'task_list',
  })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await delivery).toMatchObject(
    message ? { status: 'unconfirmed', message: expect.stringMatching(message) } : { status: 'delivered' },
  )
})
