/*
 * Drives the agent router in-process, from a message in a conversation down to a child process
 * that answers as Codex, and checks the events that come back as well as the files this process
 * leaves in the Codex home folder. Chat plays the part of the page: send streams one run and
 * records both sides, and play gathers the events and lets a handler act in the middle of the run.
 * The setup must finish before a run starts, because it provides the paths, the environment and
 * the sign-in file. Words such as "scenario:crash" in a message choose how the child process
 * behaves.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { createRouterClient } from '@orpc/server'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type {
  AgentRunEvent,
  AgentStreamRequest,
  RunMessage,
} from '../../../../shared/agent-tools/agent-run.ts'
import { setAppPaths } from '../../../base/app-paths.ts'
import { captureLoginShellEnvironment } from '../../../base/login-shell.ts'
import { settleUnfinishedWork } from '../../../base/unfinished-work.ts'
import { agentRouter } from '../../../rpc/routers/agent.ts'
import { testFolder } from '../../../testing/test-folder.ts'
import { agentServices } from '../services.ts'
import { closeCodexClients } from './shared-client.ts'

const standIn = fileURLToPath(new URL('../../../../../e2e/agents/codex.mjs', import.meta.url))
const agent = createRouterClient(agentRouter)
const folder = testFolder()
/**
 * These are functions because folder() is asked while a test or its setup runs, not when the
 * module loads.
 */
const codexHome = () => path.join(folder(), 'codex-home')
const project = () => path.join(folder(), 'project')

// The order matters: the environment is stubbed before the login shell's is captured, and the
// Codex home exists before signIn writes into it.
beforeEach(async () => {
  const data = folder()
  setAppPaths({ userData: data, home: data, documents: data, temp: data })
  vi.stubEnv('HOME', data)
  vi.stubEnv('SHELL', '/bin/sh')
  vi.stubEnv('CODEX_HOME', codexHome())
  vi.stubEnv('CODEX_BIN', standIn)
  await mkdir(codexHome())
  await mkdir(path.join(project(), '.corvana'), { recursive: true })
  await signIn()
  agentServices.currentWorkspacePath = async () => project()
  await captureLoginShellEnvironment({ force: true })
})
afterEach(async () => {
  closeCodexClients()
  await settleUnfinishedWork(5000)
})

/**
 * The content is random, so a second call within one test leaves a different file, which
 * acquireRun then sees as a changed sign-in.
 */
const signIn = () => writeFile(path.join(codexHome(), 'auth.json'), randomUUID())

/** A conversation as a page holds it: each message goes out with all that came before. */
class Chat {
  readonly id = randomUUID()
  readonly messages: RunMessage[] = []
  runId = ''

  /**
   * The body starts with the first pull, and by the first event runId already names this run, so
   * handlers can use it to answer. The options come last in the request and override the defaults.
   * If the stream throws or the reader leaves early, the question stays in the history without a
   * reply.
   */
  async *send(content: string, options: Partial<AgentStreamRequest> = {}, signal?: AbortSignal) {
    this.runId = randomUUID()
    this.messages.push({ role: 'user', content })
    const request: AgentStreamRequest = {
      driverId: 'codex',
      messages: [...this.messages],
      permissionMode: 'full',
      runId: this.runId,
      session: { id: this.id },
      supportsUserInput: true,
      toolSurface: 'workspace',
      workspacePath: project(),
      ...options,
    }
    let reply = ''
    for await (const event of await agent.stream(request, { signal })) {
      if (event.type === 'text-delta') reply += event.text
      yield event
    }
    this.messages.push({ role: 'assistant', content: reply })
  }

  async play(content: string, answer: (event: AgentRunEvent) => unknown = () => {}, signal?: AbortSignal) {
    const events: AgentRunEvent[] = []
    for await (const event of this.send(content, {}, signal)) {
      events.push(event)
      // The next event is not pulled before the handler has finished, so a handler can do several
      // steps in order. If the run throws, play rejects and the gathered events are lost; tests
      // that need them collect their own.
      await answer(event)
    }
    return events
  }

