import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentRunEvent, AgentRunRequest, ArtifactCandidate } from '../../shared/agent-tools/agent-run.ts'
import type { MessageArtifact } from '../../shared/conversation.ts'
import { UserError } from '../base/user-error.ts'
import type { AgentDriver, DriverRunRequest } from './drivers/driver.ts'
import type { ConversationTurns, RunAdmission, TurnClaim } from './run-admission.ts'
import { RunReader } from './run-reader.ts'
import { UsageMeter, type UsageRecord, type UsageStatus } from './usage-log.ts'

/** How long a stopped or finished driver may take to tidy up before it is given up. */
export const DRIVER_SHUTDOWN_LIMIT_MS = 30_000

export type RunFailurePhase = 'admission' | 'startup' | 'streaming'

/** Follows a run for telemetry and traces. It sees every event and changes none. */
export interface RunObserver {
  started(): void
  observe(event: AgentRunEvent): void
  failed(phase: RunFailurePhase, error: unknown): void
  /** Called once, last. */
  ended(): void
}

/** What the request becomes once its workspace and attachments are resolved. */
export type ResolvedRun = Omit<DriverRunRequest, 'signal'>

export interface RunStreamServices {
  admission: RunAdmission
  turns: ConversationTurns
  driver(id: AgentDriverId): AgentDriver
  otherDrivers(id: AgentDriverId): AgentDriver[]
  observers(request: AgentRunRequest): RunObserver[]
  /** Checks the workspace and resolves the attachments; rejects with the sentence for the user. */
  resolve(request: AgentRunRequest): Promise<ResolvedRun>
  storeArtifact(artifact: ArtifactCandidate, workspacePath: string | undefined): Promise<MessageArtifact>
  recordUsage(record: UsageRecord): Promise<void>
  /** Logs an unexpected failure and answers its diagnostic id. */
  reportFailure(driverId: AgentDriverId, error: unknown): Promise<string>
  /** Ends what still waits for the page: its tool calls and questions. */
  closeRun(runId: string): void
}

/**
 * One run from admission to its last event. The page gets the driver's events, then exactly one `done` or `error`,
 * unless it stopped the run itself. Nothing is claimed before the first event is asked for, so a stream that is never
 * read holds nothing.
 */
export async function* streamAgentRun(
  request: AgentRunRequest,
  signal: AbortSignal | undefined,
  services: RunStreamServices,
): AsyncGenerator<AgentRunEvent, void> {
  const run = new RunInProgress(request, services)
  run.admit()
  const stop = () => run.stop()
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop, { once: true, signal: run.signal })

  const openArtifacts = new Set<string>()
  const failOpenArtifacts = (): AgentRunEvent[] =>
    [...openArtifacts].map(artifactId => ({
      type: 'artifact-failed',
      artifactId,
      errorText: 'The Agent turn ended before media generation completed.',
    }))

  try {
    const resolved = await run.prepare()
    if (run.signal.aborted) return
    const { driverId } = request
    try {
      const reader = run.read(services.driver(driverId).stream({ ...resolved, signal: run.signal }))
      for (let event = await reader.next(); event; event = await reader.next()) {
        if (event.type === 'artifact-ready') {
          yield run.fail('Agent Driver emitted an unsupported artifact event.')
          return
        }
        run.observe(event)
        switch (event.type) {
          case 'done':
            yield* failOpenArtifacts()
            run.finish('completed')
            yield event
            return
          case 'error':
            run.finish('failed')
            yield event
            return
          case 'artifact-candidate': {
            openArtifacts.delete(event.artifact.id)
            const stored = await storeArtifact(event.artifact, resolved.workspacePath, services)
            if (run.signal.aborted) return
            run.observe(stored)
            yield stored
            break
          }
          case 'artifact-started':
            openArtifacts.add(event.artifactId)
            yield event
            break
          case 'artifact-failed':
            openArtifacts.delete(event.artifactId)
            yield event
            break
          default:
            yield event
        }
      }
      if (run.signal.aborted) return
      yield* failOpenArtifacts()
      yield run.fail('Agent stream ended early')
    } catch (error) {
      if (run.signal.aborted) return
      run.reportFailure('streaming', error)
      const diagnosticId = await services.reportFailure(driverId, error)
      yield run.fail(`Agent stream failed unexpectedly. Diagnostic ID: ${diagnosticId}.`)
    }
  } finally {
    run.finish('interrupted')
  }
}

