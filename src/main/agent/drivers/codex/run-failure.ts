import type { AgentRunEvent, UsageLimit } from '../../../../shared/agent-tools/agent-run.ts'
import { redactSensitiveText } from '../../../../shared/agent-tools/redaction.ts'
import { adviceForText } from '../failure-advice.ts'
import { CodexClientError, CodexRefusal } from './app-server-client.ts'
import type { CodexError, CodexTurn } from './protocol.ts'

const MAX_DETAILS = 16_000

/** What the user can do about the failures that Codex names. Others keep the chat's general sentence. */
const ADVICE: Record<string, string> = {
  contextWindowExceeded: 'This conversation is too long for the model. Start a new conversation to continue.',
  unauthorized: 'Codex is signed out. Type /login to sign in, then try again.',
  modelNotFound: 'This model is not available to your account. Choose another model.',
  serverOverloaded: 'The model is busy at the moment. Try again later, or choose another model.',
}

/** Signing in would delete the key, also when it is given up half-way. */
const REFUSED_KEY =
  'OpenAI did not accept the API key that Codex has stored. Store another one with “codex login --with-api-key”.'

/** The event that ends a failed run. */
export function failureEvent(
  error: unknown,
  { usageLimit, usesApiKey }: { usageLimit?: UsageLimit; usesApiKey?: boolean } = {},
): AgentRunEvent {
  if (!(error instanceof Error)) return turnFailure(error as CodexError, usageLimit, usesApiKey)
  const errorText = redactSensitiveText(error.message).slice(0, MAX_DETAILS)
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

function turnFailure(
  error: CodexError,
  usageLimit: UsageLimit | undefined,
  usesApiKey = false,
): AgentRunEvent {
  const { additionalDetails, codexErrorInfo, message } = error
  const text = [message, additionalDetails].filter(Boolean).join('\n')
  const errorText = redactSensitiveText(text).slice(0, MAX_DETAILS)
  const kind = failureKind(codexErrorInfo)
  if (kind === 'usageLimitExceeded') return { type: 'error', errorText, usageLimit: usageLimit ?? {} }
  // Versions before 0.177 tell some kinds only in words.
  const advice =
    (usesApiKey && kind === 'unauthorized' && REFUSED_KEY) || ADVICE[kind] || adviceForText(errorText)
  return {
    type: 'error',
    errorText,
    ...(advice && { failure: { message: advice, details: errorText } }),
  }
}

/** Some kinds come as an object that holds the server's answer. */
function failureKind(info: CodexError['codexErrorInfo']): string {
  if (typeof info !== 'object' || info === null) return info ?? ''
  const [[kind, details] = ['', undefined]] = Object.entries(info)
  const { httpStatusCode } = (details ?? {}) as { httpStatusCode?: number | null }
  return httpStatusCode === 401 ? 'unauthorized' : kind
}

/** The plan, the sign-in or the network failed the turn, so its session is as good as before. */
const HARMLESS = new Set([
  'httpConnectionFailed',
  'internalServerError',
  'rateLimitExceeded',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
  'responseTooManyFailedAttempts',
  'serverOverloaded',
  'unauthorized',
  'usageLimitExceeded',
])

/** Whether the next message can go on in the session; else it starts a new one with the history. */
export function leavesSessionUsable({ error, status }: CodexTurn): boolean {
  return status !== 'failed' || HARMLESS.has(failureKind(error?.codexErrorInfo))
}

/**
 * Codex answered, but not with the session: it cleans up old ones, the user may have removed them, and it words that in
 * many ways.
 */
export function isSessionRefusal(error: unknown): boolean {
  return error instanceof CodexClientError && error.code !== undefined
}
