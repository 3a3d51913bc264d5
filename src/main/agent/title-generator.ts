import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import { cleanTitleText } from '../../shared/title-text.ts'
import { agentDriver } from './agents.ts'
import type { AgentDriver } from './drivers/driver.ts'

const MAX_REQUESTS = 16
const MAX_RUNNING = 2
const TIME_LIMIT_MS = 30_000
const MAX_PROMPT_LENGTH = 2048
const MAX_TITLE_LENGTH = 24

export interface TitleRequest {
  driverId: AgentDriverId
  prompt: string
  signal?: AbortSignal
  currentTitle?: string
  /** Comes after all requests of those who can't wait, and never takes their place. */
  isPatient?: boolean
}

/** A one-line title, or null when there is none in time: a title is never worth an error. */
export type TitleGenerator = (request: TitleRequest) => Promise<string | null>

export function createTitleGenerator(
  driverOf: (id: AgentDriverId) => AgentDriver = agentDriver,
): TitleGenerator {
  let requests = 0
  let running = 0
  const waiting: (() => void)[] = []
  const patient: (() => void)[] = []

  const startNext = () => {
    while (running < MAX_RUNNING && waiting.length + patient.length > 0) {
      running += 1
      const start = waiting.shift() ?? patient.shift()
      start?.()
    }
  }

  return async ({ driverId, prompt, signal, currentTitle, isPatient = false }) => {
    if ((requests >= MAX_REQUESTS && !isPatient) || signal?.aborted) return null
    if (!isPatient) requests += 1
    const limit = AbortSignal.any([AbortSignal.timeout(TIME_LIMIT_MS), ...(signal ? [signal] : [])])
    const expired = new Promise<null>(resolve => {
      limit.addEventListener('abort', () => resolve(null), { once: true })
    })
    const answer = (async () => {
      await new Promise<void>(resolve => {
        const queue = isPatient ? patient : waiting
        queue.push(resolve)
        startNext()
      })
      try {
        if (limit.aborted) return null
        const request = { prompt: prompt.slice(0, MAX_PROMPT_LENGTH), currentTitle, signal: limit }
        // Raced here too, so that a driver which ignores the signal doesn't keep its place.
        return await Promise.race([driverOf(driverId).generateTitle?.(request) ?? null, expired])
      } finally {
        running -= 1
        startNext()
      }
    })()
    try {
      const title = await Promise.race([answer, expired])
      return title === null ? null : acceptTitle(title)
    } catch {
      return null
    } finally {
      if (!isPatient) requests -= 1
    }
  }
}

/** Agents like to add quotation marks, Markdown or an explanation; only a short plain line is a title. */
export function acceptTitle(answer: string): string | null {
  const line = answer.trim()
  if (/[\r\n]/.test(line)) return null
  const unquoted = /^(["'“‘「『])(.*)(["'”’」』])$/.exec(line)?.[2] ?? line
  const title = cleanTitleText(unquoted)
  const length = [...title].length
  return length >= 1 && length <= MAX_TITLE_LENGTH && !/[\0-\x1f\x7f-\x9f]/.test(title) ? title : null
}
