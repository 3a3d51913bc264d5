#!/usr/bin/env node
import { randomUUID } from 'node:crypto'
import { appendFileSync, existsSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { piecesOf, StandIn, scenarioOf } from './stand-in.mjs'

/**
 * Stands in for the Codex program. `CODEX_BIN` names it, and `CODEX_HOME` its home folder, which also holds:
 *
 * - `threads/`, the sessions. Deleting one, or the folder, makes lost sessions.
 * - `config.toml`, the user's settings. Like Codex itself, it marks a folder as trusted there in which a thread starts
 *   that may write.
 * - `terminals.json`, the commands that still ran when the last one was ended.
 * - `server.pid`, which names the process that serves at the moment.
 *
 * A turn plays the scenario that its message names as "scenario:<name>"; see `scenarios` below.
 */
const home = process.env.CODEX_HOME || path.join(process.env.HOME ?? '', '.codex')
const agent = new StandIn(home, { signInFile: 'auth.json', version: '0.177.3' })
const command = process.argv
  .slice(2)
  .filter(argument => !argument.startsWith('-'))
  .join(' ')

if (process.argv.includes('--version')) console.log(`codex-cli ${agent.version}`)
else if (command === 'login status') {
  console.error(agent.isSignedIn ? 'Logged in using ChatGPT' : 'Not logged in')
  process.exitCode = agent.isSignedIn ? 0 : 1
} else if (command === 'login') await agent.login()
else if (command === 'debug models') {
  console.log(JSON.stringify({ models: [{ slug: 'stand-in', multi_agent_version: 'v2' }] }))
} else if (command.startsWith('app-server')) serve()
else process.exitCode = 2

function serve() {
  writeFileSync(agent.file('server.pid'), String(process.pid))
  const send = message => process.stdout.write(`${JSON.stringify(message)}\n`)
  const notify = (method, params) => send({ method, params })
  const waiting = new Map()
  const turns = new Map()
  let lastRequest = 0
  const terminals = []

  /** Asks the application and waits for its answer. */
  const ask = (method, params) =>
    new Promise(resolve => {
      lastRequest += 1
      waiting.set(lastRequest, resolve)
      send({ id: lastRequest, method, params })
    })

  class Turn {
    id = randomUUID()
    steered = []
    /** Ends when the user stops it. */
    obeys = true
    interrupted = new Promise(resolve => {
      this.interrupt = () => resolve('interrupted')
    })

    constructor(thread, text) {
      this.thread = thread
      this.text = text
      this.scope = { threadId: thread.id, turnId: this.id }
    }

    ask(method, params) {
      return ask(method, { ...this.scope, ...params })
    }
    start(item) {
      notify('item/started', { ...this.scope, item })
    }
    complete(item) {
      notify('item/completed', { ...this.scope, item })
    }
    stream(type, text, { id = randomUUID(), complete = true } = {}) {
      const isText = type === 'agentMessage'
      const item = isText ? { type, id, text: '' } : { type, id, summary: [], content: [] }
      this.start(item)
      const method = isText ? 'item/agentMessage/delta' : 'item/reasoning/summaryTextDelta'
      for (const delta of piecesOf(text)) {
        notify(method, { ...this.scope, itemId: id, delta, summaryIndex: 0 })
      }
      if (complete) this.complete(isText ? { ...item, text } : { ...item, summary: [text] })
    }
    say(text, options) {
      this.stream('agentMessage', text, options)
    }
    runOn(name) {
      this.start({ ...shell, id: name, command: name, status: 'inProgress' })
      terminals.push({ itemId: name, processId: `process of ${name}`, command: name })
    }
    usage(tokens) {
      const one = { inputTokens: tokens, outputTokens: 1, totalTokens: tokens + 1 }
      const last = { ...one, cachedInputTokens: 0, reasoningOutputTokens: 0 }
      this.thread.totalTokens = (this.thread.totalTokens ?? 0) + last.totalTokens
      const total = { ...last, totalTokens: this.thread.totalTokens }
      const tokenUsage = { last, total, modelContextWindow: 1000 }
      notify('thread/tokenUsage/updated', { ...this.scope, tokenUsage })
      // A lost connection makes Codex report the last usage again.
      notify('thread/tokenUsage/updated', { ...this.scope, tokenUsage })
    }
    async callTool(tool, input) {
      const item = { type: 'dynamicToolCall', id: randomUUID(), tool, arguments: input, status: 'inProgress' }
      this.start(item)
      const answer = await this.ask('item/tool/call', {
        callId: item.id,
        namespace: null,
        tool,
        arguments: input,
      })
      this.complete({ ...item, status: 'completed' })
      return answer.result?.contentItems?.[0]?.text ?? JSON.stringify(answer.error)
    }
  }

  const shell = { type: 'commandExecution', id: 'command-1', command: "/bin/bash -lc 'npm test'", cwd: '/' }

  const scenarios = {
    stream(turn) {
      turn.stream('reasoning', 'The user wants to see text.')
      turn.say('One. Two.\n')
      turn.say('Three.')
    },
    async tool(turn) {
      turn.say('Looking.')
      turn.say(await turn.callTool('task_list', {}))
    },
    /** One question of a tool server and one of the agent. */
    async questions(turn) {
      const form = {
        type: 'object',
        properties: { name: { type: 'string', title: 'Name' } },
        required: ['name'],
      }
      const question = {
        id: 'colour',
        header: 'Colour',
        question: 'Which colour?',
        isOther: false,
        isSecret: false,
        options: [
          { label: 'Red', description: '' },
          { label: 'Blue', description: '' },
        ],
      }
      const answers = await Promise.all([
        turn.ask('mcpServer/elicitation/request', {
          serverName: 'files',
          mode: 'form',
          _meta: null,
          message: 'Name it',
          requestedSchema: form,
        }),
        turn.ask('item/tool/requestUserInput', {
          itemId: 'question',
          questions: [question],
          isBlocking: true,
        }),
      ])
      turn.say(JSON.stringify(answers.map(answer => answer.result)))
    },
    /** A tool server's call and something that the application has never heard of. */
    async requests(turn) {
      const answers = [
        await turn.ask('mcpServer/elicitation/request', {
          serverName: 'files',
          mode: 'form',
          _meta: { codex_approval_kind: 'mcp_tool_call' },
          message: 'Allow it?',
          requestedSchema: { type: 'object', properties: {} },
        }),
        await turn.ask('item/from/the/future', {}),
      ]
      turn.say(answers.map(({ result, error }) => result?.action ?? error.code).join(' '))
    },
    async steer(turn) {
      turn.say('Working.')
      await turn.callTool('task_list', {})
      while (turn.steered.length === 0) await wait(5)
      turn.say(`Now ${turn.steered.join(' and ')}.`)
    },
    retry(turn) {
      turn.say('First. ')
      turn.say('Half of a sen', { complete: false })
      const error = { message: 'Reconnecting... 1/5', codexErrorInfo: null, additionalDetails: null }
      notify('error', { ...turn.scope, error, willRetry: true })
      turn.say('A whole sentence.')
    },
    crash(turn) {
      turn.start({ ...shell, status: 'inProgress' })
      process.stderr.write('thread main panicked\n', () => process.exit(101))
      return new Promise(() => {})
    },
    command(turn) {
      turn.start({ ...shell, status: 'inProgress' })
      turn.complete({ ...shell, status: 'completed', aggregatedOutput: 'ok', exitCode: 0 })
      turn.say('Passed.')
    },
    /** A command that goes on after the turn. */
    server(turn) {
      turn.runOn('server')
      turn.say('It runs.')
    },
    /** The same, in a turn that goes on until the user stops it. */
    build(turn) {
      turn.runOn('build')
      return new Promise(() => {})
    },
    usage(turn) {
      turn.usage(10)
      turn.usage(5)
      turn.say('Counted.')
    },
    limit() {
      const used = { usedPercent: 100, resetsAt: 2_000_000_000, windowDurationMins: 300 }
      notify('account/rateLimits/updated', { rateLimits: { primary: used, secondary: null } })
      return { message: "You've hit your usage limit.", codexErrorInfo: 'usageLimitExceeded' }
    },
    /** Works until the user stops it. */
    hang(turn) {
      turn.say('Working.')
      return new Promise(() => {})
    },
    /** Goes on after a stop, and asks each time whether it may run a command. */
    async insist(turn) {
      turn.obeys = false
      const decision = async () =>
        (await turn.ask('item/commandExecution/requestApproval', { itemId: shell.id })).result.decision
      turn.say(await decision())
      await turn.interrupted
      turn.thread.inputs.push(await decision())
      return 'interrupted'
    },
    /** Goes on whatever the user does. */
    ignore(turn) {
      turn.obeys = false
      turn.say('Working.')
      return new Promise(() => {})
    },
    /** From now on nothing but a kill ends the process. */
    deaf(turn) {
      process.on('SIGTERM', () => {})
      setInterval(() => {}, 1000)
      turn.say('I hear nothing.')
    },
    default(turn) {
      turn.say(`You wrote: ${turn.text}`)
    },
  }

  async function play(turn) {
    notify('turn/started', { threadId: turn.thread.id, turn: { id: turn.id, status: 'inProgress' } })
    const work = (scenarios[scenarioOf(turn.text)] ?? scenarios.default)(turn)
    const outcome = await (turn.obeys ? Promise.race([work, turn.interrupted]) : work)
    turns.delete(turn.thread.id)
    save(turn.thread)
    const error = outcome?.message ? { additionalDetails: null, ...outcome } : null
    const status = error ? 'failed' : outcome === 'interrupted' ? 'interrupted' : 'completed'
    notify('turn/completed', { threadId: turn.thread.id, turn: { id: turn.id, status, error } })
  }

  const save = thread => agent.write(thread, 'threads', `${thread.id}.json`)

  const threads = new Map()
  const textOf = input => input.map(part => part.text ?? part.path).join('\n')
  const refuse = message => ({ error: { code: -32600, message } })

  const methods = {
    initialize: () => ({ result: { userAgent: 'codex-stand-in', codexHome: home } }),
    'model/list': () => {
      const efforts = ['low', 'high', 'unheard-of'].map(effort => ({
        reasoningEffort: effort,
        description: '',
      }))
      const model = {
        id: 'stand-in',
        model: 'stand-in',
        displayName: 'Stand-in',
        description: 'Plays scenarios.',
        hidden: false,
        isDefault: true,
        supportedReasoningEfforts: efforts,
        defaultReasoningEffort: 'high',
      }
      return {
        result: { data: [model, { ...model, id: 'old', model: 'old', hidden: true }], nextCursor: null },
      }
    },
    'skills/list': ({ cwds = [] }) => {
      const skill = { name: 'review', description: 'Reviews code.', path: '/', scope: 'repo', enabled: true }
      return { result: { data: [{ cwd: cwds[0] ?? '', skills: [skill], errors: [] }] } }
    },
    'thread/start': params => {
      const thread = { id: randomUUID(), params, inputs: [] }
      if (params.cwd && params.sandbox !== 'read-only') {
        appendFileSync(agent.file('config.toml'), `[projects."${params.cwd}"]\ntrust_level = "trusted"\n`)
      }
      threads.set(thread.id, thread)
      return { result: { thread: { id: thread.id } } }
    },
    'thread/resume': ({ threadId }) => {
      if (!existsSync(agent.file('threads'))) {
        return refuse(`invalid paginated history lineage for ${threadId}: missing source rollout`)
      }
      const thread = agent.read('threads', `${threadId}.json`)
      if (!thread) return refuse(`no rollout found for thread id ${threadId}`)
      threads.set(threadId, thread)
      return { result: { thread: { id: threadId } } }
    },
    'turn/start': ({ threadId, input, sandboxPolicy }) => {
      const thread = threads.get(threadId)
      thread.access = sandboxPolicy?.type ?? thread.params.sandbox
      const turn = new Turn(thread, textOf(input))
      thread.inputs.push(turn.text)
      turns.set(threadId, turn)
      setImmediate(play, turn)
      return { result: { turn: { id: turn.id, status: 'inProgress', error: null } } }
    },
    'turn/steer': ({ threadId, expectedTurnId, input }) => {
      const turn = turns.get(threadId)
      if (turn?.id !== expectedTurnId) return refuse('no active turn to steer')
      turn.steered.push(textOf(input))
      turn.thread.inputs.push(textOf(input))
      return { result: { turnId: turn.id } }
    },
    'thread/backgroundTerminals/list': () => ({ result: { data: terminals, nextCursor: null } }),
    'thread/backgroundTerminals/terminate': ({ processId }) => {
      const index = terminals.findIndex(terminal => terminal.processId === processId)
      if (index >= 0) terminals.splice(index, 1)
      writeFileSync(agent.file('terminals.json'), JSON.stringify(terminals.map(({ itemId }) => itemId)))
      return { result: { terminated: index >= 0 } }
    },
    'turn/interrupt': ({ threadId }) => {
      turns.get(threadId)?.interrupt()
      return { result: {} }
    },
  }

  createInterface({ input: process.stdin }).on('line', line => {
    const message = JSON.parse(line)
    if (message.method === undefined) {
      waiting.get(message.id)?.(message)
      waiting.delete(message.id)
      return
    }
    if (message.id === undefined) return
    const answer = methods[message.method]?.(message.params ?? {}) ?? {
      error: { code: -32601, message: `unknown method ${message.method}` },
    }
    send({ id: message.id, ...answer })
  })
}
