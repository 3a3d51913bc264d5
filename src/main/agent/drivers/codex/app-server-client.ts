import { type AgentProcess, AgentProcess as Process } from '../../programs/agent-process.ts'
import { findAgent } from '../../programs/agent-program.ts'
import { fileRevision, isSignedInByKey, signInRevision } from './file-revision.ts'
import { readJsonLines } from './json-lines.ts'
import type { CodexMessage, RequestId } from './protocol.ts'

const STDERR_TAIL = 16_000
const STDOUT_CLOSE_GRACE_MS = 200
const SIGNED_IN_ELSEWHERE =
  'Your access token could not be refreshed because you have since logged out or signed in to another account'
const ROUTING_TIMEOUT = 'workspace routing discovery timed out'
const ROUTING_FAILURE =
  'Codex workspace routing discovery timed out. Please retry this task to use a fresh runtime; other running tasks can continue. This lookup concerns your ChatGPT account workspace.'
const DRAINING = 'Codex runtime is draining; retry on a fresh runtime.'
const INACTIVE_GENERATION = 'Codex app-server generation is no longer active.'
const NOT_RUNNING = 'Codex app-server is not running.'
const STOPPED = 'Codex app-server stopped.'
const CANCELLED = 'Codex app-server startup was cancelled.'

/** An error that Codex answered or that its process ended with. */
export class CodexClientError extends Error {
  override name = 'CodexClientError'
  constructor(
    message: string,
    readonly code?: number,
  ) {
    super(message)
  }
}

/** Why a run can't begin, in a sentence for the user. */
export class CodexRefusal extends CodexClientError {
  override name = 'CodexRefusal'
}

export type CodexClientEvent = { type: 'message'; message: CodexMessage } | { type: 'error'; error: Error }
/** Answers true when it takes a request of the agent; one that nobody takes is refused at once. */
export type CodexListener = (event: CodexClientEvent) => boolean | undefined

interface PendingRequest {
  resolve(result: unknown): void
  reject(error: Error): void
  timer: NodeJS.Timeout
}

type FailureKind = 'process' | 'pipe' | 'protocol' | 'request-timeout' | 'authentication' | 'ignored-stop'

/**
 * The Codex program in its server mode, which all runs share. Messages are JSON, one a line. The client decides when
 * the process must be replaced: the user signed in anew, the model catalogue changed, or the process failed. Each start
 * is a generation, and what belongs to an earlier one no longer counts.
 */
export class CodexAppServerClient {
  args: string[]
  readonly #requestTimeoutMs: number
  readonly #environmentOverrides: Record<string, string>
  readonly #onClose: () => void
  #process: AgentProcess | undefined
  #closing = false
  #nextRequestId = 1
  readonly #listeners = new Set<CodexListener>()
  readonly #pending = new Map<RequestId, PendingRequest>()
  #ready: Promise<void> | undefined
  #stderr = ''
  #authFileRevision: string | null = null
  #programRevision: string | null = null
  #usesApiKey = false
  #activeRuns = 0
  #retiringForRouting = false
  #catalogOverrideExpired = false
  #catalogOverrideStale = false
  #generation = 0
  #hasCommands = false

  constructor(
    args: readonly string[],
    requestTimeoutMs = 30_000,
    environmentOverrides: Record<string, string> = {},
    onClose: () => void = () => {},
  ) {
    if (!Number.isFinite(requestTimeoutMs) || requestTimeoutMs <= 0) {
      throw new Error('Codex app-server request timeout must be positive.')
    }
    this.args = [...args]
    this.#requestTimeoutMs = requestTimeoutMs
    this.#environmentOverrides = environmentOverrides
    this.#onClose = onClose
  }

  get generation(): number {
    return this.#generation
  }
  /** New work goes to another client; this one ends with the runs that hold it. */
  get routingRetired(): boolean {
    return this.#retiringForRouting
  }
  /** The catalogue belongs to an account that the user has left. */
  get catalogOverrideExpired(): boolean {
    return this.#catalogOverrideExpired
  }
  /** Signed in with a key and not with an account. */
  get usesApiKey(): boolean {
    return this.#usesApiKey
  }
  get diagnosticId(): string | undefined {
    return this.#process?.diagnosticId
  }

