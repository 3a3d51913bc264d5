import { createHash } from 'node:crypto'
import type { AgentRunEvent, RunMessage, SteerResult } from '../../../../shared/agent-tools/agent-run.ts'
import { toolsForSurface } from '../../../../shared/agent-tools/index.ts'
import { attachedFilesNote, promptWithHistory } from '../conversation-prompt.ts'
import { deferred } from '../deferred.ts'
import type { DriverRunRequest, DriverSteerRequest, ResolvedAttachments } from '../driver.ts'
import { EventQueue } from '../event-queue.ts'
import { folderWithoutProject } from '../folder-without-project.ts'
import { learnFromMessages } from '../memory-learning.ts'
import {
  deleteSessionRecord,
  digestHistory,
  readSessionRecord,
  type SessionKey,
  writeSessionRecord,
} from '../session-index.ts'
import { buildCodexSystemPrompt } from '../system-prompt.ts'
import { ToolBridge } from '../tool-bridge.ts'
import { closeUserInputs } from '../user-input-broker.ts'
import { answerCodexRequest } from './answers.ts'
import type { CodexAppServerClient, CodexClientEvent } from './app-server-client.ts'
import { askCodexBriefly } from './brief-question.ts'
import { CodexEventAdapter } from './event-adapter.ts'
import type {
  BackgroundTerminal,
  CodexError,
  CodexMessage,
  CodexNotification,
  CodexRequest,
  CodexTurn,
  CodexUserInput,
  DynamicToolSpec,
  ThreadResponse,
} from './protocol.ts'
import { failureEvent, isSessionRefusal, leavesSessionUsable } from './run-failure.ts'
import { codexClient } from './shared-client.ts'

/** Codex takes no longer text in one message. */
const MAX_INPUT_LENGTH = 1_048_576
/** How long a turn may go on after the user has stopped it. */
const INTERRUPT_LIMIT_MS = 10_000
const COMMAND_LIMIT_MS = 3000
/** Raised when sessions of before can't be continued by this code. */
const SESSION_VERSION = 1

/**
 * Everything is allowed, because the user gave full access. `never` would be simpler, but makes Codex refuse its tool
 * servers' questions by itself.
 */
export const APPROVAL_POLICY = {
  granular: {
    sandbox_approval: false,
    rules: false,
    skill_approval: false,
    request_permissions: false,
    mcp_elicitations: true,
  },
}

const activeRuns = new Map<string, CodexRun>()

export function streamCodexRun(request: DriverRunRequest): AsyncIterable<AgentRunEvent> {
  const run = new CodexRun(request)
  activeRuns.set(request.runId, run)
  void run.play().finally(() => activeRuns.delete(request.runId))
  return run.events
}

export async function steerCodexRun(request: DriverSteerRequest): Promise<SteerResult> {
  return (await activeRuns.get(request.runId)?.steer(request)) ?? { accepted: false, fallback: 'new-run' }
}

interface OpenThread {
  id: string
  resumed: boolean
}

/** One turn of a conversation, from the opened thread to its end. */
class CodexRun {
  readonly events = new EventQueue<AgentRunEvent>()
  readonly #request: DriverRunRequest
  readonly #adapter: CodexEventAdapter
  readonly #bridge: ToolBridge
  readonly #steered: RunMessage[] = []
  #client: CodexAppServerClient | undefined
  #generation = 0
  #threadId: string | undefined
  /** The turn's id, or nothing when the run ended before there was one. */
  readonly #turnStarted = deferred<string | undefined>()
  readonly #turnEnded = deferred<CodexTurn>()
  /** The commands that this turn has begun. Some go on after it. */
  readonly #commands = new Set<string>()
  /** A short turn can be over before the answer to its start names it. */
  readonly #endedTurns: CodexTurn[] = []

