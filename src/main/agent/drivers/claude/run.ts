import { createHash, randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import type {
  Query,
  SDKAssistantMessageError,
  SDKMessage,
  SDKUserMessage,
} from '@anthropic-ai/claude-agent-sdk'
import type {
  AgentRunEvent,
  ProviderRetryReason,
  RunMessage,
  SteerResult,
  UsageLimit,
} from '../../../../shared/agent-tools/agent-run.ts'
import { toolsForSurface } from '../../../../shared/agent-tools/index.ts'
import { errorMessage } from '../../../../shared/error-message.ts'
import { userDataPath } from '../../../base/app-paths.ts'
import { UserError } from '../../../base/user-error.ts'
import { type ClaudeCredential, credentialIdentity } from '../../programs/claude-credential.ts'
import { promptWithHistory } from '../conversation-prompt.ts'
import { deferred } from '../deferred.ts'
import type { DriverRunRequest, DriverSteerRequest } from '../driver.ts'
import { EventQueue } from '../event-queue.ts'
import { adviceForText } from '../failure-advice.ts'
import { digestHistory, type SessionRecord } from '../session-index.ts'
import { ToolBridge } from '../tool-bridge.ts'
import { closeUserInputs } from '../user-input-broker.ts'
import { type BackgroundCommands, hasCommands } from './background-commands.ts'
import { userMessage } from './prompt.ts'
import { ALWAYS_ALLOWED_TOOLS } from './query-options.ts'
import { claudeResultError, isSignInRefusal, signInRefusedEvent, UsageCounter } from './result.ts'
import { KeyFilter, redactValues } from './secrets.ts'
import type { ClaudeSessionRegistry, Conversation } from './session-registry.ts'
import {
  type ClaudeSetup,
  type ClaudeStart,
  prepareClaude,
  type StartServices,
  startClaude,
  startKey,
} from './start.ts'
import { ClaudeStreamAdapter } from './stream-adapter.ts'
import type { WaitingStart } from './waiting-start.ts'

export interface ClaudeRunServices extends StartServices {
  renameSession(sessionId: string, title: string, options: { dir: string }): Promise<void>
  waiting: WaitingStart
  sessions: ClaudeSessionRegistry
  background: BackgroundCommands
  /** Skills came or went while the agent worked. */
  commandsChanged(): void
  /** The turn succeeded; `written` is what the user has said in it. */
  completed(request: DriverRunRequest, written: RunMessage[]): void
}

type Uuid = ReturnType<typeof randomUUID>

/** How long a stopped turn may take to end in order; then its process is ended. */
const INTERRUPT_LIMIT_MS = 2000
/** How soon Claude begins with a message that it was sent, once it has answered the one before. */
export const STEER_START_LIMIT_MS = 30_000
const MAX_TITLE_LENGTH = 80
const MAX_DETAILS = 16_000

const RETRY_REASONS: Partial<Record<SDKAssistantMessageError, ProviderRetryReason>> = {
  overloaded: 'overloaded',
  rate_limit: 'rate-limit',
}

const WITHOUT_SKILLS =
  "Your Claude skills aren't used here: they come with your Claude settings, and those contain Hooks."
/** The settings whose owner knows. */
const toldOfHooks = new Set<string>()

interface PendingSteer {
  request: DriverSteerRequest
  message: SDKUserMessage
}

/** The run's last event, of which a stopped run has none, and what the next turn needs to go on in the session. */
interface RunEnd {
  event?: AgentRunEvent
  record?: SessionRecord
}

/** What a session holds on to; the next turn goes on in it while this stays the same. */
export function sessionFingerprint({ credential, turn }: Pick<ClaudeSetup, 'credential' | 'turn'>): string {
  const { policy, toolHost, toolSurface, workspacePath } = turn
  const settings = {
    credentialIdentity: credentialIdentity(credential),
    mcp: digestOf(toolsForSurface(toolSurface, toolHost).map(({ name, inputSchema }) => [name, inputSchema])),
    nativeAccessVersion: 2,
    nativeRuntime: policy.nativeRuntime,
    nativeTools: ALWAYS_ALLOWED_TOOLS,
    workspacePath,
  }
  return digestOf(settings)
}

/** Whoever leaves the loop over a query would end it. */
function unended(query: Query): AsyncIterable<SDKMessage> {
  return { [Symbol.asyncIterator]: () => ({ next: () => query.next() }) }
}

/** One turn of a conversation with Claude. */
export class ClaudeRun {
  readonly events = new EventQueue<AgentRunEvent>()
  readonly #request: DriverRunRequest
  readonly #services: ClaudeRunServices
  readonly #adapter = new ClaudeStreamAdapter()
  readonly #bridge: ToolBridge
  /** Ends the process, whatever it does. */
  readonly #abort = new AbortController()
  #start: ClaudeStart | undefined
  readonly #usage = new UsageCounter()
  /** Values that no error may show. */
  #sensitiveValues: string[] = []
  #filter: KeyFilter | undefined
  #input = new EventQueue<SDKUserMessage>()
  /** Whether messages can be steered: not before the run is prepared, and not once its end is decided. */
  readonly #prepared = deferred<boolean>()
  #closing = false
  #leavesCommands = false
  /** The process stays, with its input. */
  #isKept = false
  /** Taken from the user, but not yet by Claude. */
  readonly #pendingSteers = new Map<string, PendingSteer>()
  readonly #steered: RunMessage[] = []
  /** An older Claude Code doesn't tell when it takes up a message. */
  #tellsOfMessages = false
  #usageLimit: UsageLimit | undefined

  constructor(request: DriverRunRequest, services: ClaudeRunServices) {
    this.#request = request
    this.#services = services
    const { runId, policy, toolSurface, toolHost, signal } = request
    const emit = (event: AgentRunEvent) => this.#emit(event)
    this.#bridge = new ToolBridge({ runId, policy, toolSurface, toolHost, signal, emit })
    if (signal.aborted) this.#abort.abort()
    else signal.addEventListener('abort', () => this.#interrupt(), { once: true })
  }

  async play(): Promise<void> {
    const cleanUp: (() => unknown)[] = []
    try {
      const conversation = this.#conversation()
      if (conversation) cleanUp.push(this.#services.sessions.acquire(conversation, this.#request.runId))
      const { event, record } = await this.#converse(conversation, cleanUp)
      if (event) this.#end(event)
      if (conversation && record) {
        await this.#services.sessions.write(conversation, record).catch(error => {
          console.error('Failed to persist the Claude Agent session record.', error)
        })
      }
      if (event?.type === 'done') {
        this.#services.completed(this.#request, [...this.#request.messages.slice(-1), ...this.#steered])
      }
    } catch (error) {
      if (!this.#request.signal.aborted) this.#end(this.#failure(error))
    } finally {
      this.#closing = true
      this.#prepared.resolve(false)
      if (!this.#isKept) this.#input.cancel()
      this.#closeQuestions()
      for (const step of cleanUp) await step()
      this.events.end()
    }
  }

  async steer(request: DriverSteerRequest): Promise<SteerResult> {
    const refused: SteerResult = { accepted: false, fallback: 'new-run' }
    if (!(await this.#prepared.promise)) return refused
    const uuid = randomUUID()
    const message = await userMessage(request.message.content, request, uuid)
    if (this.#closing || !this.#input.push(message)) return refused
    this.#pendingSteers.set(uuid, { request, message })
    return { accepted: true }
  }

  /** Claude leaves a turn that it ended itself in a state from which the session can go on. */
  #interrupt(): void {
    // The turn is over, and what it has left running stays.
    if (this.#isKept) return
    const end = () => this.#abort.abort()
    if (this.#start) {
      this.#start.query.interrupt().catch(end)
      setTimeout(end, INTERRUPT_LIMIT_MS).unref()
    } else {
      end()
    }
  }

  async #converse(conversation: Conversation | undefined, cleanUp: (() => unknown)[]): Promise<RunEnd> {
    const { messages, session, signal } = this.#request
    const setup = await this.#prepare(cleanUp)
    if (conversation && session?.reset) await this.#services.sessions.forget(conversation)
    const fingerprint = sessionFingerprint(setup)
    const record = conversation && (await this.#services.sessions.read(conversation))
    const history = digestHistory(messages.slice(0, -1))
    const fits =
      record?.fingerprint === fingerprint &&
      record.historyDigest === history.historyDigest &&
      record.historyLength === history.historyLength
    let resume = fits ? record.providerSessionId : undefined

    for (;;) {
      if (signal.aborted) return {}
      const startedAt = Date.now()
      this.#emit({ type: 'run-started', startedAt, sessionStart: resume ? 'resumed' : 'created' })
      const text = resume ? (messages.at(-1)?.content ?? '') : promptWithHistory(messages)
      const message = await userMessage(text, this.#request, randomUUID())
      const outcome = await this.#attempt(setup, resume, fingerprint, message)
      if (outcome !== 'reseed') return outcome
      if (conversation) await this.#services.sessions.forget(conversation)
      resume = undefined
    }
  }

  /** A new attempt also gets what the user steered into the one before it. */
  #openInput(input: EventQueue<SDKUserMessage>, first: SDKUserMessage): void {
    this.#input = input
    this.#input.push(first)
    for (const { message } of this.#pendingSteers.values()) this.#input.push(message)
    this.#prepared.resolve(true)
  }

  async #prepare(cleanUp: (() => unknown)[]): Promise<ClaudeSetup> {
    const { workspacePath, runId } = this.#request
    const runtimeDirectory = userDataPath('claude-agent')
    const folder = workspacePath ?? path.join(runtimeDirectory, 'runs', runId)
    await mkdir(runtimeDirectory, { recursive: true, mode: 0o700 })
    if (!workspacePath) {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      cleanUp.push(() => rm(folder, { recursive: true, force: true }).catch(() => {}))
    }
    return prepareClaude(this.#services, this.#request, folder, runtimeDirectory, {
      foundEnvironment: (credential, environment) => this.#guardSecrets(credential, environment),
      leftOutSkills: configDirectory => {
        if (!toldOfHooks.has(configDirectory)) this.#emit({ type: 'notice', text: WITHOUT_SKILLS })
        toldOfHooks.add(configDirectory)
      },
    })
  }

  /** The process that waits for this message, or a new one. */
  async #begin(setup: ClaudeSetup, resume: string | undefined): Promise<ClaudeStart> {
    const conversation = this.#conversation()
    // The process that an earlier answer has left may still write in that session.
    const fork =
      resume !== undefined && conversation !== undefined && this.#services.background.has(conversation)
    const session = { fork, resume }
    const waiting =
      conversation && (await this.#services.waiting.take(conversation, startKey(setup, session)))
    return waiting ?? startClaude(this.#services, setup, session, this.#title())
  }

  #title(): string {
    const first = this.#request.messages.find(message => message.role === 'user')?.content ?? ''
    return first.replace(/\s+/g, ' ').trim().slice(0, MAX_TITLE_LENGTH)
  }

  async #attempt(
    setup: ClaudeSetup,
    resume: string | undefined,
    fingerprint: string,
    message: SDKUserMessage,
  ): Promise<RunEnd | 'reseed'> {
    const { signal } = this.#request
    const conversation = this.#conversation()
    const start = await this.#begin(setup, resume)
    start.bridge = this.#bridge
    const abort = () => start.abort.abort()
    if (this.#abort.signal.aborted) abort()
    else this.#abort.signal.addEventListener('abort', abort, { once: true })
    this.#openInput(start.input, message)
    this.#start = start
    const { query } = start
    this.#emit({ type: 'turn-started', startedAt: Date.now() })
    let hasAnswered = false
    let answeredSession: string | undefined
    let idle: NodeJS.Timeout | undefined
    try {
      if (signal.aborted) return {}
      for await (const message of unended(query)) {
        if (isAtWork(message)) {
          clearTimeout(idle)
          answeredSession = undefined
        }
        if (resume && isLostSession(message)) return signal.aborted ? {} : 'reseed'
        if (isSignInRefusal(message) && !signal.aborted) {
          this.#closing = true
          return { event: signInRefusedEvent(setup.credential) }
        }
        this.#noteState(message)
        for (const event of this.#adapter.take(message)) this.#emit(event)
        hasAnswered ||= message.type === 'stream_event'
        if (message.type !== 'result') continue
        const usage = this.#usage.add(message, resume !== undefined)
        if (usage) this.#emit({ type: 'usage', usage })
        if (signal.aborted) {
          // Before the answer begins it is not certain that the session has the user's message.
          return hasAnswered ? { record: this.#record(message.session_id, fingerprint) } : {}
        }
        const errorText = claudeResultError(message)
        if (errorText !== undefined) {
          this.#closing = true
          const clean = redactValues(errorText, this.#sensitiveValues)
          if (this.#usageLimit)
            return { event: { type: 'error', errorText: clean, usageLimit: this.#usageLimit } }
          const message = adviceForText(clean)
          const failure = message && { failure: { message, details: clean.slice(0, MAX_DETAILS) } }
          return { event: { type: 'error', errorText: clean, ...failure } }
        }
        // A message that came while the answer was written has a turn of its own, which follows now.
        if (this.#pendingSteers.size > 0) {
          answeredSession = message.session_id
          clearTimeout(idle)
          // Claude Code ends with its input.
          idle = setTimeout(() => this.#input.end(), STEER_START_LIMIT_MS)
          continue
        }
        this.#closing = true
        this.#isKept = this.#leavesCommands && conversation?.workspacePath !== undefined
        if (!resume && !start.isTitled) this.#nameSession(message.session_id, setup.folder)
        return { event: { type: 'done' }, record: this.#record(message.session_id, fingerprint) }
      }
    } catch (error) {
      if (signal.aborted) return {}
      throw error
    } finally {
      clearTimeout(idle)
      if (this.#isKept && conversation) this.#services.background.keep(conversation, query, start.close)
      else start.close()
    }
    if (signal.aborted) return {}
    this.#closing = true
    if (answeredSession !== undefined && !this.#tellsOfMessages) {
      this.#steered.push(...[...this.#pendingSteers.values()].map(({ request }) => request.message))
      return { event: { type: 'done' }, record: this.#record(answeredSession, fingerprint) }
    }
    if (this.#pendingSteers.size > 0) {
      throw new UserError(
        'Claude Agent ended before an accepted steer could be applied. Send it again to continue.',
      )
    }
    throw new Error('Claude Agent ended without a result.')
  }

  /** One that was started before its first message has no name yet. */
  #nameSession(sessionId: string, dir: string): void {
    this.#services.renameSession(sessionId, this.#title(), { dir }).catch(() => {
      // It is only found by what was said in it.
    })
  }

  /** Messages about the run rather than of the answer. */
  #noteState(message: SDKMessage | CommandLifecycle): void {
    if (message.type === 'command_lifecycle') {
      this.#tellsOfMessages = true
      const steer = this.#pendingSteers.get(message.command_uuid)
      if (!steer || message.state !== 'started') return
      this.#pendingSteers.delete(message.command_uuid)
      this.#steered.push(steer.request.message)
      this.#adapter.startSteeredMessage()
      this.#emit({ type: 'steer-applied' })
    } else if (message.type === 'rate_limit_event') {
      const { resetsAt, status } = message.rate_limit_info
      this.#usageLimit = status === 'rejected' ? { ...(resetsAt && { resetsAt }) } : undefined
    } else if (message.type === 'system' && message.subtype === 'background_tasks_changed') {
      this.#leavesCommands = hasCommands(message.tasks)
    } else if (message.type === 'system' && message.subtype === 'commands_changed') {
      this.#services.commandsChanged()
    } else if (message.type === 'system' && message.subtype === 'api_retry') {
      const { attempt, error, max_retries: maxRetries, retry_delay_ms: retryDelayMs } = message
      const reason = RETRY_REASONS[error]
      this.#emit({ type: 'provider-retry', attempt, maxRetries, retryDelayMs, ...(reason && { reason }) })
    }
  }

  #record(providerSessionId: string, fingerprint: string): SessionRecord {
    if (!providerSessionId) throw new Error('Claude Agent did not return a resumable session id.')
    return {
      providerSessionId,
      fingerprint,
      ...digestHistory([...this.#request.messages, ...this.#steered]),
      completionDigest: this.#adapter.canonicalCompletionText() ? '1' : '',
    }
  }

  #conversation(): Conversation | undefined {
    const { session, workspacePath } = this.#request
    return session && { sessionId: session.id, workspacePath }
  }

  #guardSecrets(credential: ClaudeCredential, environment: Record<string, string>): void {
    this.#sensitiveValues = Object.values(environment)
    if (credential.kind === 'local-cli') {
      this.#sensitiveValues.push(credential.executable)
    } else {
      this.#filter = new KeyFilter(credential.apiKey, event => this.events.push(event))
    }
    if (this.#request.workspacePath) this.#sensitiveValues.push(this.#request.workspacePath)
  }

  #failure(error: unknown): AgentRunEvent {
    const message = errorMessage(error, String(error))
    const text = [message, this.#start?.complaints.trim()].filter(Boolean).join('\n')
    const errorText = redactValues(text, this.#sensitiveValues)
    const isForUser = error instanceof UserError
    return {
      type: 'error',
      errorText,
      ...(isForUser && { failure: { message: errorText, details: errorText } }),
    }
  }

  #end(event: AgentRunEvent): void {
    this.#closeQuestions()
    const interrupted = 'The run ended before this tool call completed.'
    for (const one of this.#adapter.drainPendingNativeToolCalls(interrupted)) this.#emit(one)
    this.#emit(event)
  }

  #emit(event: AgentRunEvent): void {
    if (this.#filter) this.#filter.push(event)
    else this.events.push(event)
  }

  #closeQuestions(): void {
    this.#bridge.close()
    closeUserInputs(this.#request.runId)
  }
}

/** Not among the library's types: what became of a message that was sent to Claude. */
interface CommandLifecycle {
  type: 'command_lifecycle'
  command_uuid: Uuid
  state: 'queued' | 'started' | 'completed' | 'cancelled'
}

/** Whether Claude works on an answer, rather than telling of something beside it. */
function isAtWork(message: SDKMessage | CommandLifecycle): boolean {
  switch (message.type) {
    case 'assistant':
    case 'stream_event':
    case 'user':
      return true
    case 'command_lifecycle':
      return message.state === 'started'
    case 'system':
      return message.subtype === 'init' || message.subtype === 'api_retry'
    default:
      return false
  }
}

/** Claude Code cleans up old sessions, and the user may have removed them. */
function isLostSession(message: SDKMessage): boolean {
  if (message.type !== 'result') return false
  const texts = message.subtype === 'success' ? [message.result] : message.errors
  return texts.some(text => text?.includes('No conversation found with session ID'))
}

function digestOf(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url')
}
