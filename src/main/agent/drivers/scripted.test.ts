import { randomUUID } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createRouterClient } from '@orpc/server'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AgentRunEvent, AgentStreamRequest } from '../../../shared/agent-tools/agent-run.ts'
import { setAppPaths } from '../../base/app-paths.ts'
import { agentRouter } from '../../rpc/routers/agent.ts'
import { SCRIPT_VARIABLE } from './scripted.ts'

const agent = createRouterClient(agentRouter)
let folder: string

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'scripted-agent-'))
  setAppPaths({ userData: folder, home: folder, documents: folder, temp: folder })
  const script = path.join(folder, 'script.json')
  await writeFile(
    script,
    JSON.stringify({
      scenarios: [
        { name: 'tool', steps: [{ callTool: 'task_list' }, { text: 'Got {{result}}' }] },
        { name: 'ask', steps: [{ ask: 'Really?' }, { text: '{{result}}' }] },
        { name: 'steer', steps: [{ waitForSteer: true }, { text: 'Now {{message}}', chunk: 6 }] },
        { name: 'weather', words: ['weather'], steps: [{ text: 'Sunny.' }] },
      ],
    }),
  )
  process.env[SCRIPT_VARIABLE] = script
})

afterAll(async () => {
  delete process.env[SCRIPT_VARIABLE]
  await rm(folder, { recursive: true, force: true })
})

function request(content: string): AgentStreamRequest {
  return {
    driverId: 'codex',
    messages: [{ role: 'user', content }],
    permissionMode: 'full',
    runId: randomUUID(),
    supportsUserInput: true,
    toolSurface: 'workspace',
  }
}

/** Plays a run, answering its events as a page would, and joins the text that it streamed. */
async function play(
  input: AgentStreamRequest,
  answer: (event: AgentRunEvent) => Promise<unknown> | undefined = () => undefined,
): Promise<{ text: string; types: string[] }> {
  let text = ''
  const types: string[] = []
  for await (const event of await agent.stream(input)) {
    types.push(event.type)
    if (event.type === 'text-delta') text += event.text
    await answer(event)
  }
  return { text, types }
}

test('a run calls a tool, asks the user and takes a steer, each answered by the page', async () => {
  const driverId = 'codex'
  const tool = request('scenario:tool')
  const called = await play(tool, event =>
    event.type === 'dynamic-tool-call'
      ? agent.respondToToolCall({
          driverId,
          runId: tool.runId,
          requestId: event.requestId,
          result: { success: true, data: { groups: [], tasks: [] }, message: 'No Tasks.' },
        })
      : undefined,
  )
  expect(called.text).toBe('Got No Tasks. {"groups":[],"tasks":[]}')
  expect(called.types.at(-1)).toBe('done')

  const ask = request('scenario:ask')
  const asked = await play(ask, event =>
    event.type === 'user-input-requested'
      ? agent.respondToUserInput({
          driverId,
          runId: ask.runId,
          requestId: event.requestId,
          answer: { action: 'accept', content: {} },
        })
      : undefined,
  )
  expect(asked.text).toBe('{"action":"accept","content":{}}')
  expect(asked.types).toContain('user-input-resolved')

  const steer = request('scenario:steer')
  const steered = await play(steer, event =>
    event.type === 'turn-started'
      ? agent.steer({ driverId, runId: steer.runId, message: { role: 'user', content: 'shorter' } })
      : undefined,
  )
  expect(steered.text).toBe('Now shorter')
})

test('words of the message choose the scenario, and any other message is answered too', async () => {
  expect((await play(request('Hello'))).text).toBe('You wrote: Hello')
  expect((await play(request('What is the Weather like?'))).text).toBe('Sunny.')
})
