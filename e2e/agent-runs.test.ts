import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import type { AgentRunEvent, AgentStreamRequest } from '../src/shared/agent-tools/agent-run.ts'
import { takeRpcPort } from './support/rpc-client.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

/** An open project and an agent that plays the given scenarios. */
async function startWithAgent(scenarios: object[]) {
  const { application, folder, page } = await shared.open({ scenarios })
  const client = await takeRpcPort(page)
  const request = (content: string): AgentStreamRequest => ({
    driverId: 'codex',
    messages: [{ role: 'user', content }],
    permissionMode: 'full',
    runId: randomUUID(),
    session: { id: 'agent-1' },
    toolSurface: 'workspace',
    workspacePath: folder,
  })
  return { agent: client.agent, application, request }
}

test('a run streams to the page, calls it back and is recorded', async () => {
  const { agent, application, request } = await startWithAgent([
    {
      name: 'list',
      steps: [
        { callTool: 'task_list' },
        { text: '{{result}}', chunk: 3 },
        { event: { type: 'usage', usage: { inputTokens: 1, outputTokens: 1, totalTokens: 2 } } },
      ],
    },
  ])
  const run = request('scenario:list')
  const events: AgentRunEvent[] = []
  for await (const event of await agent.stream(run)) {
    events.push(event)
    if (event.type === 'dynamic-tool-call') {
      const { requestId } = event
      const result = { success: true, data: { groups: [], tasks: [] }, message: 'None.' } as const
      expect(
        await agent.respondToToolCall({ driverId: 'codex', runId: run.runId, requestId, result }),
      ).toEqual({
        accepted: true,
      })
    }
  }
  const text = events.flatMap(event => (event.type === 'text-delta' ? [event.text] : [])).join('')
  expect(text).toBe('None. {"groups":[],"tasks":[]}')
  expect(events.at(-1)).toEqual({ type: 'done' })
  const usage = path.join(application.userData, 'agent-usage.json')
  await expect
    .poll(() => JSON.parse(readFileSync(usage, 'utf8')).records)
    .toContainEqual(
      expect.objectContaining({
        conversationId: 'agent-1',
        runId: run.runId,
        status: 'completed',
        totalTokens: 2,
      }),
    )
})

test('Stop ends a run that floods or hangs, and the next message of the conversation is answered', async () => {
  const { agent, request } = await startWithAgent([
    // The pause is for the rest of the main process, which the agent runs in here.
    {
      name: 'flood',
      steps: [{ repeat: 1_000_000, steps: [{ repeat: 1000, steps: [{ text: 'x' }] }, { wait: 0 }] }],
    },
    { name: 'hang', steps: [{ text: 'x' }, { hang: 'until-stopped' }] },
  ])
  for (const name of ['flood', 'hang']) {
    const stop = new AbortController()
    const stream = await agent.stream(request(`scenario:${name}`), { signal: stop.signal })
    await stream.next()
    stop.abort()
  }
  let text = ''
  for await (const event of await agent.stream(request('Hello'))) {
    if (event.type === 'text-delta') text += event.text
  }
  expect(text).toBe('You wrote: Hello')
})

test('a run for another folder is refused with the sentence for the user', async () => {
  const { agent, application, request } = await startWithAgent([])
  const elsewhere = async () => {
    const stream = await agent.stream({ ...request('Hello'), workspacePath: application.home })
    await stream.next()
  }
  await expect(elsewhere()).rejects.toMatchObject({
    code: 'CONFLICT',
    message: 'The workspace has changed. Reopen it before starting an Agent run.',
  })
})