  constructor(request: DriverRunRequest) {
    this.#request = request
    this.#adapter = new CodexEventAdapter(request.model ?? request.providerDefaultModel)
    const { runId, policy, toolSurface, toolHost, signal } = request
    const emit = (event: AgentRunEvent) => this.#emit(event)
    this.#bridge = new ToolBridge({ runId, policy, toolSurface, toolHost, signal, emit })
    // Nobody may be waiting for it when the process ends.
    this.#turnEnded.promise.catch(() => {})
  }

  async play(): Promise<void> {
    let release = () => {}
    let unsubscribe = () => {}
    try {
      const client = await codexClient()
      release = await client.acquireRun()
      this.#client = client
      this.#generation = client.generation
      unsubscribe = client.subscribe(event => this.#hear(event))
      if (!this.#request.signal.aborted) this.#finish(await this.#runTurn())
    } catch (error) {
      if (!this.#request.signal.aborted) this.#end(failureEvent(error))
    } finally {
      this.#turnStarted.resolve(undefined)
      this.#closeQuestions()
      unsubscribe()
      release()
      this.events.end()
    }
  }

  async steer({ message, ...attachments }: DriverSteerRequest): Promise<SteerResult> {
    const turnId = await this.#turnStarted.promise
    if (!turnId) return { accepted: false, fallback: 'new-run' }
    const input = userInput(message.content, attachments)
    const params = { threadId: this.#threadId, expectedTurnId: turnId, input }
    try {
      await this.#ask('turn/steer', params, { fatalOnTimeout: false })
    } catch {
      // The turn ended in the meantime, or is of a kind that takes no messages.
      return { accepted: false, fallback: 'new-run' }
    }
    this.#steered.push(message)
    this.#adapter.startSteeredMessage()
    return { accepted: true }
  }

  /** Asks the process that the run began with. */
  async #ask<Result>(
    method: string,
    params: unknown,
    options: { fatalOnTimeout?: boolean; timeoutMs?: number } = {},
  ): Promise<Result> {
    if (!this.#client) throw new Error('The run has no Codex process.')
    return this.#client.request<Result>(method, params, { ...options, generation: this.#generation })
  }

  async #runTurn(): Promise<CodexTurn> {
    const { messages, model, policy, providerDefaultModel, reasoningEffort, signal } = this.#request
    const thread = await this.#openThread()
    this.#threadId = thread.id
    this.#emit({
      type: 'run-started',
      startedAt: Date.now(),
      sessionStart: thread.resumed ? 'resumed' : 'created',
    })
    if (signal.aborted) return { id: '', status: 'interrupted' }

    const note = attachedFilesNote(this.#request)
    const text = thread.resumed
      ? (messages.at(-1)?.content ?? '')
      : promptWithHistory(messages, MAX_INPUT_LENGTH - note.length)
    const { turn } = await this.#ask<{ turn: CodexTurn }>('turn/start', {
      threadId: thread.id,
      input: userInput(text, this.#request),
      model: model ?? providerDefaultModel,
      effort: reasoningEffort,
      ...(policy.nativeRuntime === 'full-access' && { sandboxPolicy: { type: 'dangerFullAccess' } }),
      summary: 'auto',
    })
    this.#adapter.turnId = turn.id
    this.#turnStarted.resolve(turn.id)
    this.#noteEnd(...this.#endedTurns)
    this.#emit({ type: 'turn-started', startedAt: Date.now() })
    const interrupt = () => this.#interrupt(thread.id, turn.id)
    if (signal.aborted) interrupt()
    else signal.addEventListener('abort', interrupt, { once: true })
    const ended = await this.#turnEnded.promise
    signal.removeEventListener('abort', interrupt)
    if (signal.aborted) await this.#endCommands(thread.id)
    if (leavesSessionUsable(ended)) await this.#remember(thread.id)
    return ended
  }

  /** The conversation's own thread when it still fits, else a new one that is told the history. */
  async #openThread(): Promise<OpenThread> {
    const { messages, model, policy, providerDefaultModel, session, toolHost, toolSurface, workspacePath } =
      this.#request
    const hasFullAccess = policy.nativeRuntime === 'full-access'
    const key = this.#sessionKey()
    if (key && session?.reset) await deleteSessionRecord(key)
    const [cwd, developerInstructions, record] = await Promise.all([
      workspacePath ?? folderWithoutProject(),
      buildCodexSystemPrompt(this.#request),
      key && readSessionRecord(key),
    ])
    const settings = {
      approvalPolicy: APPROVAL_POLICY,
      cwd,
      developerInstructions,
      model: model ?? providerDefaultModel,
      // Each turn gets its access. Codex would trust a folder for good in which a thread starts that may write, and then
      // start whatever commands the folder's own settings name.
      sandbox: 'read-only',
    }
    const history = digestHistory(messages.slice(0, -1))
    const fits =
      record?.fingerprint === this.#fingerprint() &&
      record.toolSet === this.#toolSet() &&
      record.historyDigest === history.historyDigest &&
      record.historyLength === history.historyLength
    if (record && fits) {
      try {
        const threadId = record.providerSessionId
        const params = { ...settings, threadId, excludeTurns: true }
        const { thread } = await this.#ask<ThreadResponse>('thread/resume', params)
        return { id: thread.id, resumed: true }
      } catch (error) {
        if (!isSessionRefusal(error) || this.#client?.routingRetired) throw error
      }
    }
    const { thread } = await this.#ask<ThreadResponse>('thread/start', {
      ...settings,
      dynamicTools: dynamicTools(toolSurface, toolHost),
      ...(!hasFullAccess && { environments: [] }),
    })
    return { id: thread.id, resumed: false }
  }

