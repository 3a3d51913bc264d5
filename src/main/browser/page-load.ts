import type { BrowserLoadError } from '../../shared/browser-records.ts'

/** How the loading of one browser Task's page stands. */
export interface PageLoad {
  url: string
  isLoading: boolean
  loadError: BrowserLoadError | null
  /** Only what the application itself loads is tried again. After a click in the page, the user decides. */
  retries: { allowed: boolean; done: number }
}

export type LoadFailure = Pick<BrowserLoadError, 'code' | 'description' | 'url'>

/** The server or the way to it failed for a moment; another attempt may well succeed. */
const PASSING_ERRORS = new Set([
  'ERR_CONNECTION_ABORTED',
  'ERR_CONNECTION_CLOSED',
  'ERR_CONNECTION_RESET',
  'ERR_CONNECTION_TIMED_OUT',
  'ERR_HTTP2_PROTOCOL_ERROR',
  'ERR_NETWORK_CHANGED',
  'ERR_QUIC_PROTOCOL_ERROR',
  'ERR_TIMED_OUT',
])
const RETRY_DELAYS_MS = [500, 2000]

const NO_RETRIES = { allowed: false, done: 0 }

export function loadingPage(url: string, retries: PageLoad['retries'] = NO_RETRIES): PageLoad {
  return { url, isLoading: true, loadError: null, retries }
}

export function loadedPage(url: string): PageLoad {
  return { url, isLoading: false, loadError: null, retries: NO_RETRIES }
}

/** The failed load, and after how long it is tried again, if it is. */
export function failedPage(
  load: PageLoad,
  failure: LoadFailure,
  now: number,
): { load: PageLoad; retryAfterMs?: number } {
  const { allowed, done } = load.retries
  const retryAfterMs = allowed && PASSING_ERRORS.has(failure.description) ? RETRY_DELAYS_MS[done] : undefined
  const url = failure.url || load.url
  const failed = { isLoading: false, url }
  if (retryAfterMs === undefined) {
    return { load: { ...failed, loadError: { ...failure, url }, retries: load.retries } }
  }
  const retry = { retryAt: now + retryAfterMs, retryAttempt: done + 1, retryLimit: RETRY_DELAYS_MS.length }
  const loadError = { ...failure, url, ...retry }
  return { load: { ...failed, loadError, retries: { allowed, done: done + 1 } }, retryAfterMs }
}
