import { isRecord } from '../../../shared/unknown-values.ts'

export const LINK_PREVIEW_LANGUAGE = 'link-preview'
export const LINK_PREVIEW_DISPLAYS = ['mention', 'link', 'card'] as const
export type LinkPreviewDisplay = (typeof LINK_PREVIEW_DISPLAYS)[number]

export interface LinkPreviewProps {
  display: LinkPreviewDisplay
  showPasteAsMenu: boolean
  title: string
  url: string
}

const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i
/**
 * One to 63 characters (1 + 61 + 1), with no hyphen at either end.
 */
const HOST_LABEL = /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/i

/** The web address that a person meant by what they typed or pasted, or null when it is none. */
export function normalizeTypedUrl(text: string): string | null {
  const typed = text.trim()
  if (!typed || /\s/.test(typed)) return null
  const hasScheme = SCHEME.test(typed)
  if (!hasScheme && /^\d+$/.test(typed)) return null
  const candidate = hasScheme ? typed : `https://${typed}`
  const host = candidate.slice(candidate.indexOf('://') + 3).split(/[/?#]/, 1)[0]!
  // Checked before parsing, since the URL parser takes a backslash for a slash and these wide full
  // stops for dots, which would hide them.
  if (!host || /[\\。．｡]/.test(host)) return null
  if (!hasScheme && (host.endsWith('.') || /[^\x00-\x7f]/.test(host))) return null
  const url = parseWebUrl(candidate)
  if (!url) return null
  const name = url.hostname.replace(/\.$/, '')
  // A single word such as `intranet` needs a written scheme to be an address; `localhost` does
  // not.
  if (!hasScheme && !name.includes('.') && name !== 'localhost') return null
  const isHostName = name.length <= 253 && name.split('.').every(label => HOST_LABEL.test(label))
  // An IPv6 host keeps its brackets in `hostname` and could not pass the label rule.
  return name.startsWith('[') || isHostName ? url.href : null
}

/** An address that is written out in full, with its scheme. */
export function strictHttpUrl(text: string): string | null {
  const address = text.trim()
  return /^https?:\/\/\S+$/i.test(address) ? (parseWebUrl(address)?.href ?? null) : null
}

function parseWebUrl(address: string): URL | null {
  if (!URL.canParse(address)) return null
  const url = new URL(address)
  return url.protocol === 'http:' || url.protocol === 'https:' ? url : null
}

export function linkPreviewDisplay(value: unknown): LinkPreviewDisplay {
  return LINK_PREVIEW_DISPLAYS.find(display => display === value) ?? 'card'
}

/** What stands for a page's title until it is known. */
export function hostFallbackTitle(url: string): string {
  return URL.canParse(url) ? new URL(url).hostname.replace(/^www\./i, '') : url
}

export function toLinkPreviewProps(value: {
  display?: unknown
  showPasteAsMenu?: unknown
  title?: unknown
  url?: unknown
}): LinkPreviewProps | null {
  const url = typeof value.url === 'string' ? normalizeTypedUrl(value.url) : null
  if (!url) return null
  const title = typeof value.title === 'string' ? value.title.trim() : ''
  return {
    display: linkPreviewDisplay(value.display),
    showPasteAsMenu: value.showPasteAsMenu === true,
    title: title || hostFallbackTitle(url),
    url,
  }
}

/** The one link that copied HTML consists of. */
export function linkFromPastedHtml(html: string): { title: string; url: string } | null {
  if (!html) return null
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const links = body.querySelectorAll('a')
  const title = links[0]?.textContent?.trim() ?? ''
  // Text beside the link, or a second link, means that the HTML is more than a link. A link around
  // just a picture passes with an empty title.
  if (links.length !== 1 || body.textContent?.trim() !== title) return null
  const url = normalizeTypedUrl(links[0]!.getAttribute('href') ?? '')
  return url ? { title, url } : null
}

export function pastedLinkPreviewProps(text: string, html: string): LinkPreviewProps | null {
  const link = linkFromPastedHtml(html)
  const url = link?.url ?? normalizeTypedUrl(text)
  if (!url) return null
  const title = link?.title && link.title !== url ? link.title : undefined
  return toLinkPreviewProps({ display: 'link', showPasteAsMenu: true, title, url })
}

export function parseLinkPreviewJson(text: string): LinkPreviewProps | undefined {
  let stored: unknown
  try {
    stored = JSON.parse(text.trim())
  } catch {
    return undefined
  }
  if (!isRecord(stored) || typeof stored.title !== 'string' || typeof stored.url !== 'string')
    return undefined
  const url = strictHttpUrl(stored.url)
  if (!url) return undefined
  // An empty title is kept here, not replaced by the host name.
  return {
    display: linkPreviewDisplay(stored.display),
    showPasteAsMenu: stored.showPasteAsMenu === true,
    title: stored.title,
    url,
  }
}

export function writeLinkPreviewJson({ display, showPasteAsMenu, title, url }: LinkPreviewProps): string {
  return JSON.stringify({ display, showPasteAsMenu, title, url })
}
