/*
 * Two benchmarks of an agent run's data. The first reads 20,000 text deltas through an oRPC client
 * and handler joined by a message channel, once from the application's router, fed by a scripted
 * scenario file, and once from a bare handler that yields the same events. The second times how
 * long a tool result of over 1 MiB takes to pass the answer schema and then the result check. Both
 * share one temporary folder and a list of ports, which are closed and removed at the end.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createORPCClient } from '@orpc/client'
import { RPCLink } from '@orpc/client/message-port'
import { type AnyRouter, os, type RouterClient } from '@orpc/server'
import { RPCHandler } from '@orpc/server/message-port'
import { afterAll, expect, it } from 'vitest'
import { validateToolResult } from '../src/main/agent/drivers/tool-gateway.ts'
import { setAppPaths } from '../src/main/base/app-paths.ts'
import { agentRouter } from '../src/main/rpc/routers/agent.ts'
import { reportToPage } from '../src/main/rpc/rpc-errors.ts'
import { type AgentRunEvent, ToolCallAnswerSchema } from '../src/shared/agent-tools/agent-run.ts'
import type { ToolResult } from '../src/shared/agent-tools/tool-result.ts'
import { compare, medianTime, timeInTurns, within } from './figures.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
const ports: MessagePort[] = []
afterAll(() => {
  for (const port of ports) port.close()
  rmSync(folder, { recursive: true, force: true })
})

function connect<Router extends AnyRouter>(
  router: Router,
  options: ConstructorParameters<typeof RPCHandler>[1] = {},
): RouterClient<Router> {
  // The handler listens on one end and the client on the other. Both ends are remembered, as an
  // open port with a listener can keep the process alive after the tests.
  const { port1, port2 } = new MessageChannel()
  ports.push(port1, port2)
  new RPCHandler(router, options).upgrade(port2)
  // A port whose listeners are added with addEventListener holds its messages back until it is
  // started.
  port1.start()
  port2.start()
  return createORPCClient(new RPCLink({ port: port1 }))
}

it('streams 20,000 deltas from the driver to the page', async () => {
  const EVENTS = 20_000
  setAppPaths({ userData: folder, home: folder, documents: folder, temp: folder })
  process.env.CORVANA_SCRIPTED_AGENT = path.join(folder, 'agent.json')
  const steps = [{ repeat: EVENTS, steps: [{ text: 'word' }] }]
  writeFileSync(
    process.env.CORVANA_SCRIPTED_AGENT,
    JSON.stringify({ scenarios: [{ name: 'default', steps }] }),
  )

  const ours = connect(agentRouter, { clientInterceptors: [reportToPage] })
  const bare = connect({
    stream: os.handler(async function* (): AsyncGenerator<AgentRunEvent> {
      for (let event = 0; event < EVENTS; event++) yield { type: 'text-delta', text: 'word' }
      yield { type: 'done' }
    }),
  })
  const read = async (events: AsyncIterable<AgentRunEvent>) => {
    let deltas = 0
    // Other events, such as the closing 'done', are read but not counted, so a lost or doubled
    // delta fails the run.
    for await (const event of events) if (event.type === 'text-delta') deltas++
    expect(deltas).toBe(EVENTS)
  }
  const work = {
    ours: async () =>
      read(
        await ours.stream({
          driverId: 'codex',
          messages: [{ role: 'user', content: 'Go' }],
          permissionMode: 'full',
          runId: randomUUID(),
        }),
      ),
    baseline: async () => read(await bare.stream()),
  }
  // The figures of this turn are dropped, so what happens once at the start stays out of those
  // compared below.
  await timeInTurns(1, work)
  compare('20,000 deltas to the page', { ...(await timeInTurns(5, work)), limit: 2 })
})

const cell = 'x'.repeat(100)
/**
 * A row comes to about 446 characters of JSON, four cells of 100 plus keys and id, so 2,400 rows
 * make some 1.07 million: just over the 1,048,576 that the test asks for. Fewer rows or shorter
 * cells would fall below it.
 */
const rows = Array.from({ length: 2_400 }, (_, row) => ({
  A: cell,
  B: cell,
  C: cell,
  D: cell,
  id: `row-${row}`,
}))
const shapes = Array.from({ length: 2_200 }, (_, shape) => ({
  id: `shape:${shape}`,
  kind: 'note',
  parentId: 'page:a',
  props: { text: 'x'.repeat(400) },
  rotation: 0,
  x: shape,
}))

it.each([
  ['multitable_get', { columns: [], rows, views: [] }],
  ['canvas_list_shapes', shapes],
])('checks a result of 1 MiB: %s', async (toolName, data) => {
  const text = JSON.stringify(data)
  expect(text.length).toBeGreaterThan(1024 * 1024)
  const answer = { driverId: 'codex', runId: randomUUID(), requestId: 'a' }
  const check = () => {
    // The parsed result, not the raw data, goes on to the second check, so the time covers both
    // passes over the whole value.
    const { result } = ToolCallAnswerSchema.parse({ ...answer, result: { success: true, data, message: '' } })
    expect(validateToolResult({ result: result as ToolResult, surface: 'canvas', toolName }).success).toBe(
      true,
    )
  }
  // This figure is printed as a yardstick and decides nothing; the limit of 50 below applies to
  // the check alone.
  const baseline = await medianTime(10, () => JSON.stringify(JSON.parse(text)))
  const ours = await medianTime(10, check)
  console.log(`Reading and writing it as JSON takes ${baseline.toFixed(1)} ms.`)
  within(`checking the result of ${toolName}`, ours, 50)
})