async function storeArtifact(
  candidate: ArtifactCandidate,
  workspacePath: string | undefined,
  services: RunStreamServices,
): Promise<AgentRunEvent> {
  try {
    return { type: 'artifact-ready', artifact: await services.storeArtifact(candidate, workspacePath) }
  } catch (error) {
    const errorText =
      error instanceof UserError ? error.message : 'The file could not be stored in the project.'
    return { type: 'artifact-failed', artifactId: candidate.id, errorText }
  }
}

/** What a run holds while it goes on: its place among the others, its conversation's turn, its driver. */
class RunInProgress {
  readonly #request: AgentRunRequest
  readonly #services: RunStreamServices
  readonly #observers: RunObserver[]
  readonly #meter = new UsageMeter()
  readonly #stopped = new AbortController()
  #releaseAdmission = () => {}
  #turn: TurnClaim | undefined
  #workspacePath: string | undefined
  #reader: RunReader | undefined
  /** The other agents forget what they know of the conversation. */
  #released: Promise<unknown> = Promise.resolve()
  #over = false

  constructor(request: AgentRunRequest, services: RunStreamServices) {
    this.#request = request
    this.#services = services
    this.#observers = services.observers(request)
  }

  /** Aborts when the run is stopped, and at the latest when it is over. */
  get signal(): AbortSignal {
    return this.#stopped.signal
  }

  admit(): void {
    try {
      this.#releaseAdmission = this.#services.admission.admit(this.#request)
    } catch (error) {
      this.reportFailure('admission', error)
      this.#endObservers()
      throw error
    }
    for (const observer of this.#observers) observer.started()
  }

  async prepare(): Promise<ResolvedRun> {
    const { driverId, session } = this.#request
    try {
      const resolved = await this.#services.resolve(this.#request)
      this.#workspacePath = resolved.workspacePath
      if (session && !this.signal.aborted) {
        const conversation = { sessionId: session.id, workspacePath: resolved.workspacePath }
        this.#turn = await this.#services.turns.claim(conversation)
        // The answer needn't wait: a session that lacks a message isn't gone on with in any case.
        const others = this.#services.otherDrivers(driverId)
        this.#released = Promise.all(others.map(async driver => driver.releaseSessionMappings(conversation)))
        this.#released.catch(error => this.reportFailure('startup', error))
      }
      return resolved
    } catch (error) {
      this.reportFailure('startup', error)
      throw error
    }
  }

  read(events: AsyncIterable<AgentRunEvent>): RunReader {
    this.#reader = new RunReader(events, this.signal)
    return this.#reader
  }

  observe(event: AgentRunEvent): void {
    if (event.type === 'usage') this.#meter.observe(event.usage)
    for (const observer of this.#observers) observer.observe(event)
  }

  /** Ends a run whose driver didn't, and answers the event that says so. */
  fail(errorText: string): AgentRunEvent {
    const event: AgentRunEvent = { type: 'error', errorText }
    this.observe(event)
    this.finish('failed')
    return event
  }

  reportFailure(phase: RunFailurePhase, error: unknown): void {
    for (const observer of this.#observers) observer.failed(phase, error)
  }

  stop(): void {
    // The user may write the next message in the same moment; it then waits for this turn instead of being refused.
    this.#turn?.markEnded()
    this.#stopped.abort()
  }

  /**
   * The page has its last event. The rest happens behind its back, because the driver may still have a session to
   * store, and the next message of the conversation waits for that.
   */
  finish(status: UsageStatus): void {
    if (this.#over) return
    this.#over = true
    this.#turn?.markEnded()
    if (status === 'interrupted') this.stop()
    else void this.#recordUsage(status)
    void this.#tidyUp(status).finally(() => {
      this.#turn?.release()
      this.#releaseAdmission()
    })
  }

  async #tidyUp(status: UsageStatus): Promise<void> {
    const { runId } = this.#request
    const observeUsage = (event: AgentRunEvent) => {
      if (event.type === 'usage') this.#meter.observe(event.usage)
    }
    const ended = await this.#reader?.drain(observeUsage, DRIVER_SHUTDOWN_LIMIT_MS)
    await this.#released.catch(() => undefined)
    if (ended === false) console.warn(`Agent run ${runId} did not end in time and was given up.`)
    this.#stopped.abort()
    this.#services.closeRun(runId)
    if (status === 'interrupted') await this.#recordUsage(status)
    this.#endObservers()
  }

  async #recordUsage(status: UsageStatus): Promise<void> {
    const { driverId, model, runId, session } = this.#request
    const run = { driverId, runId, conversationId: session?.id, model, workspacePath: this.#workspacePath }
    const record = this.#meter.take(run, status)
    if (record) await this.#services.recordUsage(record)
  }

  #endObservers(): void {
    for (const observer of this.#observers) observer.ended()
  }
}
