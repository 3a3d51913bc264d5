import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, test } from 'vitest'
import { type AgentRunEvent, AgentRunRequestSchema } from '../../shared/agent-tools/agent-run.ts'
import { testFolder } from '../testing/test-folder.ts'
import type { RunObserver } from './run-stream.ts'
import { RunTelemetry } from './run-telemetry.ts'
import { RunTrace } from './run-trace.ts'

const folder = testFolder()
const secret = `sk-ant-${'a1'.repeat(12)}`

const request = () =>
  AgentRunRequestSchema.parse({
    driverId: 'codex',
    messages: [{ role: 'user', content: `My key is ${secret}` }],
    permissionMode: 'full',
    runId: randomUUID(),
  })

const events: AgentRunEvent[] = [
  { type: 'run-started', startedAt: 0, sessionStart: 'created' },
  { type: 'text-delta', text: `It is ${secret.slice(0, 12)}` },
  { type: 'text-delta', text: secret.slice(12) },
  { type: 'tool-started', toolCallId: 'a', toolName: 'shell', input: { command: `login ${secret}` } },
  { type: 'tool-completed', toolCallId: 'a', output: { token: 'abc123' } },
  { type: 'tool-started', toolCallId: 'b', toolName: 'shell', input: {} },
  { type: 'usage', usage: { inputTokens: 1, outputTokens: 2, totalTokens: 3 } },
]

function follow(observer: RunObserver, last: AgentRunEvent[]): void {
  observer.started()
  for (const event of [...events, ...last]) observer.observe(event)
  observer.ended()
}

test('a trace tells the run without its secrets, also when they arrive in pieces', async () => {
  const run = request()
  follow(new RunTrace(run, folder()), [{ type: 'done' }])
  const file = path.join(folder(), `${run.runId}.ndjson`)
  const types = async () =>
    (await readFile(file, 'utf8').catch(() => ''))
      .split('\n')
      .filter(Boolean)
      .map(line => JSON.parse(line).type)
  await expect
    .poll(types)
    .toEqual([
      'request',
      'run-started',
      'text-delta',
      'tool-started',
      'tool-completed',
      'tool-started',
      'usage',
      'done',
      'end',
    ])
  const trace = await readFile(file, 'utf8')
  expect(trace).toContain('"text":"It is [redacted]"')
  expect(trace).not.toMatch(/sk-ant|a1a1|abc123/)
})

test.each<[string, AgentRunEvent[]]>([
  ['Agent Run Finished', [{ type: 'done' }]],
  ['Agent Run Failed', [{ type: 'error', errorText: secret }]],
  ['Agent Run Stopped', []],
])('%s is told once, with figures alone', (name, last) => {
  const sent: { event: string; properties: Record<string, unknown> }[] = []
  const analytics = {
    track: (event: string, properties: Record<string, unknown>) => void sent.push({ event, properties }),
    setConfiguredDrivers: () => {},
  }
  follow(new RunTelemetry(request(), analytics), last)
  const names = sent.map(({ event }) => event)
  expect(names.filter(event => event.startsWith('Agent Run'))).toEqual(['Agent Run Started', name])
  expect(
    sent.filter(({ event }) => event === 'Agent Tool Called').map(({ properties }) => properties.status),
  ).toEqual(['completed', 'cancelled'])
  expect(JSON.stringify(sent)).not.toMatch(/sk-ant|a1a1|abc123/)
  expect(sent.find(({ event }) => event === name)?.properties).toMatchObject({
    total_tokens: 3,
    session_start: 'created',
  })
})
