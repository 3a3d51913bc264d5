import { appendFile, mkdir } from 'node:fs/promises'
import path from 'node:path'
import type { AgentRunEvent, AgentRunRequest } from '../../shared/agent-tools/agent-run.ts'
import { redactSensitiveText, sanitizeToolValue } from '../../shared/agent-tools/redaction.ts'
import { errorKindOf } from '../../shared/error-kind.ts'
import type { RunFailurePhase, RunObserver } from './run-stream.ts'

/** The developer's folder for traces; none in normal use. */
export function traceDirectory(): string | undefined {
  return process.env.CORVANA_TRACE_DIR?.trim() || undefined
}

/** Writes what happened in one run, line by line and without secrets, into a file named after the run. */
export class RunTrace implements RunObserver {
  readonly #file: string
  readonly #request: AgentRunRequest
  #writing: Promise<unknown>
  /** Streamed text is written in one piece: a secret that arrives in two halves matches no pattern. */
  #text: { type: 'text-delta' | 'reasoning-delta'; text: string } | undefined

  constructor(request: AgentRunRequest, directory: string) {
    this.#request = request
    this.#file = path.join(directory, `${request.runId}.ndjson`)
    this.#writing = mkdir(directory, { recursive: true, mode: 0o700 })
  }

  started(): void {
    const { driverId, model, promptProfile, reasoningEffort, session, toolHost, toolSurface } = this.#request
    const messages = this.#request.messages.map(({ role, content }) => ({
      role,
      content: redactSensitiveText(content),
    }))
    this.#write('request', {
      driverId,
      model,
      promptProfile,
      reasoningEffort,
      session,
      toolHost,
      toolSurface,
      messages,
    })
  }

  observe(event: AgentRunEvent): void {
    if (event.type === 'text-delta' || event.type === 'reasoning-delta') {
      if (this.#text?.type !== event.type) this.#flushText()
      this.#text ??= { type: event.type, text: '' }
      this.#text.text += event.text
      return
    }
    this.#flushText()
    // The file's content would fill the trace and says nothing about the run.
    const { type, ...fields } = event.type === 'artifact-candidate' ? withoutContent(event) : event
    const clean = Object.entries(fields).map(([key, value]) => [key, sanitizeToolValue(value)])
    this.#write(type, Object.fromEntries(clean))
  }

  failed(phase: RunFailurePhase, error: unknown): void {
    const message = error instanceof Error ? redactSensitiveText(error.message) : undefined
    this.#write('failure', { phase, errorKind: errorKindOf(error), message })
  }

  ended(): void {
    this.#flushText()
    this.#write('end', {})
  }

  #flushText(): void {
    if (!this.#text) return
    this.#write(this.#text.type, { text: redactSensitiveText(this.#text.text) })
    this.#text = undefined
  }

  #write(type: string, fields: Record<string, unknown>): void {
    const line = `${JSON.stringify({ at: new Date().toISOString(), type, ...fields })}\n`
    this.#writing = this.#writing
      .then(() => appendFile(this.#file, line, { mode: 0o600 }))
      .catch(() => {
        // A trace that can't be written must not disturb the run that it follows.
      })
  }
}

function withoutContent(event: Extract<AgentRunEvent, { type: 'artifact-candidate' }>): AgentRunEvent {
  const { source: _source, ...artifact } = event.artifact
  return { ...event, artifact: artifact as typeof event.artifact }
}
