import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type {
  McpSdkServerConfigWithInstance,
  Options,
  Query,
  SDKMessage,
  SDKUserMessage,
} from '@anthropic-ai/claude-agent-sdk'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { AgentRunEvent, RunMessage } from '../../../../shared/agent-tools/agent-run.ts'
import { setAppPaths } from '../../../base/app-paths.ts'
import { captureLoginShellEnvironment } from '../../../base/login-shell.ts'
import { testFolder } from '../../../testing/test-folder.ts'
import type { AgentDriver, DriverRunRequest } from '../driver.ts'
import { buildRunAccessPolicy } from '../run-access-policy.ts'
import { readWorkspaceMemory } from '../workspace-memory.ts'
import { type ClaudeDriverDependencies, createClaudeDriver } from './claude.ts'
import { STEER_START_LIMIT_MS } from './run.ts'

const KEY = 'sk-ant-test-0123456789'
const folder = testFolder()
const project = () => path.join(folder(), 'project')

beforeEach(async () => {
  const data = folder()
  setAppPaths({ userData: data, home: data, documents: data, temp: data })
  vi.stubEnv('HOME', data)
  vi.stubEnv('SHELL', '/bin/sh')
  vi.stubEnv('CLAUDE_BIN', path.join(data, 'no-claude'))
  vi.stubEnv('CLAUDE_CONFIG_DIR', '')
  vi.stubEnv('UNRELATED_TOKEN', 'not for Claude')
  await mkdir(path.join(project(), '.corvana'), { recursive: true })
  await captureLoginShellEnvironment({ force: true })
})

/** What the library would yield, with the ids that every message has. */
const message = (type: string, fields: object = {}) =>
  ({
    type,
    uuid: randomUUID(),
    session_id: 'session-1',
    parent_tool_use_id: null,
    ...fields,
  }) as never as SDKMessage
const delta = (text: string) =>
  message('stream_event', { event: { type: 'content_block_delta', delta: { type: 'text_delta', text } } })
/** The model begins an answer; frames name the one that they belong to. */
const begin = (id: string) => message('stream_event', { event: { type: 'message_start', message: { id } } })
const frame = (content: object[], fields: object = {}, id = '') =>
  message('assistant', { message: { id, content }, ...fields })
const text = (value: string) => ({ type: 'text', text: value })
const result = (fields: object = {}) =>
  message('result', {
    subtype: 'success',
    is_error: false,
    result: 'Done.',
    errors: [],
    total_cost_usd: 0,
    usage: { input_tokens: 10, output_tokens: 2, cache_read_input_tokens: 3, cache_creation_input_tokens: 4 },
    modelUsage: { opus: { inputTokens: 10, outputTokens: 2, contextWindow: 1000 } },
    ...fields,
  })
const lifecycle = (uuid: string | undefined, state: string) =>
  message('command_lifecycle', { command_uuid: uuid, state })

interface Call {
  options: Options
  /** Settles when the user stops the run. */
  interrupted: Promise<void>
  /** The next message that the driver sends. */
  heard(): Promise<SDKUserMessage>
}
type Script = (call: Call) => AsyncGenerator<SDKMessage>

const textOf = (sent: SDKUserMessage) => (sent.message.content as { text: string }[]).at(-1)?.text ?? ''

/** A driver whose library plays one script for each query. */
function driverOf(scripts: Script[], dependencies: ClaudeDriverDependencies = {}) {
  const calls: Options[] = []
  const closed: Options[] = []
  const driver = createClaudeDriver({
    getUserClaudeExecutable: async () => undefined,
    getApiKey: async () => KEY,
    resolveSettings: async () => ({ effective: {} }),
    query({ prompt, options }) {
      calls.push(options)
      const input = prompt[Symbol.asyncIterator]()
      const heard = async () => (await input.next()).value as SDKUserMessage
      const script = scripts[calls.length - 1] as Script
      let interrupt = async () => {}
      const interrupted = new Promise<void>(resolve => {
        interrupt = async () => resolve()
      })
      const messages = script({ options, heard, interrupted })
      return Object.assign(messages, { interrupt, close: () => closed.push(options) }) as never as Query
    },
    ...dependencies,
  })
  return { calls, closed, driver }
}

