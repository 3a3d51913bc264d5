/** Addresses and titles of web pages, cut to what may be kept on a Task or handed to an agent. */

interface ParsedUrl {
  hostname: string
  href: string
  origin: string
  password: string
  pathname: string
  protocol: string
  username: string
}
/** Both pages and the main process have it; only the shared room's own types don't name it. */
declare const URL: new (url: string) => ParsedUrl

export const MAX_TAB_URL_LENGTH = 2048
const MAX_PARSED_URL_LENGTH = 2 * 1024 * 1024
const MAX_TITLE_CHARACTERS = 160

/** The address alone: a name and a password that stand in it are shown and kept nowhere. */
function parseWebUrl(value: unknown): ParsedUrl | null {
  if (typeof value !== 'string') return null
  try {
    const url = new URL(value)
    if (url.protocol !== 'http:' && url.protocol !== 'https:') return null
    url.username = ''
    url.password = ''
    return url
  } catch {
    // Not an absolute address.
    return null
  }
}

const WITH_LOGIN = /^https?:\/\/[^/?#]*@/i

export const hasLogin = (url: string): boolean => WITH_LOGIN.test(url)

export function parseHttpUrl(value: unknown): string | null {
  return parseWebUrl(value)?.href ?? null
}

export function parseTabUrl(value: unknown): string | null {
  return typeof value === 'string' && value.length <= MAX_TAB_URL_LENGTH ? parseHttpUrl(value) : null
}

export function webHostName(value: unknown): string | undefined {
  return parseWebUrl(value)?.hostname
}

/** Where a page is, for agents: query and fragment may hold what the user typed or a session's secret. */
export function contextPageLocation(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.length > MAX_PARSED_URL_LENGTH) return undefined
  const url = parseWebUrl(value)
  if (!url) return undefined
  const location = url.origin + url.pathname
  return location.length <= MAX_TAB_URL_LENGTH ? location : undefined
}

export function clampBrowserTitle(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const start = value.slice(0, MAX_TITLE_CHARACTERS * 2).trim()
  return [...start].slice(0, MAX_TITLE_CHARACTERS).join('') || undefined
}

/** Page icons are fetched by the main process, which accepts only these. */
export function normalizeFaviconUrl(value: unknown): string | null {
  const url = value === '' ? null : parseTabUrl(value)
  return url !== null && url.length <= MAX_TAB_URL_LENGTH ? url : null
}

/** The address under which a page of ours loads a favicon; empty when there is none. */
export function faviconProxyUrl(value: unknown): string {
  const url = normalizeFaviconUrl(value)
  return url === null ? '' : `corvana-favicon://icon/${encodeURIComponent(url)}`
}
