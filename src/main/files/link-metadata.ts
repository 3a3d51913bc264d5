/*
 * Fetches a web page and draws from its first mebibyte a title and an icon, the icon as a data URL
 * that needs no further request. The HTML is searched with patterns rather than parsed, and sizes,
 * tag counts and time are capped because the page may hold anything. A failed page request
 * rejects, whereas a failed icon only leads to the next candidate. The title is read first and
 * doesn't depend on the icons.
 */
import { type PublicRequestOptions, readBody, requestPublicUrl } from '../base/public-request.ts'

/** The title and the icon of a web page, for a link to it. */
export interface LinkMetadata {
  title?: string
  faviconUrl?: string
}

const MAX_PAGE_BYTES = 1024 * 1024
const MAX_ICON_BYTES = 256 * 1024
const MAX_ICON_CANDIDATES = 8
const MAX_TITLE_LENGTH = 256
/** With the marks and blanks in it that nobody sees. */
const MAX_WRITTEN_TITLE = 64 * 1024
/** Of one name. More has no page that means well. */
const MAX_TAGS = 10_000
/** For all icons together: the title is there already, and somebody waits for it. */
const ICON_TIME_LIMIT_MS = 10_000

const ICON_TYPES = new Set([
  'image/avif',
  'image/apng',
  'image/bmp',
  'image/gif',
  'image/ico',
  'image/jpeg',
  'image/png',
  'image/vnd.microsoft.icon',
  'image/webp',
  'image/x-ms-bmp',
  'image/x-icon',
])

/**
 * Keys are lower case, because names are lowered before they are looked up here.
 */
const CHARACTERS: Record<string, string> = {
  amp: '&',
  apos: "'",
  copy: '©',
  gt: '>',
  hellip: '…',
  laquo: '«',
  ldquo: '“',
  lsquo: '‘',
  lt: '<',
  mdash: '—',
  nbsp: '\u00a0',
  ndash: '–',
  quot: '"',
  raquo: '»',
  rdquo: '”',
  reg: '®',
  rsquo: '’',
  trade: '™',
}

/**
 * Decodes in a single pass, so what comes out isn't decoded again: &amp;lt; turns into &lt; and
 * not into a bracket.
 */
function decodeReferences(text: string): string {
  return text.replace(/&(?:#(?:x([0-9a-f]+)|(\d+))|([a-z]+));/gi, (written, hex, decimal, name) => {
    if (name) return CHARACTERS[name.toLowerCase()] ?? written
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    // String.fromCodePoint throws above 0x10ffff, so such a number stays as it was written.
    return code <= 0x10ffff ? String.fromCodePoint(code) : written
  })
}

/*
 * The page is a stranger's, and the main process reads it: no pattern here may begin its search anew at each character of
 * what it has just read to the end.
 */

function cleanTitle(text: string): string {
  // Tags go before references are decoded. The other way round, a title that writes &lt;b&gt; to
  // show a tag would lose it.
  const words = decodeReferences(text.replace(/<[^<>]*>/g, ''))
  return words.replace(/\s+/g, ' ').trim().slice(0, MAX_TITLE_LENGTH)
}

type Attributes = Record<string, string>

