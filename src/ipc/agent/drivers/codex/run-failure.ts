/*
 * Turns whatever ended a Codex run into one `error` event for the chat. A thrown `Error` is judged
 * by its class and code, while any other value is read as the protocol's own error and looked up
 * in `ADVICE` by its kind. Both paths carry redacted, shortened text, and add `failure` only when
 * there is a sentence to show.
 */
import type { AgentRunEvent, UsageLimit } from '../../../../shared/agent-run.ts'
import { redactSensitiveText } from '../../../../shared/agent-tools/redaction.ts'
import { CodexClientError, CodexRefusal } from './app-server-client.ts'
import type { CodexError } from './protocol.ts'

const MAX_DETAILS = 16_000

/** What the user can do about the failures that Codex names. Others keep the chat's general sentence. */
const ADVICE: Record<string, string> = {
  contextWindowExceeded: 'This conversation is too long for the model. Start a new conversation to continue.',
  unauthorized: 'Codex is signed out. Type /login to sign in, then try again.',
  modelNotFound: 'This model is not available to your account. Choose another model.',
  serverOverloaded: 'The model is busy at the moment. Try again later, or choose another model.',
}

/** The event that ends a failed run. */
export function failureEvent(error: unknown, usageLimit?: UsageLimit): AgentRunEvent {
  if (!(error instanceof Error)) return turnFailure(error as CodexError, usageLimit)
  // Redacted before the cut: a secret split at the limit might no longer be recognised.
  const errorText = redactSensitiveText(error.message).slice(0, MAX_DETAILS)
  // The order matters: a refusal speaks for itself, ENOENT means that the program was not found,
  // and a client error counts as a stop only without a code. Everything else leaves `message`
  // undefined.
  const message =
    error instanceof CodexRefusal
      ? error.message
      : 'code' in error && error.code === 'ENOENT'
        ? 'Codex is not installed. Choose Set up to install it.'
        : error instanceof CodexClientError && error.code === undefined
          ? 'Codex stopped unexpectedly. Send your message again to continue.'
          : undefined
  return {
    type: 'error',
    errorText,
    ...(message && { failure: { message, details: errorText } }),
  }
}

function turnFailure(error: CodexError, usageLimit: UsageLimit | undefined): AgentRunEvent {
  const { additionalDetails, codexErrorInfo, message } = error
  const text = [message, additionalDetails].filter(Boolean).join('\n')
  const errorText = redactSensitiveText(text).slice(0, MAX_DETAILS)
  // Info that is no string becomes '', which has no entry in `ADVICE`.
  const kind = typeof codexErrorInfo === 'string' ? codexErrorInfo : ''
  // Without known limits the event still carries `{}`, so it remains recognisable as a usage
  // limit.
  if (kind === 'usageLimitExceeded') return { type: 'error', errorText, usageLimit: usageLimit ?? {} }
  const advice = ADVICE[kind]
  return {
    type: 'error',
    errorText,
    ...(advice && { failure: { message: advice, details: errorText } }),
  }
}

/** Codex cleans up old sessions, and the user may have removed them. */
export function isLostSession(error: unknown): boolean {
  return error instanceof CodexClientError && /no rollout found|thread not found/i.test(error.message)
}