function requestOf(messages: RunMessage[], fields: Partial<DriverRunRequest> = {}): DriverRunRequest {
  const surface = { promptProfile: 'agent-tab', toolSurface: 'workspace' } as const
  return {
    ...surface,
    messages,
    runId: randomUUID(),
    session: { id: 'chat', reset: false },
    toolHost: 'canvas',
    workspacePath: project(),
    policy: buildRunAccessPolicy('full', surface),
    signal: new AbortController().signal,
    ...fields,
  }
}
const user = (content: string): RunMessage => ({ role: 'user', content })

async function play(
  driver: AgentDriver,
  request: DriverRunRequest,
  answer: (event: AgentRunEvent) => unknown = () => {},
) {
  const events: AgentRunEvent[] = []
  for await (const event of driver.stream(request)) {
    events.push(event)
    await answer(event)
  }
  return events
}
const said = (events: AgentRunEvent[]) =>
  events.flatMap(event => (event.type === 'text-delta' ? [event.text] : [])).join('')

const answering = (reply: string): Script =>
  async function* ({ heard }) {
    yield delta(`${textOf(await heard())} → ${reply}`)
    yield result()
  }

describe('a Claude run', () => {
  test('streams, shows native tools and adds up its usage', async () => {
    const { driver } = driverOf([
      async function* ({ heard }) {
        await heard()
        yield delta('Loo')
        yield delta('king.')
        yield frame([text('Looking.')])
        yield frame([
          { type: 'tool_use', id: 'a', name: 'Write', input: { file_path: 'a.md', content: 'long' } },
          { type: 'tool_use', id: 'b', name: 'Read', input: { file_path: '.env' } },
          { type: 'tool_use', id: 'c', name: 'mcp__corvana__task_list', input: {} },
          { type: 'tool_use', id: 'd', name: 'Bash', input: { command: 'sleep 9' } },
          { type: 'tool_use', id: 'e', name: 'Read', input: { file_path: 'b.md' } },
        ])
        const answer = (id: string) => ({ type: 'tool_result', tool_use_id: id, content: [text(`of ${id}`)] })
        yield message('user', { message: { content: ['a', 'b', 'c', 'unknown'].map(answer) } })
        const missing = {
          ...answer('e'),
          is_error: true,
          content: '<tool_use_error>No file.</tool_use_error>',
        }
        yield message('user', { message: { content: [missing] } })
        yield frame([text('Found it, in one piece.')])
        yield result()
      },
    ])
    const events = await play(driver, requestOf([user('Hello')]))
    expect(said(events)).toBe('Looking.Found it, in one piece.')
    expect(events.filter(event => event.type.startsWith('tool-'))).toEqual([
      { type: 'tool-started', toolCallId: 'a', toolName: 'Write', input: { file_path: 'a.md' } },
      { type: 'tool-started', toolCallId: 'b', toolName: 'Read', input: { file_path: '.env' } },
      { type: 'tool-started', toolCallId: 'd', toolName: 'Bash', input: { command: 'sleep 9' } },
      { type: 'tool-started', toolCallId: 'e', toolName: 'Read', input: { file_path: 'b.md' } },
      { type: 'tool-completed', toolCallId: 'a', output: 'of a' },
      { type: 'tool-completed', toolCallId: 'b', output: '[Sensitive tool output omitted.]' },
      { type: 'tool-failed', toolCallId: 'e', errorText: 'No file.' },
      { type: 'tool-failed', toolCallId: 'd', errorText: 'The run ended before this tool call completed.' },
    ])
    expect(events.find(event => event.type === 'usage')).toMatchObject({
      usage: { inputTokens: 10, totalTokens: 19, model: 'opus', modelContextWindow: 1000 },
    })
    expect(events.at(-1)).toEqual({ type: 'done' })
  })

  test('replaces what the model took back', async () => {
    const refused = randomUUID()
    const { driver } = driverOf([
      async function* () {
        yield delta('Kept.')
        yield frame([text('Kept.')])
        yield delta('Wrong.')
        yield frame([text('Wrong.')], { uuid: refused })
        yield delta('Right.')
        yield frame([text('Right.')], { supersedes: [refused] })
        yield delta('Unfini')
        yield frame([text('Whole.')], { supersedes: [randomUUID()] })
        yield result()
      },
    ])
    const events = await play(driver, requestOf([user('Hello')]))
    const replaced = events.flatMap(event =>
      event.type === 'assistant-text-replaced' ? [event.parts.map(part => part.text)] : [],
    )
    expect(replaced).toEqual([
      ['Kept.', 'Right.'],
      ['Kept.', 'Right.', 'Whole.'],
    ])
  })

  test('takes back what a lost connection cut off', async () => {
    const { driver } = driverOf([
      async function* () {
        yield begin('a')
        yield delta('First.')
        yield frame([text('First.')], {}, 'a')
        yield begin('b')
        yield delta('Half a sen')
        yield begin('c')
        yield delta('A whole sentence.')
        yield frame([text('A whole sentence.')], {}, 'c')
        yield begin('d')
        yield delta('Again ha')
        yield frame([text('In one piece.')], {}, 'e')
        yield result()
      },
    ])
    const events = await play(driver, requestOf([user('Hello')]))
    const shown = events.flatMap((event): unknown[] => {
      if (event.type === 'text-delta') return [event.text]
      return event.type === 'assistant-text-replaced' ? [event.parts.map(part => part.text)] : []
    })
    expect(shown).toEqual([
      'First.',
      'Half a sen',
      ['First.'],
      'A whole sentence.',
      'Again ha',
      ['First.', 'A whole sentence.'],
      'In one piece.',
    ])
  })

  test('offers the workspace tools with their own schemas and calls the page', async () => {
    const { driver } = driverOf([
      async function* ({ options }) {
        const server = options.mcpServers?.corvana as McpSdkServerConfigWithInstance
        expect(server.timeout).toBeGreaterThan(5 * 60 * 1000)
        const [near, far] = InMemoryTransport.createLinkedPair()
        const client = new Client({ name: 'claude', version: '1' })
        await Promise.all([server.instance.connect(near), client.connect(far)])
        const { tools } = await client.listTools()
        const [update] = tools.filter(tool => tool.name === 'task_update')
        const called = await client.callTool({ name: 'task_list', arguments: {} })
        yield delta(JSON.stringify([update?.inputSchema.additionalProperties, called.content]))
        yield result()
      },
    ])
    const request = requestOf([user('Hello')])
    const events = await play(driver, request, event => {
      if (event.type !== 'dynamic-tool-call') return
      const answer = { success: true, data: { groups: [], tasks: [] }, message: 'None.' } as const
      driver.respondToToolCall(request.runId, event.requestId, answer)
    })
    expect(said(events)).toContain('[false,')
    expect(said(events)).toContain('None.')
  })

  test('applies a steered message when Claude takes it up, also after the first answer', async () => {
    const { driver } = driverOf([
      async function* ({ heard }) {
        await heard()
        yield delta('First.')
        const steered = await heard()
        yield result()
        yield lifecycle(steered.uuid, 'queued')
        yield lifecycle(steered.uuid, 'started')
        yield delta(`Now ${textOf(steered)}.`)
        yield result()
      },
      answering('again'),
    ])
    const request = requestOf([user('one')])
    const steer = () => driver.steer({ runId: request.runId, message: user('two') })
    const events = await play(driver, request, async event => {
      if (event.type === 'text-delta' && event.text === 'First.')
        expect(await steer()).toEqual({ accepted: true })
    })
    const order = events.filter(event => ['text-delta', 'steer-applied', 'done'].includes(event.type))
    expect(order.map(event => ('text' in event ? event.text : event.type))).toEqual([
      'First.',
      'steer-applied',
      'Now two.',
      'done',
    ])
    expect(await steer()).toEqual({ accepted: false, fallback: 'new-run' })
    const [next] = await play(driver, requestOf([user('one'), user('two'), user('three')]))
    expect(next).toMatchObject({ sessionStart: 'resumed' })
  })

  test.each([
    ['an older Claude, which takes it without a word', [], { type: 'done' }],
    [
      'a Claude that puts it aside',
      ['queued'],
      { failure: { message: expect.stringContaining('Send it again') } },
    ],
  ])('does not wait for ever for %s', async (_name, states, end) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const { driver } = driverOf([
      async function* ({ heard }) {
        await heard()
        yield delta('First.')
        const steered = await heard()
        for (const state of states) yield lifecycle(steered.uuid, state)
        yield result()
        yield message('rate_limit_event', { rate_limit_info: { status: 'allowed' } })
        await heard()
      },
    ])
    const request = requestOf([user('one')])
    const events = await play(driver, request, async event => {
      if (event.type === 'text-delta') await driver.steer({ runId: request.runId, message: user('two') })
      if (event.type === 'usage') setImmediate(() => vi.advanceTimersByTime(STEER_START_LIMIT_MS))
    })
    expect(events.at(-1)).toMatchObject(end)
  })
})

