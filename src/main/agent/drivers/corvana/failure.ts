import type { AgentRunEvent, UsageLimit } from '../../../../shared/agent-tools/agent-run.ts'
import { redactSensitiveText } from '../../../../shared/agent-tools/redaction.ts'
import { errorMessage } from '../../../../shared/error-message.ts'
import { cloudHttpError, cloudUnreachable } from '../../../account/cloud-error.ts'
import { UserError } from '../../../base/user-error.ts'
import { adviceForText } from '../failure-advice.ts'
import { asError, refusalStatus } from './retries.ts'

export const BROKEN_OFF = 'The answer broke off. Check your connection and try again.'

const MAX_DETAILS = 16_000
/** These statuses say it all; what the service adds would only repeat it in other words. */
const PLAIN_STATUSES = [401, 403]
/** Neither will be better with the next message. */
const LIMITS = [402, 429]

/** The event that ends a failed run. `hasBegun` tells that the answer broke off in the middle. */
export function failureEvent(cause: unknown, hasBegun: boolean): AgentRunEvent {
  const error = asError(cause)
  const status = refusalStatus(error)
  if (error instanceof UserError) return ended(error.message)
  if (status === undefined) {
    // Not the error itself: it holds the whole conversation.
    console.warn(`The model service could not be heard: ${error.message} ${errorMessage(error.cause, '')}`)
    return ended(hasBegun ? BROKEN_OFF : cloudUnreachable(error).message)
  }
  const { message } = cloudHttpError(status)
  if (LIMITS.includes(status)) return ended(message, message, {})
  if (PLAIN_STATUSES.includes(status)) return ended(message)
  return ended(adviceForText(error.message) ?? message, error.message)
}

function ended(message: string, reason = message, usageLimit?: UsageLimit): AgentRunEvent {
  const details = redactSensitiveText(reason).slice(0, MAX_DETAILS)
  return {
    type: 'error',
    errorText: details,
    failure: { message, details },
    ...(usageLimit && { usageLimit }),
  }
}
