#!/usr/bin/env node
import { randomUUID } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { piecesOf, StandIn, scenarioOf } from './stand-in.mjs'

/**
 * Stands in for Claude Code, as the agent library starts it. `CLAUDE_BIN` names it as the user's own, and
 * `CORVANA_BUNDLED_CLAUDE` as the one that comes with the application, which runs on a key; a key with "wrong" in it is
 * refused. `CLAUDE_CONFIG_DIR` names its home folder, which also holds `sessions/`; deleting one makes it a lost session.
 *
 * A turn plays the scenario that its message names as "scenario:<name>"; see `scenarios` below.
 */
const home = process.env.CLAUDE_CONFIG_DIR || path.join(process.env.HOME ?? '', '.claude')
const agent = new StandIn(home, { signInFile: '.credentials.json', version: '2.1.358' })
const args = process.argv.slice(2)

if (args.includes('--version')) console.log(`${agent.version} (Claude Code)`)
else if (args[0] === 'auth' && args[1] === 'status') {
  const loggedIn = agent.isSignedIn || process.env.ANTHROPIC_API_KEY !== undefined
  console.log(JSON.stringify({ loggedIn }))
  process.exitCode = loggedIn ? 0 : 1
} else if (args[0] === 'auth' && args[1] === 'login') await agent.login()
else if (args[0] === 'auth' && args[1] === 'logout') rmSync(agent.signInFile, { force: true })
else converse()

function converse() {
  const resumed = args.find(arg => arg.startsWith('--resume='))?.slice('--resume='.length)
  const session = { id: resumed ?? randomUUID(), inputs: [], ...(resumed && agent.read('sessions', resumed)) }
  const send = message =>
    process.stdout.write(
      `${JSON.stringify({ uuid: randomUUID(), session_id: session.id, parent_tool_use_id: null, ...message })}\n`,
    )
  const answer = (request_id, response) =>
    send({ type: 'control_response', response: { subtype: 'success', request_id, response } })
  const waiting = new Map()
  let interrupt = () => {}
  let isDeaf = false

  /** Asks one of the application's tool servers and waits for its answer. */
  const callTool = (name, input) =>
    new Promise(resolve => {
      const requestId = randomUUID()
      waiting.set(requestId, response => resolve(response.mcp_response.result.content[0].text))
      const message = {
        jsonrpc: '2.0',
        id: waiting.size,
        method: 'tools/call',
        params: { name, arguments: input },
      }
      send({
        type: 'control_request',
        request_id: requestId,
        request: { subtype: 'mcp_message', server_name: 'corvana', message },
      })
    })

  const stream = event => send({ type: 'stream_event', event })
  function say(text, type = 'text') {
    const id = randomUUID()
    stream({ type: 'message_start', message: { id } })
    for (const piece of piecesOf(text)) {
      stream({ type: 'content_block_delta', index: 0, delta: { type: `${type}_delta`, [type]: piece } })
    }
    send({ type: 'assistant', message: { id, role: 'assistant', content: [{ type, [type]: text }] } })
  }

  const scenarios = {
    stream() {
      say('The user wants to see text.', 'thinking')
      say('One. Two.')
    },
    async tool() {
      say('Looking.')
      say(await callTool('task_list', {}))
    },
    /** Works until the user stops it. */
    hang() {
      say('Working.')
      return new Promise(() => {})
    },
    /** From now on nothing but a kill ends the process. */
    deaf() {
      isDeaf = true
      writeFileSync(agent.file('deaf.pid'), String(process.pid))
      process.on('SIGTERM', () => {})
      setInterval(() => {}, 1000)
      say('I hear nothing.')
      return new Promise(() => {})
    },
    default(text) {
      say(`You wrote: ${text}`)
    },
  }

  async function play({ message, uuid }) {
    const text = message.content.map(part => part.text ?? `[${part.type}]`).join('\n')
    send({ type: 'command_lifecycle', command_uuid: uuid, state: 'started' })
    if (process.env.ANTHROPIC_API_KEY?.includes('wrong')) {
      for (const attempt of [1, 2]) {
        send({
          type: 'system',
          subtype: 'api_retry',
          attempt,
          max_retries: 10,
          error: 'authentication_failed',
        })
      }
      return
    }
    session.inputs.push(text)
    const stopped = new Promise(resolve => {
      interrupt = () => resolve('interrupted')
    })
    const scenario = scenarios[scenarioOf(text)] ?? scenarios.default
    const isStopped = (await Promise.race([scenario(text), stopped])) === 'interrupted'
    agent.write(session, 'sessions', session.id)
    end(isStopped ? { subtype: 'error_during_execution', is_error: true, errors: [] } : {})
  }

  function end(fields) {
    const usage = { input_tokens: 10, output_tokens: 2 }
    const success = { subtype: 'success', is_error: false, result: 'Done.', total_cost_usd: 0 }
    send({ type: 'result', ...success, usage, modelUsage: {}, ...fields })
  }

  let turns = Promise.resolve()
  createInterface({ input: process.stdin })
    .on('line', line => {
      const { type, request_id, request, response, ...message } = JSON.parse(line)
      if (type === 'control_response') waiting.get(response.request_id)?.(response.response)
      else if (type === 'control_request') {
        if (request.subtype === 'interrupt') interrupt()
        answer(request_id, request.subtype === 'initialize' ? { commands: COMMANDS, models: MODELS } : {})
      } else if (type === 'user' && resumed && session.inputs.length === 0) {
        end({
          subtype: 'error_during_execution',
          is_error: true,
          errors: [`No conversation found with session ID: ${resumed}`],
        })
      } else if (type === 'user') turns = turns.then(() => play(message))
    })
    .on('close', () => isDeaf || process.exit(0))
}

const COMMANDS = [
  { name: 'context', description: 'Show current context usage', argumentHint: '', builtin: true },
  { name: 'review', description: 'Reviews code.', argumentHint: '' },
]
const MODELS = [{ value: 'default', displayName: 'Stand-in', description: 'Plays scenarios.' }]