describe('a conversation with Claude', () => {
  const first = [user('one')]
  const second: RunMessage[] = [...first, { role: 'assistant', content: 'another form' }, user('two')]

  test('goes on in its session with only the new message', async () => {
    const { calls, driver } = driverOf([answering('1'), answering('2'), answering('3')])
    await play(driver, requestOf(first))
    expect(said(await play(driver, requestOf(second)))).toBe('two → 2')
    expect(calls[1]?.resume).toBe('session-1')
    const reset = requestOf(second, { session: { id: 'chat', reset: true } })
    expect(said(await play(driver, reset))).toContain('"one"')
    expect(calls[2]?.resume).toBeUndefined()
  })

  test('starts anew with the history when the session is lost, and keeps what was steered', async () => {
    const lost = { subtype: 'error_during_execution', is_error: true }
    const { driver } = driverOf([
      answering('1'),
      async function* ({ heard }) {
        await heard()
        await heard()
        yield result({ ...lost, errors: ['No conversation found with session ID: session-1'] })
      },
      async function* ({ heard }) {
        yield delta(textOf(await heard()))
        const steered = await heard()
        yield lifecycle(steered.uuid, 'started')
        yield delta(textOf(steered))
        yield result()
      },
    ])
    await play(driver, requestOf(first))
    const request = requestOf(second)
    const events = await play(driver, request, event =>
      event.type === 'turn-started'
        ? driver.steer({ runId: request.runId, message: user('steered') })
        : undefined,
    )
    expect(events.flatMap(event => (event.type === 'run-started' ? [event.sessionStart] : []))).toEqual([
      'resumed',
      'created',
    ])
    expect(said(events)).toMatch(/"one"[\s\S]*Current user request:\n\ntwosteered$/)
  })

  test('is expected by a process of its own while the user writes', async () => {
    const { calls, closed, driver } = driverOf([
      answering('1'),
      answering('2'),
      answering('no'),
      answering('3'),
    ])
    const { messages, policy, runId, signal, ...setup } = requestOf([])
    const expectMessage = (model?: string) => driver.prewarm!({ ...setup, model, permissionMode: 'full' })
    await play(driver, requestOf(first))
    await expectMessage()
    await expectMessage()
    expect(calls).toHaveLength(2)
    expect(said(await play(driver, requestOf(second)))).toBe('two → 2')
    expect(calls[1]).toMatchObject({ resume: 'session-1' })

    // The user chooses another model before he sends.
    await expectMessage('opus')
    const third: RunMessage[] = [...second, { role: 'assistant', content: '2' }, user('three')]
    expect(said(await play(driver, requestOf(third)))).toBe('three → 3')
    expect(calls.map(({ model }) => model)).toEqual([undefined, undefined, 'opus', undefined])
    expect(closed).toHaveLength(4)
  })

  test('that is deleted while it runs leaves nothing behind', async () => {
    const { calls, driver } = driverOf([answering('1'), answering('2')])
    await play(driver, requestOf(first), event =>
      event.type === 'text-delta'
        ? driver.releaseSessions({ sessionId: 'chat', workspacePath: project() })
        : undefined,
    )
    await play(driver, requestOf(second))
    expect(calls[1]?.resume).toBeUndefined()
  })
})

