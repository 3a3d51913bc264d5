import { setTimeout as delay } from 'node:timers/promises'
import type { LanguageModelMiddleware } from 'ai'
import type { AgentRunEvent, ProviderRetryReason } from '../../../../shared/agent-tools/agent-run.ts'
import { UserError } from '../../../base/user-error.ts'

export const MAX_RETRIES = 3
const FIRST_DELAY_MS = 1000
/** Who would have to wait longer than this is told so instead. */
const LONGEST_DELAY_MS = 2 * 60 * 1000

/** What the library tells of a request that the service refused, or that never reached it. */
export interface ServiceError extends Error {
  statusCode?: number
  responseHeaders?: Record<string, string>
}

/** The status with which the service refused. An answer that breaks off has one, too, but not of a refusal. */
export function refusalStatus({ statusCode = 0 }: ServiceError): number | undefined {
  return statusCode >= 400 ? statusCode : undefined
}

type Answer = Awaited<ReturnType<NonNullable<LanguageModelMiddleware['wrapStream']>>>
type AnswerStream = Answer['stream']
type AnswerPart = AnswerStream extends ReadableStream<infer Part> ? Part : never

/** Comes before the first word, and would come again. */
const PREAMBLE: readonly AnswerPart['type'][] = [
  'raw',
  'reasoning-start',
  'response-metadata',
  'stream-start',
  'text-start',
]

/** Asks the service again when it may be busy, or can't be reached, as before a laptop that wakes has its network back. */
export async function withRetries<Answer>(
  signal: AbortSignal,
  emit: (event: AgentRunEvent) => void,
  ask: () => PromiseLike<Answer>,
): Promise<Answer> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await ask()
    } catch (error) {
      const retryDelayMs = attempt > MAX_RETRIES ? undefined : retryDelay(error as Error, attempt)
      if (retryDelayMs === undefined || signal.aborted) throw error
      const reason = retryReason(error as Error)
      emit({
        type: 'provider-retry',
        attempt,
        maxRetries: MAX_RETRIES,
        retryDelayMs,
        ...(reason && { reason }),
      })
      await delay(retryDelayMs, undefined, { signal })
    }
  }
}

/**
 * Asks the model again while it hasn't said a word, also when the connection breaks off. Afterwards nothing is asked twice,
 * because the user has read the answer and its tools have done their work.
 */
export function retryUntilFirstWord(
  signal: AbortSignal,
  emit: (event: AgentRunEvent) => void,
): LanguageModelMiddleware {
  return {
    specificationVersion: 'v3',
    wrapStream: ({ doStream }) =>
      withRetries(signal, emit, async () => {
        const answer = await doStream()
        return { ...answer, stream: await fromFirstWord(answer.stream) }
      }),
  }
}

/** The same stream, once its first word is there; fails when it ends or fails before that. */
async function fromFirstWord(stream: AnswerStream): Promise<AnswerStream> {
  const reader = stream.getReader()
  const read: AnswerPart[] = []
  for (let begun = false; !begun; ) {
    const { done, value } = await reader.read()
    if (done || isCutOff(value)) throw new Error('The model service ended its answer before the first word.')
    if (value.type === 'error') {
      void reader.cancel()
      throw asError(value.error)
    }
    read.push(value)
    begun = !PREAMBLE.includes(value.type)
  }
  return new ReadableStream<AnswerPart>({
    async pull(controller) {
      const known = read.shift()
      if (known) return controller.enqueue(known)
      const { done, value } = await reader.read()
      if (done) controller.close()
      else controller.enqueue(value)
    },
    cancel: reason => reader.cancel(reason),
  })
}

/** A connection that ends in order, but before the service has said why, ends an answer in the middle. */
function isCutOff(part: AnswerPart): boolean {
  return part.type === 'finish' && part.finishReason.raw === undefined
}

export function asError(error: unknown): Error {
  if (error instanceof Error) return error
  const { message } = (error ?? {}) as { message?: unknown }
  return new Error(typeof message === 'string' ? message : String(error))
}

function retryDelay(error: ServiceError, attempt: number): number | undefined {
  const { responseHeaders = {} } = error
  const status = refusalStatus(error)
  const isWorthIt =
    error instanceof UserError
      ? error.code === 'SERVICE_UNAVAILABLE'
      : status === undefined || status === 408 || status === 429 || status >= 500
  if (!isWorthIt) return undefined
  const told = waitingTime(responseHeaders['retry-after'])
  const delayMs = Math.max(told ?? 0, FIRST_DELAY_MS * 2 ** (attempt - 1))
  return delayMs <= LONGEST_DELAY_MS ? delayMs : undefined
}

/** Seconds, or the time at which the service may be asked again. */
function waitingTime(retryAfter: string | undefined): number | undefined {
  if (!retryAfter) return undefined
  const seconds = Number(retryAfter)
  const waiting = Number.isNaN(seconds) ? Date.parse(retryAfter) - Date.now() : seconds * 1000
  return waiting > 0 ? waiting : undefined
}

function retryReason(error: ServiceError): ProviderRetryReason | undefined {
  const status = refusalStatus(error)
  if (status === 429) return 'rate-limit'
  return status === 503 || status === 529 ? 'overloaded' : undefined
}
