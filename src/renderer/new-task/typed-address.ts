import topLevelDomains from 'tlds'

/** Tells whether what was typed is an address to open or words to search for. */

const SCHEME_PREFIX = /^[a-z][a-z0-9+.-]*:\/\//i
const DOTTED_IPV4 = /^\d{1,3}(?:\.\d{1,3}){3}$/
const LABEL = /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/i

let knownDomains: Set<string> | undefined

function isTopLevelDomain(name: string): boolean {
  // The package writes international domains in their own letters, addresses have them in ASCII.
  knownDomains ??= new Set(topLevelDomains.map(domain => URL.parse(`http://a.${domain}`)!.hostname.slice(2)))
  return knownDomains.has(name)
}

function isDomain(host: string): boolean {
  const labels = host.replace(/\.$/, '').split('.')
  return labels.length >= 2 && labels.every(label => LABEL.test(label)) && isTopLevelDomain(labels.at(-1)!)
}

/** The parser also takes short, octal and hexadecimal forms, and would open a version number. */
function isTypedIpv4(host: string, text: string): boolean {
  const typed = /^[^/?#:]*/.exec(text)![0]
  return DOTTED_IPV4.test(host) && typed === host
}

/** The address to open, or null for a text to search for. */
export function parseTypedAddress(typed: string): string | null {
  const text = typed.trim()
  if (text === '' || /\s/.test(text)) return null
  if (SCHEME_PREFIX.test(text)) return isHttpUrl(text) ? new URL(text).href : null
  const url = URL.parse(`https://${text}`)
  if (!url || url.username || url.password) return null
  const host = url.hostname.toLowerCase()
  const isOwnName = host === 'localhost' || host.endsWith('.localhost')
  if (!isOwnName && !isTypedIpv4(host, text) && !isDomain(host)) return null
  // Servers on this computer, as developers start them, seldom speak https.
  if (isOwnName) url.protocol = 'http:'
  return url.href
}

export function isHttpUrl(text: string): boolean {
  const protocol = URL.parse(text)?.protocol
  return protocol === 'http:' || protocol === 'https:'
}