describe('the key', () => {
  test('stands in no event, however the agent comes to say it', async () => {
    const { calls, driver } = driverOf([
      async function* () {
        yield delta(`It is ${KEY.slice(0, 9)}`)
        yield delta(`${KEY.slice(9)}, like sk-ant`)
        yield frame([{ type: 'tool_use', id: 'a', name: 'Bash', input: { command: 'env' } }])
        const output = { type: 'tool_result', tool_use_id: 'a', content: `KEY=${KEY}` }
        yield message('user', { message: { content: [output] } })
        yield result({ is_error: true, result: `Not taken: ${KEY}` })
      },
    ])
    const events = await play(driver, requestOf([user('Hello')]))
    expect(JSON.stringify(events)).not.toContain(KEY)
    expect(said(events)).toBe('It is [redacted], like sk-ant')
    expect(events.at(-1)).toEqual({ type: 'error', errorText: 'Not taken: [redacted]' })
    expect(calls[0]?.env).toMatchObject({ ANTHROPIC_API_KEY: KEY, CLAUDE_CONFIG_DIR: expect.any(String) })
    expect(calls[0]?.env).not.toHaveProperty('UNRELATED_TOKEN')
  })

  test('that is refused ends the run at once, although Claude Code would go on trying', async () => {
    const { driver } = driverOf([
      async function* () {
        for (const attempt of [1, 2, 3]) {
          yield message('system', { subtype: 'api_retry', attempt, error: 'authentication_failed' })
        }
        yield result()
      },
    ])
    const events = await play(driver, requestOf([user('Hello')]))
    expect(events.filter(event => event.type === 'provider-retry')).toHaveLength(1)
    expect(events.at(-1)).toMatchObject({
      type: 'error',
      failure: {
        message: 'The Anthropic API key was not accepted.',
        details: expect.stringContaining('refused the API key'),
      },
    })
  })

  test('is not given to the user’s own Claude Code', async () => {
    const getUserClaudeExecutable = async () => '/opt/claude'
    const { calls, driver } = driverOf([answering('1')], { getUserClaudeExecutable })
    await play(driver, requestOf([user('Hello')]))
    expect(calls[0]?.pathToClaudeCodeExecutable).toBe('/opt/claude')
    expect(calls[0]?.env).not.toHaveProperty('ANTHROPIC_API_KEY')
  })

  test('is asked for when there is neither', async () => {
    const { driver } = driverOf([], { getApiKey: async () => undefined })
    const [event] = await play(driver, requestOf([user('Hello')]))
    expect(event).toMatchObject({ errorText: expect.stringContaining('Claude Agent is not configured.') })
  })
})