  /**
   * An arrow function keeps its object when it is handed to play as a bare callback, and reads
   * runId at the time of the event.
   */
  readonly answerTool = (event: AgentRunEvent) => {
    if (event.type !== 'dynamic-tool-call') return
    const result = { success: true, data: { groups: [], tasks: [] }, message: 'None.' } as const
    const { requestId } = event
    return agent.respondToToolCall({ driverId: 'codex', runId: this.runId, requestId, result })
  }
}

/**
 * Joining the pieces makes the checks independent of where the stream was cut.
 */
const joined = (events: AgentRunEvent[], type: 'text-delta' | 'reasoning-delta') =>
  events.flatMap(event => (event.type === type ? [event.text] : [])).join('')

function isRunning(processId: number): boolean {
  try {
    // Signal 0 delivers nothing and merely tests for the process; kill throws when there is none.
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

/** What the sessions were told, each as the list of its inputs. */
async function heardByCodex(): Promise<string[][]> {
  // One file stands for one thread. Before the first thread the folder may be missing and this
  // rejects, so callers that poll early have to catch it.
  const threads = path.join(codexHome(), 'threads')
  const files = await readdir(threads)
  return Promise.all(
    files.map(async file => JSON.parse(await readFile(path.join(threads, file), 'utf8')).inputs as string[]),
  )
}

describe('a Codex run', () => {
  test('streams reasoning and text apart, each character once', async () => {
    const events = await new Chat().play('scenario:stream')
    expect(joined(events, 'reasoning-delta')).toBe('The user wants to see text.')
    // The exact comparison fails on a repeated piece as well as on a lost one, line breaks
    // included.
    expect(joined(events, 'text-delta')).toBe('One. Two.\n\n\nThree.')
    expect(events.at(-1)).toEqual({ type: 'done' })
  })

  test('calls the page, and shows the call once', async () => {
    const chat = new Chat()
    const events = await chat.play('scenario:tool', chat.answerTool)
    expect(joined(events, 'text-delta')).toContain('"message":"None."')
    expect(events.filter(event => event.type === 'dynamic-tool-call')).toHaveLength(1)
    // A call to the page appears as dynamic-tool-call alone; a tool-started beside it would show
    // the same call twice.
    expect(events.filter(event => event.type === 'tool-started')).toEqual([])
  })

  test('has full access, and yet the folder is not trusted in the user’s settings', async () => {
    const chat = new Chat()
    for (const message of ['Hello', 'And now?']) await chat.play(message)
    const threads = path.join(codexHome(), 'threads')
    const [thread = ''] = await readdir(threads)
    const { access, inputs } = JSON.parse(await readFile(path.join(threads, thread), 'utf8'))
    // Two inputs in the one thread show that the second message went on in the same session and
    // kept its access.
    expect([access, inputs.length]).toEqual(['dangerFullAccess', 2])
    expect(await readdir(codexHome())).not.toContain('config.toml')
  })

  test('shows the command that the shell was given', async () => {
    const events = await new Chat().play('scenario:command')
    const ofTool = { toolCallId: 'command-1' }
    // Neither the order nor further events matter here, but the four must agree on the toolCallId.
    expect(events).toEqual(
      expect.arrayContaining([
        { type: 'tool-started', toolName: 'shell', input: { command: 'npm test', cwd: '/' }, ...ofTool },
        { type: 'command-start', command: 'npm test', ...ofTool },
        { type: 'tool-completed', output: 'ok', ...ofTool },
        { type: 'command-end', exitCode: 0, ...ofTool },
      ]),
    )
  })

  test('hands two questions to the user and the answers back', async () => {
    const chat = new Chat()
    const events = await chat.play('scenario:questions', event => {
      if (event.type !== 'user-input-requested') return
      // The two requests take different shapes. A tool server's form is answered by field name,
      // while Codex's own question is answered by position: "answer-0" comes back below under the
      // question's id, "colour".
      const content: Record<string, string> =
        event.serverName === 'files' ? { name: 'Ada' } : { 'answer-0': 'Blue' }
      const { requestId } = event
      const answer = { action: 'accept', content } as const
      return agent.respondToUserInput({ driverId: 'codex', runId: chat.runId, requestId, answer })
    })
    expect(JSON.parse(joined(events, 'text-delta'))).toEqual([
      { action: 'accept', content: { name: 'Ada' }, _meta: null },
      { answers: { colour: { answers: ['Blue'] } } },
    ])
  })

  test('accepts the calls of tool servers and answers requests that it does not know', async () => {
    // The number is the code that the client sends when no listener takes a request; without that
    // answer the turn would hang.
    expect(joined(await new Chat().play('scenario:requests'), 'text-delta')).toBe('accept -32601')
  })

  test('takes a message during a tool call, and refuses one that comes too late', async () => {
    const chat = new Chat()
    const steer = () => {
      const message = { role: 'user', content: 'something else' } as const
      return agent.steer({ driverId: 'codex', runId: chat.runId, message })
    }
    const events = await chat.play('scenario:steer', async event => {
      if (event.type !== 'dynamic-tool-call') return
      // The message goes in before the tool call is answered, so the turn is certainly still open.
      // After play has returned, the same call finds no run and points to a new one.
      expect(await steer()).toEqual({ accepted: true })
      await chat.answerTool(event)
    })
    expect(joined(events, 'text-delta')).toContain('Now something else.')
    expect(await steer()).toEqual({ accepted: false, fallback: 'new-run' })
  })

  test('takes back what a lost connection cut off', async () => {
    const events = await new Chat().play('scenario:retry')
    const replaced = events.findIndex(event => event.type === 'assistant-text-replaced')
    // The replacement carries the whole text that remains, not the part to remove. It must come
    // directly before the retry notice, and the new text then begins with its own paragraph break.
    expect(events[replaced]).toEqual({
      type: 'assistant-text-replaced',
      parts: [{ type: 'text', text: 'First. ' }],
    })
    expect(events[replaced + 1]).toEqual({ type: 'provider-retry', attempt: 1, maxRetries: 5 })
    expect(joined(events.slice(replaced), 'text-delta')).toBe('\n\nA whole sentence.')
  })

  test('counts the usage of each turn alone', async () => {
    const chat = new Chat()
    for (let turn = 0; turn < 3; turn += 1) {
      const events = await chat.play('scenario:usage')
      const usage = events.filter(event => event.type === 'usage').at(-1)
      // Each turn must report 15 + 2 = 17. A sum over the conversation would give 34 in the second
      // turn and 51 in the third.
      expect(usage).toMatchObject({ usage: { inputTokens: 15, outputTokens: 2, totalTokens: 17 } })
    }
  })

  test('tells when a used-up plan can be used again', async () => {
    const events = await new Chat().play('scenario:limit')
    expect(events.at(-1)).toMatchObject({ type: 'error', usageLimit: { resetsAt: 2_000_000_000 } })
  })
})

describe('a conversation with Codex', () => {
  test('goes on in its session, also after a stop, with only the new message', async () => {
    const chat = new Chat()
    await chat.play('one')
    const stop = new AbortController()
    // The run is stopped once text has arrived, so the session has taken the message in. Stopping
    // may reject the stream, which is of no interest here.
    await chat
      .play('scenario:hang', event => event.type === 'text-delta' && stop.abort(), stop.signal)
      .catch(() => {})
    const [started] = await chat.play('three')
    expect(started).toMatchObject({ type: 'run-started', sessionStart: 'resumed' })
    // One inner list means one thread, and its three bare entries show that no history was sent
    // again.
    expect(await heardByCodex()).toEqual([['one', 'scenario:hang', 'three']])
  })

  test('goes on in its session after a failure that the session has no part in', async () => {
    const chat = new Chat()
    await chat.play('scenario:limit')
    // The failed run leaves its session usable, so the next message must resume it instead of
    // creating another.
    expect((await chat.play('two'))[0]).toMatchObject({ sessionStart: 'resumed' })
  })

  test.each([
    ['lost', async (threads: string) => rm(path.join(threads, (await readdir(threads))[0] as string))],
    ['lost with all others', (threads: string) => rm(threads, { recursive: true })],
  ])('starts anew with the whole history when its session is %s', async (_name, lose) => {
    const chat = new Chat()
    await chat.play('one')
    await lose(path.join(codexHome(), 'threads'))
    const events = await chat.play('two')
    // One run-started event is expected: the vain attempt to resume must not reach the page.
    expect(events.filter(event => event.type === 'run-started')).toMatchObject([{ sessionStart: 'created' }])
    const [[input]] = (await heardByCodex()) as [[string]]
    expect(input).toContain('"one"')
    expect(input).toContain('You wrote: one')
    expect(input.endsWith('two')).toBe(true)
    // The reply echoes its input, and that input already quotes "You wrote: one" from the history.
    // Looking for the echo of the new input counts this turn's reply alone, which must come once.
    expect(joined(events, 'text-delta').match(/You wrote: Use/g)).toHaveLength(1)
  })

  test('gets a new session when it sees other tools', async () => {
    const chat = new Chat()
    await chat.play('one')
    for await (const event of chat.send('two', { toolSurface: 'canvas' })) {
      if (event.type === 'run-started') expect(event.sessionStart).toBe('created')
    }
    // The first session stays on disk, so two lists mean that the second run got a thread of its
    // own.
    expect(await heardByCodex()).toHaveLength(2)
  })
})

test('an updated Codex works beside the server that the old one has left running', async () => {
  const program = path.join(folder(), 'codex')
  // The version sits in a shell comment: the file changes while its behaviour does not. With exec,
  // node takes over the shell's process id, so that id is the one the client started.
  const install = (version: number) =>
    writeFile(program, `#!/bin/sh\n# ${version}\nexec node '${standIn}' "$@"`, { mode: 0o755 })
  await install(1)
  vi.stubEnv('CODEX_BIN', program)
  // The setup has captured the environment with the former CODEX_BIN, so it must be captured
  // again.
  await captureLoginShellEnvironment({ force: true })
  const serving = async () => Number(await readFile(path.join(codexHome(), 'server.pid'), 'utf8'))
  const chat = new Chat()
  await chat.play('scenario:server')
  const old = await serving()
  await install(2)
  await chat.play('two')
  expect(await serving()).not.toBe(old)
  // The pid file now names the newer process. The old one holds a command that an answer left
  // running, so it must live on; kill would throw if it had gone.
  expect(process.kill(old, 0)).toBe(true)
})

describe('a stopped run', () => {
  test('takes the commands along that it has begun, and no others', async () => {
    const chat = new Chat()
    const events: AgentRunEvent[] = []
    for await (const event of chat.send('scenario:server')) events.push(event)
    expect(events).toContainEqual(expect.objectContaining({ toolCallId: 'server', type: 'tool-completed' }))
    const stop = new AbortController()
    // Waiting for tool-started makes sure that the build is running when the stop comes, beside
    // the server from the run before.
    for await (const event of chat.send('scenario:build', {}, stop.signal))
      if (event.type === 'tool-started') stop.abort()
    // The commands may end after the stream does, and the file may not exist yet, hence the
    // polling and the empty text.
    await expect
      .poll(() => readFile(path.join(codexHome(), 'terminals.json'), 'utf8').catch(() => ''))
      .toBe('["server"]')
  })

  const stopAtFirstWord = async (chat: Chat, content: string, beforeStop = () => {}) => {
    const stop = new AbortController()
    const answer = (event: AgentRunEvent) => {
      // More text can arrive after the stop; the check keeps beforeStop from running twice.
      if (event.type !== 'text-delta' || stop.signal.aborted) return
      beforeStop()
      stop.abort()
    }
    await chat.play(content, answer, stop.signal).catch(() => {})
  }

  test('is allowed nothing more', async () => {
    await stopAtFirstWord(new Chat(), 'scenario:insist')
    // The second entry is the refusal that Codex got for what it asked after the stop. It may
    // arrive after play has returned, hence the polling.
    await expect.poll(() => heardByCodex().catch(() => [])).toEqual([['scenario:insist', 'decline']])
  })

  test('takes the process with it when it does not end', async () => {
    const chat = new Chat()
    const serverId = async () => Number(await readFile(path.join(codexHome(), 'server.pid'), 'utf8'))
    await stopAtFirstWord(
      chat,
      'scenario:ignore',
      () => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }),
    )
    // The id is read before time moves on, because a later process overwrites the file.
    const disobedient = await serverId()
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    expect((await chat.play('again')).at(-1)).toEqual({ type: 'done' })
    expect(await serverId()).not.toBe(disobedient)
    await expect.poll(() => isRunning(disobedient)).toBe(false)
  })
})