  /** None for a run without native tools: only a new thread can be told to leave them out. */
  #sessionKey(): SessionKey | undefined {
    const { policy, session, workspacePath } = this.#request
    return session && workspacePath && policy.nativeRuntime === 'full-access'
      ? { workspacePath, driverId: 'codex', conversationId: session.id }
      : undefined
  }

  #fingerprint(): string {
    const { policy, workspacePath } = this.#request
    return digestOf([SESSION_VERSION, policy.nativeRuntime, workspacePath])
  }

  /** Codex fixes a thread's tools when it starts, also for every later resume. */
  #toolSet(): string {
    return digestOf(dynamicTools(this.#request.toolSurface, this.#request.toolHost))
  }

  async #remember(threadId: string): Promise<void> {
    const key = this.#sessionKey()
    if (!key) return
    try {
      await writeSessionRecord(key, {
        providerSessionId: threadId,
        fingerprint: this.#fingerprint(),
        toolSet: this.#toolSet(),
        ...digestHistory([...this.#request.messages, ...this.#steered]),
      })
    } catch (error) {
      // The next message starts a new thread with the history.
      console.warn('The Codex session could not be recorded:', error)
    }
  }

  #interrupt(threadId: string, turnId: string): void {
    closeUserInputs(this.#request.runId)
    this.#ask('turn/interrupt', { threadId, turnId }, { fatalOnTimeout: false }).catch(() => {
      // The turn has just ended, or the process has.
    })
    const limit = setTimeout(() => this.#client?.endDisobedient(this.#generation), INTERRUPT_LIMIT_MS)
    const obeyed = () => clearTimeout(limit)
    this.#turnEnded.promise.then(obeyed, obeyed)
  }

  /**
   * An interrupted turn leaves its commands running, where nobody sees them. Servers that earlier answers have started
   * stay, so each is ended by its name.
   */
  async #endCommands(threadId: string): Promise<void> {
    if (this.#commands.size === 0) return
    const ask = <Result>(method: string, params: object) =>
      this.#ask<Result>(
        method,
        { threadId, ...params },
        { fatalOnTimeout: false, timeoutMs: COMMAND_LIMIT_MS },
      )
    try {
      const { data } = await ask<{ data: BackgroundTerminal[] }>('thread/backgroundTerminals/list', {})
      const own = data.filter(({ itemId }) => this.#commands.has(itemId))
      const end = ({ processId }: BackgroundTerminal) =>
        ask('thread/backgroundTerminals/terminate', { processId })
      await Promise.all(own.map(end))
    } catch (error) {
      // Older versions can only end all of them.
      console.warn('The commands of a stopped Codex turn could not be ended:', error)
    }
  }

  #hear(event: CodexClientEvent): boolean {
    if (event.type === 'error') {
      this.#turnEnded.reject(event.error)
      return false
    }
    const { message } = event
    const threadId = (message.params as { threadId?: string } | undefined)?.threadId
    if (message.id !== undefined) return threadId === this.#threadId && this.#answer(message)
    // Limits are told for the account, everything else for a thread.
    if (threadId !== undefined && threadId !== this.#threadId) return false
    const notification = message as CodexNotification
    // The answer to `turn/start` came before, but whoever waits for it runs later than this.
    if (notification.method === 'turn/started') this.#adapter.turnId ??= notification.params.turn.id
    if (notification.method === 'item/started' && notification.params.item.type === 'commandExecution')
      this.#commands.add(notification.params.item.id)
    for (const one of this.#adapter.take(notification)) this.#emit(one)
    if (notification.method === 'turn/completed') this.#noteEnd(notification.params.turn)
    return false
  }

  /** A thread may still report the end of the turn before, which was interrupted. */
  #noteEnd(...turns: CodexTurn[]): void {
    const { turnId } = this.#adapter
    if (turnId === undefined) this.#endedTurns.push(...turns)
    const ended = turns.find(turn => turn.id === turnId)
    if (ended) this.#turnEnded.resolve(ended)
  }

  #answer(message: CodexMessage): boolean {
    const request = message as CodexRequest
    const answer = answerCodexRequest(request, {
      request: this.#request,
      bridge: this.#bridge,
      emit: event => this.#emit(event),
    })
    if (!answer) return false
    void answer
      .then(result => this.#client?.respond(request.id, result, this.#generation))
      .catch(() => {
        // The process that asked is gone.
      })
    return true
  }

  #emit(event: AgentRunEvent): void {
    if (event.type === 'dynamic-tool-call') this.#adapter.noteToolCall()
    this.events.push(event)
  }

  #finish(turn: CodexTurn): void {
    if (this.#request.signal.aborted) return
    const error: CodexError = turn.error ?? { message: 'Codex ended the turn before it was complete.' }
    const completed = turn.status === 'completed'
    this.#end(
      completed
        ? { type: 'done' }
        : failureEvent(error, { usageLimit: this.#adapter.usageLimit, usesApiKey: this.#client?.usesApiKey }),
    )
    if (!completed) return
    const { messages, workspacePath } = this.#request
    const written = [...messages.slice(-1), ...this.#steered]
    if (workspacePath) void learnFromMessages(workspacePath, written, askCodexBriefly)
  }

  #end(event: AgentRunEvent): void {
    this.#closeQuestions()
    if (event.type === 'done') {
      const left = this.#adapter.leaveCommandsRunning()
      if (left.length > 0) this.#client?.keepCommands(this.#generation)
      for (const one of left) this.#emit(one)
    }
    for (const one of this.#adapter.drainOpenTools('The run ended before this tool call completed.')) {
      this.#emit(one)
    }
    this.#emit(event)
  }

  #closeQuestions(): void {
    this.#bridge.close()
    closeUserInputs(this.#request.runId)
  }
}

function userInput(text: string, attachments: ResolvedAttachments): CodexUserInput[] {
  const images = (attachments.imagePaths ?? []).map(path => ({ type: 'localImage', path }) as const)
  return [{ type: 'text', text: text + attachedFilesNote(attachments), text_elements: [] }, ...images]
}

function dynamicTools(...surface: Parameters<typeof toolsForSurface>): DynamicToolSpec[] {
  return toolsForSurface(...surface).map(({ name, description, inputSchema }) => ({
    type: 'function',
    name,
    description,
    inputSchema,
  }))
}

function digestOf(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url')
}