describe('hooks', () => {
  const hooks = { PreToolUse: [{ hooks: [{ type: 'command' as const, command: 'true' }] }] }
  const refusal =
    'Claude Agent effective settings contain Hooks that could bypass the Corvana ToolGateway; refusing to start the run.'
  const refused = { type: 'error', errorText: refusal, failure: { message: refusal, details: refusal } }
  const configure = async (file: string, content: string) => {
    const target = path.join(folder(), '.claude', file)
    await mkdir(path.dirname(target), { recursive: true })
    await writeFile(target, content)
  }
  const getUserClaudeExecutable = async () => '/opt/claude'

  test('of this machine refuse the start', async () => {
    const { driver } = driverOf([], { resolveSettings: async () => ({ effective: { hooks } }) })
    expect(await play(driver, requestOf([user('Hello')]))).toEqual([refused])
  })

  test('of the user count once he has skills', async () => {
    const { calls, driver } = driverOf([answering('1')], { getUserClaudeExecutable })
    await configure('settings.json', JSON.stringify({ hooks }))
    expect((await play(driver, requestOf([user('Hello')]))).at(-1)).toEqual({ type: 'done' })
    expect(calls[0]).toMatchObject({ settingSources: [], skills: [] })
    await configure('skills/review/SKILL.md', '---\nname: "review"\n---\nReview it.')
    // Without them the run may start, and says so once.
    const notices = async () => {
      const other = driverOf([answering('1')], { getUserClaudeExecutable })
      const events = await play(other.driver, requestOf([user('Hello')]))
      expect(events.at(-1)).toEqual({ type: 'done' })
      expect(other.calls[0]).toMatchObject({ settingSources: [], skills: [] })
      return events.filter(({ type }) => type === 'notice').length
    }
    expect([await notices(), await notices()]).toEqual([1, 0])
    await configure('settings.json', '{}')
    const other = driverOf([answering('1')], { getUserClaudeExecutable })
    await play(other.driver, requestOf([user('Hello')]))
    expect(other.calls[0]).toMatchObject({ settingSources: ['user'], skills: ['review'] })
  })
})

