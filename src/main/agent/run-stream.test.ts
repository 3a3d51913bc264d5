import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AGENT_DRIVER_CAPABILITIES, type AgentDriverId } from '../../shared/agent-drivers.ts'
import {
  type AgentRunEvent,
  type AgentRunRequest,
  AgentRunRequestSchema,
} from '../../shared/agent-tools/agent-run.ts'
import type { MessageArtifact } from '../../shared/conversation.ts'
import type { AgentDriver, DriverRunRequest } from './drivers/driver.ts'
import { EventQueue } from './drivers/event-queue.ts'
import { buildRunAccessPolicy } from './drivers/run-access-policy.ts'
import { ConversationTurns, RunAdmission } from './run-admission.ts'
import { DRIVER_SHUTDOWN_LIMIT_MS, type RunStreamServices, streamAgentRun } from './run-stream.ts'
import type { UsageRecord } from './usage-log.ts'

const usage = { inputTokens: 1, outputTokens: 2, totalTokens: 3 }

/** The stream around a driver that each test writes. */
function runtime(stream: (request: DriverRunRequest) => AsyncIterable<AgentRunEvent>) {
  const records: UsageRecord[] = []
  const closed: string[] = []
  const driver = (id: AgentDriverId): AgentDriver => ({
    id,
    capabilities: AGENT_DRIVER_CAPABILITIES[id],
    stream,
    steer: async () => ({ accepted: false }),
    respondToToolCall: () => false,
    listCommands: async () => [],
    releaseSessions: async () => 0,
    releaseSessionMappings: () => {},
  })
  const services: RunStreamServices = {
    admission: new RunAdmission(),
    turns: new ConversationTurns(),
    driver,
    otherDrivers: () => [],
    observers: () => [],
    resolve: async ({ driverId: _id, permissionMode, ...run }) => ({
      ...run,
      policy: buildRunAccessPolicy(permissionMode, run),
    }),
    storeArtifact: async ({ id, kind }) =>
      ({
        id,
        kind,
        assetRef: 'sha256-0',
        fileName: 'a.png',
        mediaType: 'image/png',
        size: 1,
      }) as MessageArtifact,
    recordUsage: async record => void records.push(record),
    reportFailure: async () => 'abc',
    closeRun: runId => void closed.push(runId),
  }
  const start = (options: Partial<AgentRunRequest> = {}, signal?: AbortSignal) => {
    const request = AgentRunRequestSchema.parse({
      driverId: 'codex',
      messages: [{ role: 'user', content: 'Hello' }],
      permissionMode: 'full',
      runId: randomUUID(),
      ...options,
    })
    return streamAgentRun(request, signal, services)
  }
  return { closed, records, services, start }
}

async function collect(events: AsyncIterable<AgentRunEvent>): Promise<AgentRunEvent[]> {
  const all: AgentRunEvent[] = []
  for await (const event of events) all.push(event)
  return all
}

const conversation = { session: { id: 'agent-1', reset: false } }

describe('the page gets one end', () => {
  test('of a driver that goes on after it, whose conversation is free once it is through', async () => {
    let finish = () => {}
    const { records, start } = runtime(async function* () {
      yield { type: 'usage', usage }
      yield { type: 'done' }
      yield { type: 'text-delta', text: 'late' }
      await new Promise<void>(resolve => {
        finish = resolve
      })
      yield { type: 'error', errorText: 'late' }
    })
    expect((await collect(start(conversation))).map(event => event.type)).toEqual(['usage', 'done'])
    const next = start(conversation).next()
    setTimeout(() => finish(), 20)
    expect((await next).value).toEqual({ type: 'usage', usage })
    expect(records).toMatchObject([
      { ...usage, status: 'completed', conversationId: 'agent-1', driverId: 'codex' },
    ])
  })

  test('of a driver that throws, without what it threw', async () => {
    const { records, start } = runtime(async function* () {
      yield { type: 'usage', usage }
      throw new Error('secret')
    })
    expect((await collect(start())).at(-1)).toEqual({
      type: 'error',
      errorText: 'Agent stream failed unexpectedly. Diagnostic ID: abc.',
    })
    expect(records).toMatchObject([{ status: 'failed' }])
  })

  test('of a driver that just stops', async () => {
    const { start } = runtime(async function* () {
      yield { type: 'artifact-started', artifactId: 'a', kind: 'image' }
    })
    expect((await collect(start())).slice(1)).toEqual([
      {
        type: 'artifact-failed',
        artifactId: 'a',
        errorText: 'The Agent turn ended before media generation completed.',
      },
      { type: 'error', errorText: 'Agent stream ended early' },
    ])
  })

  test('also when files were made on the way', async () => {
    const { start, services } = runtime(async function* () {
      yield { type: 'artifact-started', artifactId: 'a', kind: 'image' }
      yield {
        type: 'artifact-candidate',
        artifact: { id: 'a', kind: 'image', source: { type: 'base64', data: '' } },
      }
      yield { type: 'done' }
    })
    expect((await collect(start())).map(event => event.type)).toEqual([
      'artifact-started',
      'artifact-ready',
      'done',
    ])
    services.storeArtifact = async () => {
      throw new Error('/home/me/secret is full')
    }
    expect((await collect(start()))[1]).toEqual({
      type: 'artifact-failed',
      artifactId: 'a',
      errorText: 'The file could not be stored in the project.',
    })
  })
})

