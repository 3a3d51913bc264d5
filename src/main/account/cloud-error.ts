import { z } from 'zod'
import { UserError } from '../base/user-error.ts'

export type CloudErrorCode =
  'UNAUTHORIZED' | 'FORBIDDEN' | 'TOO_MANY_REQUESTS' | 'SERVICE_UNAVAILABLE' | 'BAD_REQUEST'

/** Any failure of the cloud, with a sentence for the user. */
export class CloudAuthError extends UserError {
  override name = 'CloudAuthError'

  constructor(code: CloudErrorCode, message: string, cause?: unknown) {
    super(message, { code, cause })
  }
}

export const cloudUnreachable = (cause: unknown) =>
  new CloudAuthError(
    'SERVICE_UNAVAILABLE',
    "Couldn't reach Corvana Cloud. Check your connection and try again.",
    cause,
  )

/** The session that a call began with is no longer the stored one. */
export const accountChanged = () => new CloudAuthError('UNAUTHORIZED', 'Your account changed. Please retry.')

const ErrorBodySchema = z.object({
  error: z.object({ code: z.unknown(), message: z.unknown() }).partial(),
})

const CODES: Record<number, CloudErrorCode> = {
  401: 'UNAUTHORIZED',
  403: 'FORBIDDEN',
  429: 'TOO_MANY_REQUESTS',
}

/** What an unsuccessful answer means to the user. The cloud's own sentence counts where it gives one. */
export function cloudResponseError(status: number, body: unknown, fallback: string): CloudAuthError {
  if (status >= 500) {
    const message = 'Corvana Cloud is having trouble. Try again in a moment.'
    return new CloudAuthError('SERVICE_UNAVAILABLE', message)
  }
  const { code, message } = ErrorBodySchema.safeParse(body).data?.error ?? {}
  const told = typeof message === 'string' && message.trim() ? message : fallback
  return new CloudAuthError(
    CODES[status] ?? 'BAD_REQUEST',
    code === 'RATE_LIMIT' ? 'Too many attempts. Try again in an hour.' : told,
  )
}

const MESSAGES: Record<number, string> = {
  401: 'Your sign-in expired. Sign in to Corvana again.',
  403: 'This account cannot use Corvana Cloud yet. Check your access.',
  429: 'Too many requests. Please wait before trying again.',
}

/** The same for the account's own calls and the model service, which answer with a bare status. */
export function cloudHttpError(status: number): CloudAuthError {
  if (status === 402) {
    return new CloudAuthError('FORBIDDEN', 'Not enough credits. Buy a plan in Credits to continue.')
  }
  const fallback = MESSAGES[status] ?? 'Corvana Cloud could not complete the request.'
  return cloudResponseError(status, undefined, fallback)
}