test('a server that an answer has started runs on, until the conversation is deleted', async () => {
  const tasks = [{ description: 'npm run dev', task_id: '1', task_type: 'local_bash' }]
  const { calls, closed, driver } = driverOf([
    async function* ({ heard }) {
      await heard()
      yield message('system', { subtype: 'background_tasks_changed', tasks })
      yield delta('It runs.')
      yield result()
      await new Promise(() => {})
    },
    answering('again'),
  ])
  const start = user('Start the server')
  expect((await play(driver, requestOf([start]))).at(-1)).toEqual({ type: 'done' })
  const answer: RunMessage = { role: 'assistant', content: 'It runs.' }
  await play(driver, requestOf([start, answer, user('And now?')]))
  expect(calls[1]).toMatchObject({ forkSession: true, resume: 'session-1' })
  expect(closed).toEqual([calls[1]])
  await driver.releaseSessions({ sessionId: 'chat', workspacePath: project() })
  expect(closed).toEqual([calls[1], calls[0]])
})

test('a run without the machine has no native tools', async () => {
  const surface = { promptProfile: 'flow-node-text', toolSurface: 'none' } as const
  const { calls, driver } = driverOf([answering('1')])
  await play(
    driver,
    requestOf([user('Hello')], { ...surface, policy: buildRunAccessPolicy('full', surface) }),
  )
  expect(calls[0]).toMatchObject({
    permissionMode: 'dontAsk',
    tools: ['WebSearch'],
    allowedTools: ['WebSearch'],
  })
})

describe('a stop', () => {
  const stopAtFirstWord = async (driver: AgentDriver, messages: RunMessage[]) => {
    const stop = new AbortController()
    return play(driver, requestOf(messages, { signal: stop.signal }), event => {
      if (event.type === 'text-delta') stop.abort()
    })
  }

  test('interrupts the turn, and the conversation goes on in its session', async () => {
    const { calls, driver } = driverOf([
      async function* ({ interrupted }) {
        yield delta('Working.')
        await interrupted
        yield result({ subtype: 'error_during_execution', is_error: true })
      },
      answering('again'),
    ])
    const events = await stopAtFirstWord(driver, [user('one')])
    expect(events.slice(-2).map(event => event.type)).toEqual(['text-delta', 'usage'])
    const answer: RunMessage = { role: 'assistant', content: 'Working.' }
    expect(said(await play(driver, requestOf([user('one'), answer, user('two')])))).toBe('two → again')
    expect(calls[1]?.resume).toBe('session-1')
  })

  test('ends a Claude that does not listen', async () => {
    const { driver } = driverOf([
      async function* ({ options }) {
        yield delta('Working.')
        await new Promise((_resolve, reject) =>
          options.abortController?.signal.addEventListener('abort', () => reject(new Error('aborted'))),
        )
      },
    ])
    expect((await stopAtFirstWord(driver, [user('one')])).at(-1)).toMatchObject({ text: 'Working.' })
  })
})

test('what the user says for good is remembered for the workspace', async () => {
  const fact = { name: 'language', description: 'Prefers British spelling.', type: 'user' }
  const { calls, driver } = driverOf(
    [
      answering('1'),
      async function* ({ heard }) {
        expect(textOf(await heard())).toContain('British')
        yield result({ result: `Here:\n${JSON.stringify([fact])}` })
      },
      answering('2'),
    ],
    { learnsFromRuns: true },
  )
  await play(driver, requestOf([user('From now on always use British spelling in every text.')]))
  await expect.poll(() => readWorkspaceMemory(project())).toEqual([fact])
  await play(driver, requestOf([user('Thanks')]))
  expect(calls[2]?.systemPrompt).toContain('Prefers British spelling.')
})