  start(): Promise<void> {
    if (this.#ready) return this.#ready
    if (this.#retiringForRouting) return Promise.reject(new CodexRefusal(DRAINING))
    this.#closing = false
    this.#generation += 1
    this.#stderr = ''
    const generation = this.#generation
    const ready = this.#launch(generation).catch(error => {
      if (this.#generation === generation) {
        this.#ready = undefined
        this.close()
      }
      throw error
    })
    this.#ready = ready
    return ready
  }

  /** An answer has left something running, such as a server. It would end with the process, and nobody asked for that. */
  keepCommands(generation: number): void {
    if (this.isGenerationActive(generation)) this.#hasCommands = true
  }

  /** The next moment without a run restarts the process with them. */
  applyCatalogOverrideArgs(overrideArgs: readonly string[]): void {
    this.args = [...withoutCatalogOverride(this.args), ...overrideArgs]
    this.#catalogOverrideExpired = false
    this.#catalogOverrideStale = true
  }

  /** Admits one run and answers its release. */
  async acquireRun(): Promise<() => void> {
    const { environment, executable } = await this.#program()
    if (this.#retiringForRouting) throw new CodexRefusal(DRAINING)
    const revision = signInRevision(environment)
    const known = this.#authFileRevision
    if (revision !== null && known !== null && revision !== known && this.#process?.isRunning) {
      if (this.#activeRuns > 0) {
        throw new CodexRefusal(
          'Codex sign-in changed. Wait for other Codex runs to finish or stop them, then try again.',
        )
      }
      this.#catalogOverrideExpired = true
      this.close()
    }
    if (this.#isOutdated(executable) && this.#activeRuns === 0 && !this.#hasCommands) {
      this.#catalogOverrideStale = false
      this.close()
    }
    this.#activeRuns += 1
    let held = true
    const release = () => {
      if (!held) return
      held = false
      this.#activeRuns -= 1
      this.closeIfDrained()
    }
    try {
      await this.start()
    } catch (error) {
      release()
      throw error
    }
    return release
  }

  /** Whether a newer Codex would take over by now, if that didn't end what an answer has left running. */
  async makesWay(): Promise<boolean> {
    if (!this.#hasCommands || this.#activeRuns > 0) return false
    const { executable } = await this.#program()
    return this.#hasCommands && this.#activeRuns === 0 && this.#isOutdated(executable)
  }

  #isOutdated(executable: string): boolean {
    if (!this.#process?.isRunning) return false
    return this.#catalogOverrideStale || fileRevision(executable) !== this.#programRevision
  }

  closeIfDrained(): void {
    if (this.#retiringForRouting && this.#activeRuns === 0 && this.#pending.size === 0) this.close()
  }

  /**
   * `fatalOnTimeout: false` is for questions whose answer can be missed; else silence means a broken process. With a
   * `generation` only that process is asked: a new one would begin something that nobody follows.
   */
  async request<Result>(
    method: string,
    params: unknown,
    options: { timeoutMs?: number; fatalOnTimeout?: boolean; generation?: number } = {},
  ): Promise<Result> {
    if (options.generation !== undefined && !this.isGenerationActive(options.generation)) {
      throw new CodexClientError(INACTIVE_GENERATION)
    }
    const started = this.start()
    const generation = this.#generation
    await started
    if (generation !== this.#generation) throw new CodexClientError(INACTIVE_GENERATION)
    return this.#send<Result>(method, params, options)
  }

  notify(method: string, params: unknown = {}): void {
    this.#write({ method, params })
  }

  respond(id: RequestId, result: unknown, generation: number): void {
    if (!this.isGenerationActive(generation)) throw new CodexClientError(INACTIVE_GENERATION)
    this.#write({ id, result })
  }

  subscribe(listener: CodexListener): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  close(): void {
    const stopped = this.#process
    this.#closing = true
    this.#process = undefined
    this.#ready = undefined
    this.#rejectPending(new CodexClientError(STOPPED))
    this.#onClose()
    void stopped?.stop('shutdown')
  }

  /** Ends a process that goes on with a turn which the user has stopped, and with it whatever else it does. */
  endDisobedient(generation: number): void {
    if (!this.isGenerationActive(generation)) return
    this.#failChild('ignored-stop', new CodexClientError('Codex did not stop when it was told to.'))
  }

  isGenerationActive(generation: number): boolean {
    return generation === this.#generation && this.#process?.isRunning === true
  }

  async #program(): Promise<{ executable: string; environment: Record<string, string> }> {
    const { executable, environment } = await findAgent('codex')
    return { executable, environment: { ...environment, ...this.#environmentOverrides } }
  }

  async #launch(generation: number): Promise<void> {
    const { executable, environment } = await this.#program()
    if (this.#closing || generation !== this.#generation) throw new CodexClientError(CANCELLED)

    const revision = signInRevision(environment)
    if (revision !== null && this.#authFileRevision !== null && revision !== this.#authFileRevision) {
      this.#catalogOverrideExpired = true
    }
    this.#authFileRevision = revision
    this.#programRevision = fileRevision(executable)
    this.#usesApiKey = isSignedInByKey(environment)
    this.#catalogOverrideStale = false
    this.#hasCommands = false
    const args = this.#catalogOverrideExpired ? withoutCatalogOverride(this.args) : this.args
    const started = new Process({ role: 'codex-server', executable, args, environment, generation })
    this.#process = started
    this.#listen(started)
    await started.spawned()
    await this.#send('initialize', {
      capabilities: { experimentalApi: true, elicitation: { form: {} }, requestAttestation: false },
      clientInfo: { name: 'corvana', title: 'corvana', version: '0.1.0' },
    })
    if (this.#process !== started) throw new CodexClientError(CANCELLED)
    this.notify('initialized')
  }

  #listen(started: AgentProcess): void {
    const { child } = started
    const isCurrent = () => this.#process === started
    const fail = (kind: FailureKind, error: Error) => {
      if (isCurrent()) this.#failChild(kind, error)
    }
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      if (isCurrent()) this.#stderr = (this.#stderr + text).slice(-STDERR_TAIL)
    })
    child.stdin.on('error', error => fail('pipe', error))
    readJsonLines(
      child.stdout,
      message => {
        if (!isCurrent()) return
        this.#handleMessage((message ?? {}) as CodexMessage)
        this.closeIfDrained()
      },
      error => fail('protocol', error),
    )
    child.on('error', error => fail('process', error))
    // Once its pipes are closed too: the last words on the error pipe may come after the exit.
    child.on('close', (code, signal) => {
      const ending = `Codex app-server exited with code ${code ?? 'unknown'}${signal ? ` (${signal})` : ''}.`
      const text = this.#stderr.trim() || ending
      fail('process', new CodexClientError(`${text} Diagnostic ID: ${started.diagnosticId}.`))
    })
    child.stdout.on('close', () => {
      // Usually the process has ended, which says more and is reported in the same moment.
      setTimeout(() => {
        const text = this.#stderr.trim() || 'Codex app-server output stream closed.'
        fail('protocol', new CodexClientError(text))
      }, STDOUT_CLOSE_GRACE_MS)
    })
  }

  #send<Result>(
    method: string,
    params: unknown,
    { timeoutMs = this.#requestTimeoutMs, fatalOnTimeout = true } = {},
  ): Promise<Result> {
    const id = this.#nextRequestId
    this.#nextRequestId += 1
    if (!this.#process?.isRunning) return Promise.reject(new CodexClientError(NOT_RUNNING))
    return new Promise<Result>((resolve, reject) => {
      const timer = setTimeout(() => {
        const error = new CodexClientError(
          `Codex app-server request timed out after ${timeoutMs}ms: ${method}`,
        )
        if (!fatalOnTimeout || this.#retiringForRouting) {
          this.#pending.delete(id)
          reject(error)
          this.closeIfDrained()
        } else {
          this.#failChild('request-timeout', error)
        }
      }, timeoutMs)
      this.#pending.set(id, { resolve: resolve as (result: unknown) => void, reject, timer })
      try {
        this.#write({ id, method, params })
      } catch (error) {
        clearTimeout(timer)
        this.#pending.delete(id)
        reject(error)
      }
    })
  }

  #write(message: object): void {
    if (!this.#process?.isRunning) throw new CodexClientError(NOT_RUNNING)
    this.#process.child.stdin.write(`${JSON.stringify(message)}\n`)
  }

  #handleMessage(message: CodexMessage): void {
    if (message.method === undefined && (message.id === undefined || !this.#pending.has(message.id))) return
    const texts = errorTexts(message)
    const signedOut = texts.find(text => text.includes(SIGNED_IN_ELSEWHERE))
    if (signedOut !== undefined) {
      this.#catalogOverrideExpired = true
      this.#failChild('authentication', new CodexClientError(signedOut))
      return
    }
    const routingFailed = texts.some(text => text.includes(ROUTING_TIMEOUT))
    if (routingFailed) this.#retireForRouting()
    const delivered = routingFailed ? withRoutingFailure(message) : message
    if (delivered) this.#dispatch(delivered)
  }

  #dispatch(message: CodexMessage): void {
    if (message.method !== undefined) {
      const taken = this.#emit({ type: 'message', message })
      if (message.id !== undefined && !taken) {
        // Without an answer the agent's turn would wait for ever.
        const error = { code: -32601, message: `Corvana does not answer ${message.method}.` }
        this.#write({ id: message.id, error })
      }
      return
    }
    const id = message.id as RequestId
    const pending = this.#pending.get(id)
    if (!pending) return
    this.#pending.delete(id)
    clearTimeout(pending.timer)
    const { error, result } = message
    if (!error) pending.resolve(result)
    else {
      const code = typeof error.code === 'number' ? error.code : undefined
      pending.reject(new CodexClientError(error.message || `Codex request ${id} failed.`, code))
    }
  }

  #emit(event: CodexClientEvent): boolean {
    let taken = false
    for (const listener of [...this.#listeners]) {
      try {
        taken = listener(event) === true || taken
      } catch (error) {
        console.error('Codex app-server subscriber failed.', error)
      }
    }
    return taken
  }

  #retireForRouting(): void {
    if (this.#retiringForRouting) return
    this.#retiringForRouting = true
    const details = { generation: this.#generation, failureKind: 'workspace-routing' }
    this.#process?.log('routing-drain', details)
  }

  #failChild(kind: FailureKind, error: Error): void {
    const failed = this.#process
    if (!failed) return
    this.#process = undefined
    this.#ready = undefined
    failed.log('transport-failure', { generation: this.#generation, failureKind: kind })
    void failed.stop('failure')
    this.#rejectPending(error)
    this.#emit({ type: 'error', error })
  }

  #rejectPending(error: Error): void {
    const pending = [...this.#pending.values()]
    this.#pending.clear()
    for (const { reject, timer } of pending) {
      clearTimeout(timer)
      reject(error)
    }
  }
}

/** The arguments before the pair that names the model catalogue. */
function withoutCatalogOverride(args: readonly string[]): string[] {
  const value = args.findIndex(arg => arg.startsWith('model_catalog_json='))
  return value < 1 ? [...args] : [...args.slice(0, value - 1), ...args.slice(value + 1)]
}

interface MessageParams {
  threadId?: string
  error?: CodexMessage['error']
  turn?: { error?: CodexMessage['error'] | null }
}

function errorTexts(message: CodexMessage): string[] {
  const params = message.params as MessageParams | undefined
  const error =
    message.method === undefined
      ? message.error
      : message.method === 'error'
        ? params?.error
        : message.method === 'turn/completed'
          ? params?.turn?.error
          : undefined
  return [error?.message, error?.additionalDetails].filter(text => typeof text === 'string')
}

/** The same message with a text that tells the user what to do; nothing for one that belongs to no thread. */
function withRoutingFailure(message: CodexMessage): CodexMessage | undefined {
  if (message.method === undefined) {
    return { ...message, error: { ...message.error, message: ROUTING_FAILURE } }
  }
  const params = message.params as MessageParams
  if (!params.threadId) return undefined
  if (message.method === 'error') {
    const error = { ...params.error, message: ROUTING_FAILURE }
    return { ...message, params: { ...params, error, willRetry: false } }
  }
  const turn = { ...params.turn, error: { ...params.turn?.error, message: ROUTING_FAILURE } }
  return { ...message, params: { ...params, turn } }
}