function* tagsOf(html: string, name: string): Generator<Attributes> {
  let count = 0
  // A tag without its closing bracket runs to the end of the page as one match, and the search
  // goes on behind it. A page of nothing but openings is therefore passed over once.
  for (const [tag] of html.matchAll(new RegExp(`<${name}\\b[^>]*`, 'gi'))) {
    const attributes: Attributes = {}
    // The lookbehind lets a name begin only at its first character. Without it, a long word with
    // no equals sign would be tried again from each of its letters.
    for (const [, key, double, single, bare] of tag.matchAll(
      /(?<![^\s"'=<>/])([^\s"'=<>/]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g,
    )) {
      // The first of two attributes with the same name wins, as in a browser.
      attributes[key!.toLowerCase()] ??= decodeReferences(double ?? single ?? bare ?? '')
    }
    yield attributes
    count += 1
    if (count === MAX_TAGS) return
  }
}

function titleElement(html: string): string {
  const tag = /<title\b[^>]*/i.exec(html)
  if (!tag) return ''
  // One more for the closing bracket, which the pattern leaves out. In <title>Hi</title> the tag
  // has 6 characters, so the text starts at 7.
  const start = tag.index + tag[0].length + 1
  const text = html.slice(start, start + MAX_WRITTEN_TITLE)
  // Without an end tag the search answers -1, which becomes 0 and so an empty title, not the rest
  // of the page.
  return text.slice(0, Math.max(0, text.search(/<\/title\s*>/i)))
}

export function titleOfPage(html: string): string | undefined {
  const title = cleanTitle(titleElement(html))
  if (title) return title
  const tags = [...tagsOf(html, 'meta')].filter(({ content }) => content)
  const candidates = [
    tags.find(({ property }) => property?.toLowerCase() === 'og:title'),
    tags.find(({ name }) => name?.toLowerCase() === 'twitter:title'),
  ]
  // Cleaned before the choice, so an og:title of mere blanks gives way to the one for Twitter.
  return candidates.map(tag => cleanTitle(tag?.content ?? '')).find(Boolean)
}

/** Smaller is better; undefined for a link that leads to no icon. */
function iconRank(rel: string): number | undefined {
  const words = rel.toLowerCase().split(/\s+/)
  if (words.includes('icon')) return words.includes('alternate') || words.includes('shortcut') ? 1 : 0
  if (words.includes('apple-touch-icon')) return 2
  return words.includes('fluid-icon') ? 3 : undefined
}

export function iconCandidates(html: string, pageAddress: string): string[] {
  const ranks = new Map<string, number>()
  const add = (href: string, rank: number) => {
    if (!URL.canParse(href, pageAddress)) return
    const url = new URL(href, pageAddress)
    if (!/^https?:$/.test(url.protocol)) return
    // An address that is named twice keeps its better rank: a /favicon.ico that the page links as
    // its icon stays at 0 when it is added below with 4.
    ranks.set(url.href, Math.min(rank, ranks.get(url.href) ?? rank))
  }
  for (const { href, rel } of tagsOf(html, 'link')) {
    const rank = href && rel ? iconRank(rel) : undefined
    if (rank !== undefined) add(href!, rank)
  }
  add('/favicon.ico', 4)
  return [...ranks]
    .sort(([a, first], [b, second]) => first - second || a.localeCompare(b))
    .slice(0, MAX_ICON_CANDIDATES)
    .map(([address]) => address)
}

const isFine = (status = 0) => status >= 200 && status < 300

async function readIcon(address: string, options: PublicRequestOptions): Promise<string | undefined> {
  const response = await requestPublicUrl(address, options)
  // Parameters are cut off, since the bare type is both looked up and written into the data URL.
  const type = response.headers['content-type']?.split(';')[0]?.trim() ?? ''
  const body =
    isFine(response.statusCode) && ICON_TYPES.has(type)
      ? await readBody(response, { maxBytes: MAX_ICON_BYTES, whole: true })
      : undefined
  response.destroy()
  return body && `data:${type};base64,${body.toString('base64')}`
}

async function findIcon(candidates: readonly string[], options: PublicRequestOptions) {
  // One signal for the whole loop, put after the caller's options so that it replaces theirs. Once
  // it fires, the request under way fails and the remaining candidates are skipped.
  const signal = AbortSignal.timeout(ICON_TIME_LIMIT_MS)
  for (const address of candidates) {
    if (signal.aborted) return undefined
    const icon = await readIcon(address, { ...options, signal }).catch(() => undefined)
    if (icon) return icon
  }
  return undefined
}

export async function readLinkMetadata(
  address: string,
  options: PublicRequestOptions = {},
): Promise<LinkMetadata> {
  const response = await requestPublicUrl(address, options)
  const isPage = isFine(response.statusCode) && response.headers['content-type']?.includes('text/html')
  const body = isPage ? await readBody(response, { maxBytes: MAX_PAGE_BYTES, whole: false }) : undefined
  response.destroy()
  if (!body) return {}
  const html = body.toString()
  const title = titleOfPage(html)
  const faviconUrl = await findIcon(iconCandidates(html, address), options)
  // The address itself may hold a secret.
  console.info('Link preview metadata resolved.', { host: new URL(address).host, title })
  return { ...(title && { title }), ...(faviconUrl && { faviconUrl }) }
}
