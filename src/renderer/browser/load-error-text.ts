import {
  type BrowserLoadError,
  PAGE_CLOSED,
  PAGE_CRASHED,
  PAGE_MISSING,
} from '../../shared/browser-records.ts'

export interface LoadErrorText {
  title: string
  detail: string
  action: 'Retry now' | 'Try again'
}

const UNREACHABLE = {
  title: "Couldn't reach this site",
  detail: 'The site refused or interrupted the connection. It may be temporarily unavailable.',
}
const NOT_FOUND = {
  title: 'Site address not found',
  detail: 'Check the address for a typo or verify your DNS connection.',
}
const TOO_SLOW = {
  title: 'This site took too long to respond',
  detail: 'The site took too long to respond. It may be temporarily unavailable.',
}

const TEXTS: Record<string, { title: string; detail: string }> = {
  ERR_INTERNET_DISCONNECTED: {
    title: "You're offline",
    detail: 'Check your internet connection, then try again.',
  },
  ERR_NAME_NOT_RESOLVED: NOT_FOUND,
  ERR_NAME_RESOLUTION_FAILED: NOT_FOUND,
  ERR_TIMED_OUT: TOO_SLOW,
  ERR_CONNECTION_TIMED_OUT: TOO_SLOW,
  ERR_CONNECTION_REFUSED: UNREACHABLE,
  ERR_CONNECTION_RESET: UNREACHABLE,
  ERR_CONNECTION_CLOSED: UNREACHABLE,
  ERR_ADDRESS_UNREACHABLE: UNREACHABLE,
  [PAGE_CRASHED]: {
    title: 'This page has stopped working',
    detail: 'It ended unexpectedly. Your other Tasks are not affected.',
  },
  [PAGE_MISSING]: {
    title: 'There is no page to show',
    detail: 'The address leads to a file to download, or to nothing at all.',
  },
  [PAGE_CLOSED]: { title: 'This page has closed itself', detail: 'You can open it again or close the Task.' },
}
const INSECURE = {
  title: 'Secure connection failed',
  detail:
    "The site's secure connection could not be verified. Check your network, system clock, or try again later.",
}
const OTHER = {
  title: "Couldn't load this page",
  detail: 'The page could not be loaded. Check your connection and try again.',
}

export function loadErrorText({
  description,
  retryAt,
  retryAttempt,
  retryLimit,
}: BrowserLoadError): LoadErrorText {
  const text = TEXTS[description] ?? (/^ERR_(?:CERT|SSL)_/.test(description) ? INSECURE : OTHER)
  if (!retryAt || !retryAttempt || !retryLimit) return { ...text, action: 'Try again' }
  return {
    title: text.title,
    detail: `The connection was interrupted. Retrying automatically (${retryAttempt} of ${retryLimit}).`,
    action: 'Retry now',
  }
}