describe('the Codex process', () => {
  test('a crash fails every run clearly, and the next message starts a new one', async () => {
    const [first, second] = [new Chat(), new Chat()]
    let isAnswering = false
    const waiting = second.play('scenario:hang', event => {
      isAnswering ||= event.type === 'text-delta'
    })
    // The second run must be in the middle of its turn when the first one crashes the shared
    // process; otherwise it might start on a new process and not fail at all.
    await expect.poll(() => isAnswering, { timeout: 10_000 }).toBe(true)
    const runs = await Promise.all([first.play('scenario:crash'), waiting])
    for (const events of runs) {
      const message = 'Codex stopped unexpectedly. Send your message again to continue.'
      expect(events.at(-1)).toMatchObject({ type: 'error', failure: { message } })
      // The process's last words on its error pipe must reach both runs, not just the one that
      // caused the crash.
      expect(events.at(-1)).toMatchObject({ errorText: expect.stringContaining('thread main panicked') })
    }
    // A command that was under way is closed as failed, so the page doesn't show it as running for
    // ever.
    expect(runs[0]).toContainEqual(expect.objectContaining({ type: 'tool-failed', toolCallId: 'command-1' }))
    expect((await first.play('again')).at(-1)).toEqual({ type: 'done' })
  })

  test('a changed sign-in refuses new runs until the others have ended', async () => {
    const [first, second] = [new Chat(), new Chat()]
    const stop = new AbortController()
    const running = first.play(
      'scenario:hang',
      async event => {
        if (event.type !== 'text-delta' || stop.signal.aborted) return
        // The first run still holds the process here, so acquireRun must refuse the second instead
        // of restarting under it.
        await signIn()
        const refused = (await second.play('Hello')).at(-1)
        const message =
          'Codex sign-in changed. Wait for other Codex runs to finish or stop them, then try again.'
        expect(refused).toMatchObject({ type: 'error', failure: { message } })
        stop.abort()
      },
      stop.signal,
    )
    await running.catch(() => {})
    // The stopped run may give up its hold a little later. Until then a message is refused, so it
    // is sent again until one gets through.
    await expect.poll(async () => (await second.play('Hello')).at(-1)).toEqual({ type: 'done' })
  })
})

test('lists the models and skills that Codex has', async () => {
  const [catalog] = await agent.listModels({ driverId: 'codex', refresh: true })
  // Extra fields are tolerated, but the arrays must match in length: one model with two efforts.
  // The commands below are compared exactly.
  expect(catalog).toMatchObject({
    source: 'remote',
    models: [
      {
        id: 'stand-in',
        isDefault: true,
        reasoningEfforts: [{ id: 'low' }, { id: 'high' }],
        defaultReasoningEffort: 'high',
      },
    ],
  })
  expect(await agent.listCommands({ driverId: 'codex', workspacePath: project() })).toEqual({
    commands: [{ name: 'review', description: 'Reviews code.', source: 'project' }],
  })
})
