/*
 * Sorts what an update attempt has thrown into a reason, decides whether another attempt makes
 * sense, and takes paths out of messages. The error's own type and message come first, and its
 * direct cause is asked only when they say nothing. Retrying follows the same reasons, except that
 * HTTP errors go by their status.
 */
import type { UpdaterStatus } from '../../shared/updater-status.ts'

export type UpdateErrorReason = NonNullable<NonNullable<UpdaterStatus['error']>['reason']>

export class UpdateFeedHttpError extends Error {
  override name = 'UpdateFeedHttpError'

  constructor(readonly status: number) {
    super(`Update feed responded with ${status}`)
  }
}

const TIME_OUT =
  /\btimed?\s*out\b|timeout|ETIMEDOUT|ERR_TIMED_OUT|ERR_CONNECTION_TIMED_OUT|NSURLErrorDomain.*-1001/i
const NETWORK =
  /\b(?:ECONNRESET|ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED|ERR_CONNECTION_RESET|ERR_CONNECTION_CLOSED|ERR_NAME_NOT_RESOLVED)\b|network connection was lost|internet connection appears to be offline|a server with the specified hostname could not be found|could not connect to the server|NSURLErrorDomain.*-100[3459]/i

const reasonIn = (text: string): UpdateErrorReason | undefined => {
  // Asked first, so a text that fits both patterns counts as a time-out.
  if (TIME_OUT.test(text)) return 'timeout'
  return NETWORK.test(text) ? 'network' : undefined
}

/** What the user can do something about, or nothing. */
export function classifyUpdateError(error: unknown): UpdateErrorReason | undefined {
  if (error instanceof UpdateFeedHttpError) return 'server'
  const message = error instanceof Error ? error.message : String(error)
  if (/read-only volume/i.test(message)) return 'read-only-location'
  if (error instanceof Error && error.name === 'TimeoutError') return 'timeout'
  const reason = reasonIn(message)
  if (reason || !(error instanceof Error)) return reason
  const { cause } = error
  // Node's `fetch` throws a bare "fetch failed" and puts the real trouble in the cause. A cause
  // with code ECONNREFUSED and message "x" is read as "ECONNREFUSED x", which gives 'network'.
  // Only one level is followed.
  if (!(cause instanceof Error) || cause === error) return undefined
  return reasonIn(`${'code' in cause ? cause.code : ''} ${cause.message}`)
}

const PASSING_STATUSES = new Set([408, 429, 500, 502, 503, 504])

export function isRetryableUpdateError(error: unknown): boolean {
  // All HTTP errors have the reason 'server', so the status has to decide: 503 is tried again, 404
  // is not.
  if (error instanceof UpdateFeedHttpError) return PASSING_STATUSES.has(error.status)
  const reason = classifyUpdateError(error)
  return reason === 'network' || reason === 'timeout'
}

/** A path may hold the user's name. */
export function redactUpdateErrorPaths(message: string): string {
  return message.replace(/\/(?:Applications|Library|Users|Volumes|private|var|tmp)\b\S*/g, '<path>')
}
