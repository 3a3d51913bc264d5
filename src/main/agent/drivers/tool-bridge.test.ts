import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import { buildRunAccessPolicy } from './run-access-policy.ts'
import { answerToolCall, TOOL_CALL_TIMEOUT_MS, ToolBridge } from './tool-bridge.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function openBridge() {
  const runId = randomUUID()
  const events: AgentRunEvent[] = []
  const stop = new AbortController()
  const bridge = new ToolBridge({
    runId,
    policy: buildRunAccessPolicy('full', { promptProfile: 'agent-tab', toolSurface: 'workspace' }),
    toolSurface: 'workspace',
    toolHost: 'canvas',
    emit: event => events.push(event),
    signal: stop.signal,
  })
  /** Starts a call and waits until the page has it. */
  const call = async () => {
    const result = bridge.call('task_delete', { taskId: 'a' })
    await vi.advanceTimersByTimeAsync(0)
    const event = events.at(-1)
    return { requestId: event?.type === 'dynamic-tool-call' ? event.requestId : '', result }
  }
  return { bridge, call, events, runId, stop }
}

test('a call goes to the page and its answer back, once and condensed', async () => {
  const { bridge, call, runId } = openBridge()
  const { requestId, result } = await call()
  const answer = { success: true, data: { id: 'a' }, message: 'Deleted.' } as const
  expect(answerToolCall(runId, requestId, answer)).toBe(true)
  expect(answerToolCall(runId, requestId, answer)).toBe(false)
  expect(await result).toEqual(answer)
  expect(await bridge.call('task_delete', {})).toEqual({
    success: false,
    message: expect.stringMatching(/^INVALID_ARGUMENT: Tool arguments do not match the schema: /),
  })
})

test('a call that stays unanswered is cancelled after its time, at the end of the run and by a stop', async () => {
  const { bridge, call, events, runId, stop } = openBridge()
  const late = await call()
  await vi.advanceTimersByTimeAsync(TOOL_CALL_TIMEOUT_MS)
  expect(await late.result).toMatchObject({ success: false })
  expect(events.at(-1)).toMatchObject({ type: 'dynamic-tool-call-cancelled', requestId: late.requestId })

  const open = await call()
  stop.abort()
  expect(await open.result).toMatchObject({ success: false })
  expect(events.at(-1)).toMatchObject({ type: 'dynamic-tool-call-cancelled', requestId: open.requestId })
  expect(answerToolCall(runId, open.requestId, { success: false, message: '' })).toBe(false)
  expect(await bridge.call('task_delete', { taskId: 'a' })).toMatchObject({ success: false })
})