describe('stopping', () => {
  test('reaches a driver that floods, and the next message may follow at once', async () => {
    const stop = new AbortController()
    const { records, start } = runtime(async function* ({ signal }) {
      while (!signal.aborted) yield { type: 'text-delta', text: 'x' }
      yield { type: 'usage', usage }
    })
    setTimeout(() => stop.abort(), 50)
    const events = await collect(start(conversation, stop.signal))
    expect(events.every(event => event.type === 'text-delta')).toBe(true)
    const next = start(conversation)
    expect((await next.next()).value).toEqual({ type: 'text-delta', text: 'x' })
    await next.return()
    await vi.waitFor(() =>
      expect(records.map(record => record.status)).toEqual(['interrupted', 'interrupted']),
    )
  })

  describe('with a driver that hangs', () => {
    beforeEach(() => void vi.useFakeTimers())
    afterEach(() => void vi.useRealTimers())

    test('gives it up after its time and frees what the run held', async () => {
      const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
      const { closed, start } = runtime(() => new EventQueue())
      const stop = new AbortController()
      const runId = randomUUID()
      const first = start({ ...conversation, runId }, stop.signal)
      const ended = first.next()
      await vi.advanceTimersByTimeAsync(0)
      stop.abort()
      expect(await ended).toEqual({ done: true, value: undefined })

      const refused = expect(start(conversation).next()).rejects.toThrow(
        'The previous Agent turn is still finishing. Please try again.',
      )
      await vi.advanceTimersByTimeAsync(5000)
      await refused
      await vi.advanceTimersByTimeAsync(DRIVER_SHUTDOWN_LIMIT_MS)
      expect(closed).toContain(runId)
      expect(warn).toHaveBeenCalledOnce()
      void start(conversation).next()
      await vi.advanceTimersByTimeAsync(0)
      await expect(start(conversation).next()).rejects.toThrow(
        'This conversation already has an active Agent turn.',
      )
    })
  })
})

test('runs beyond what the machine or the agent carries are refused before anything is looked at', async () => {
  const { services, start } = runtime(() => new EventQueue())
  const resolve = vi.spyOn(services, 'resolve')
  const begin = async (count: number, driverId: AgentDriverId) => {
    for (let index = 0; index < count; index += 1) void start({ driverId }).next()
  }
  const tooMany = 'This Agent Provider has too many active runs. Wait for another run to finish.'
  await begin(4, 'claude-code')
  await expect(start({ driverId: 'claude-code' }).next()).rejects.toThrow(tooMany)
  await begin(12, 'codex')
  expect(resolve).toHaveBeenCalledTimes(16)
  await expect(start({ driverId: 'pi' }).next()).rejects.toThrow(
    'Corvana has too many active Agent runs. Wait for another run to finish.',
  )
  expect(resolve).toHaveBeenCalledTimes(16)
})

test('a refused start frees the place it had taken', async () => {
  const { services, start } = runtime(async function* () {
    yield { type: 'done' }
  })
  const runId = randomUUID()
  vi.spyOn(services, 'resolve').mockRejectedValueOnce(new Error('No workspace.'))
  await expect(start({ runId }).next()).rejects.toThrow('No workspace.')
  expect(await collect(start({ runId }))).toEqual([{ type: 'done' }])
})
