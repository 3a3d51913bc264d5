import { HISTORY_TOO_LARGE, type UsageLimit } from '../../../shared/agent-tools/agent-run.ts'
import { sanitizeToolValue } from '../../../shared/agent-tools/redaction.ts'
import type { RunFailure } from '../../../shared/conversation.ts'
import { errorMessage } from '../../../shared/error-message.ts'

/** What the user reads under a message whose run failed. */

const GENERAL_FAILURE = "Couldn't complete this request. Please try again."
const MAX_DETAILS_LENGTH = 16_000

export function runFailureOf(
  { errorText, usageLimit }: { errorText: string; usageLimit?: UsageLimit },
  message = usageLimit ? usageLimitText(usageLimit) : GENERAL_FAILURE,
): RunFailure {
  const value = sanitizeToolValue(providerMessage(errorText))
  const details = typeof value === 'string' ? value : JSON.stringify(value)
  return { message, details: (details.trim() || 'The Agent runtime failed.').slice(0, MAX_DETAILS_LENGTH) }
}

/** The failure of a request that never became a run, or of its stream. */
export function requestFailure(error: unknown): RunFailure {
  const errorText = errorMessage(error, String(error))
  return runFailureOf({ errorText }, historyIssueOf(error))
}

/** Providers answer with JSON, sometimes after a few words; its sentence is what a person can read. */
export function providerMessage(errorText: string): string {
  const start = errorText.indexOf('{')
  try {
    const answer = JSON.parse(errorText.slice(start)) as { error?: { message?: unknown } } | null
    const message = answer?.error?.message
    return typeof message === 'string' ? errorText.slice(0, start) + message : errorText
  } catch {
    return errorText
  }
}

/** A conversation that grew too long can't be sent again: only this sentence tells the user what to do. */
function historyIssueOf(error: unknown): string | undefined {
  const { code, data } = (error ?? {}) as { code?: unknown; data?: { issues?: unknown } }
  if (code !== 'BAD_REQUEST' || !Array.isArray(data?.issues)) return undefined
  return data.issues.flatMap((issue: { message?: unknown; params?: { reason?: unknown } } | null) => {
    const message = issue?.params?.reason === HISTORY_TOO_LARGE ? issue.message : undefined
    return typeof message === 'string' && message.length > 0 && message.length <= 1000 ? message : []
  })[0]
}

export function usageLimitText({ resetsAt }: UsageLimit, now = new Date()): string {
  const reset = resetsAt === undefined ? undefined : new Date(resetsAt * 1000)
  if (!reset || !(reset > now)) {
    return "You've reached your usage limit. Try again later, or choose another model."
  }
  const isToday = reset.toDateString() === now.toDateString()
  const time = reset.toLocaleString(undefined, {
    hour: 'numeric',
    minute: '2-digit',
    ...(!isToday && { month: 'short', day: 'numeric' }),
  })
  return `You've reached your usage limit. It resets at ${time}; until then, choose another model.`
}
