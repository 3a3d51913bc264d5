/*
 * Turns the events of one run into product analytics. While the run goes on, the event handler
 * only updates counters and first-time marks, apart from tool calls and stored artifacts, which
 * are sent as they happen. The run stream calls `started` after admission, `observe` for each
 * event, `failed` on an exception and `ended` last. Whichever of these first brings an outcome
 * sends the closing event through one gate, and later outcomes are dropped. A separate function at
 * the end reports the state of the agents, once each per process.
 */
import type { AgentDriverId, DriverStatus } from '../../shared/agent-drivers.ts'
import type { AgentRunEvent, AgentRunRequest } from '../../shared/agent-tools/agent-run.ts'
import { errorKindOf } from '../../shared/error-kind.ts'
import type { AgentServices } from './drivers/services.ts'
import type { RunFailurePhase, RunObserver } from './run-stream.ts'

type Analytics = Pick<AgentServices, 'track' | 'setConfiguredDrivers'>

/** Counts and times of one run for product analytics. It never sends a word of what was written. */
export class RunTelemetry implements RunObserver {
  readonly #analytics: Analytics
  readonly #request: AgentRunRequest
  /**
   * The clock starts when the observer is built, which is before admission, so every duration
   * below includes the wait for admission and preparation.
   */
  readonly #begin = performance.now()
  /**
   * Tool calls that have started but not ended, by call id. Removing the entry on the first ending
   * is what keeps a call from being counted twice.
   */
  readonly #openTools = new Map<string, { name: string; begin: number }>()
  #reported = false
  #toolCalls = 0
  #toolErrors = 0
  #artifacts = 0
  #textLength = 0
  #hadReasoning = false
  #firstOutput: number | undefined
  #firstText: number | undefined
  #startup: number | undefined
  #sessionStart: string | undefined
  #costUsd: number | undefined
  #totalTokens: number | undefined

  constructor(request: AgentRunRequest, analytics: Analytics) {
    this.#request = request
    this.#analytics = analytics
  }

  started(): void {
    const { messages, session, toolSurface, imagePaths = [], imageAssetRefs = [] } = this.#request
    // Only lengths and counts leave here, never the text. `session_resumed` needs earlier messages
    // as well as a session: three messages in a session that wasn't reset give true, a first
    // message gives false.
    this.#track('Agent Run Started', {
      ...this.#identity(),
      image_count: imagePaths.length + imageAssetRefs.length,
      message_count: messages.length,
      prompt_char_len: messages.at(-1)?.content.length ?? 0,
      session_resumed: session !== undefined && !session.reset && messages.length > 1,
      tool_surface: toolSurface,
    })
  }

  observe(event: AgentRunEvent): void {
    switch (event.type) {
      case 'run-started':
        // The first start fixes the startup time, whereas a later one may still replace the kind
        // of session start if it names one.
        this.#startup ??= this.#elapsed()
        this.#sessionStart = event.sessionStart ?? this.#sessionStart
        break
      case 'text-delta':
        this.#firstText ??= this.#elapsed()
        // Text is output too. With reasoning at 400 ms and text at 900 ms, first output stays 400
        // and first text is 900; if text comes first, both hold the same number.
        this.#firstOutput ??= this.#firstText
        this.#textLength += event.text.length
        break
      case 'reasoning-delta':
        this.#firstOutput ??= this.#elapsed()
        this.#hadReasoning = true
        break
      case 'tool-started':
        this.#firstOutput ??= this.#elapsed()
        this.#openTools.set(event.toolCallId, { name: event.toolName, begin: performance.now() })
        break
      case 'tool-completed':
        this.#finishTool(event.toolCallId, 'completed')
        break
      case 'tool-failed':
        this.#finishTool(event.toolCallId, 'failed')
        break
      case 'dynamic-tool-call':
        // The page that carries the call out reports it, with how it ended there.
        this.#firstOutput ??= this.#elapsed()
        // Counted here directly because the call gets no entry among the open tools.
        this.#toolCalls += 1
        break
      case 'artifact-ready':
        // The run stream passes this event on only after the file is stored, so a candidate that
        // failed to store isn't counted.
        this.#artifacts += 1
        this.#track('Content Created', {
          object_id: event.artifact.assetRef,
          object_kind: 'asset',
          origin: 'agent',
        })
        break
      case 'usage':
        // The latest usage replaces the one before and isn't added to it: 0.02 followed by 0.05 is
        // reported as 0.05.
        this.#costUsd = event.usage.costUsd
        this.#totalTokens = event.usage.totalTokens
        break
      case 'done':
        this.#report('Agent Run Finished', {
          artifact_count: this.#artifacts,
          had_reasoning: this.#hadReasoning,
          output_char_len: this.#textLength,
          ttfo_ms: this.#firstOutput,
          ttft_ms: this.#firstText,
        })
        break
      case 'error':
        // After an exception `failed` has already reported the run with its own error kind, and
        // this more general one is then ignored.
        this.#report('Agent Run Failed', { error_kind: 'provider-error', phase: 'streaming' })
        break
    }
  }

  failed(phase: RunFailurePhase, error: unknown): void {
    const failure = { error_kind: errorKindOf(error), phase }
    if (phase === 'admission') {
      // There was no run whose times and counts could be told.
      this.#reported = true
      // Goes past `#report` to leave out the times and counts; the flag set above keeps `ended`
      // from adding a stop for the same run.
      this.#track('Agent Run Failed', { ...this.#identity(), ...failure })
    } else {
      this.#report('Agent Run Failed', failure)
    }
  }

  ended(): void {
    // Must come before the report, so that cancelled calls are in its tool count.
    for (const toolCallId of [...this.#openTools.keys()]) this.#finishTool(toolCallId, 'cancelled')
    this.#report('Agent Run Stopped', { had_output: this.#firstOutput !== undefined })
  }

  #finishTool(toolCallId: string, status: 'completed' | 'failed' | 'cancelled'): void {
    const tool = this.#openTools.get(toolCallId)
    if (!tool) return
    this.#openTools.delete(toolCallId)
    this.#toolCalls += 1
    if (status === 'failed') this.#toolErrors += 1
    this.#track('Agent Tool Called', {
      driver_id: this.#request.driverId,
      duration_ms: Math.round(performance.now() - tool.begin),
      run_id: this.#request.runId,
      status,
      tool_name: tool.name,
      tool_surface: this.#request.toolSurface,
    })
  }

  /** A run ends once in the statistics, however many reasons it gives. */
  #report(event: string, properties: Record<string, unknown>): void {
    if (this.#reported) return
    this.#reported = true
    this.#track(event, {
      ...this.#identity(),
      duration_ms: this.#elapsed(),
      tool_call_count: this.#toolCalls,
      tool_error_count: this.#toolErrors,
      startup_ms: this.#startup,
      session_start: this.#sessionStart,
      cost_usd: this.#costUsd,
      total_tokens: this.#totalTokens,
      ...properties,
    })
  }

  #identity(): Record<string, unknown> {
    const { driverId, runId, session, model } = this.#request
    return { driver_id: driverId, run_id: runId, conversation_id: session?.id, model }
  }

  #elapsed(): number {
    return Math.round(performance.now() - this.#begin)
  }

  #track(event: string, properties: Record<string, unknown>): void {
    // Drops what was never measured but keeps 0 and false: an undefined `ttft_ms` disappears,
    // while a `tool_call_count` of 0 is sent.
    const known = Object.entries(properties).filter(([, value]) => value !== undefined)
    this.#analytics.track(event, Object.fromEntries(known))
  }
}

/**
 * Lives as long as the process and is shared by all calls, so a status that changes later isn't
 * reported again.
 */
const reportedDrivers = new Set<AgentDriverId>()

/** Each agent's state is worth one event a start of the application; later ones only update what is configured. */
export function reportDriverStatuses(statuses: readonly DriverStatus[], analytics: Analytics): void {
  analytics.setConfiguredDrivers(statuses.filter(status => status.isConfigured).map(({ id }) => id))
  for (const { id, isConfigured, credentialSource, configurationError } of statuses) {
    if (reportedDrivers.has(id)) continue
    reportedDrivers.add(id)
    analytics.track('Agent Driver Status Reported', {
      driver_id: id,
      is_configured: isConfigured,
      ...(credentialSource && { credential_source: credentialSource }),
      ...(configurationError && { configuration_error: configurationError }),
    })
  }
}
