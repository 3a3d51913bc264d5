/**
 * Takes secrets out of what agents and tools say, before it is stored, logged or traced. The patterns look for a
 * boundary before they start, so that a long run of letters is read once and not once for each of its letters.
 */

const REDACTED = '[redacted]'

const SENSITIVE_WORDS = [
  'password',
  'passwd',
  'secret',
  'token',
  'credential',
  'authorization',
  'cookie',
  'apikey',
  'accesskey',
  'privatekey',
]

export function isSensitiveName(name: string): boolean {
  const plain = name.toLowerCase().replace(/[_.-]/g, '')
  return SENSITIVE_WORDS.some(word => plain.includes(word))
}

const PRIVATE_KEY =
  /-----BEGIN [A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----[\s\S]*?(?:-----END [A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----|$)/g
const URL_USER = /(?<=(?<![\w+.-])[a-z][a-z0-9+.-]{0,30}:\/\/)[^\s/?#"'<>@]+(?:@[^\s/?#"'<>@]+)*(?=@)/gi
/** One word after the scheme, but for `digest`, whose parts fill the line. */
const AUTHORIZATION =
  /(?<![\w-])((?:proxy-)?authorization["']?[ \t]*[:=][ \t]*["']?)(?:(?:bearer|basic|token)[ \t]+[^\s"',;]+|digest[ \t]+[^\r\n]+)/gi
/** Cookies are a list of pairs; the value ends with the line or with the quotation mark before the name. */
const COOKIES = /(?<![\w-])((?:set-)?cookie[ \t]*:[ \t]*)[^\r\n"']+/gi
/** The names of pairs and options; the value is only read once the name turns out to be a sensitive one. */
const ASSIGNMENT = /(?<![\w.-])([A-Za-z_][\w.-]*)["']?[ \t]*[:=][ \t]*/g
const OPTION = /(?<![\w.-])(--?[A-Za-z][\w.-]*)[ \t]+(?!-)/g
const VALUE = /"(?:[^"\\\r\n]|\\.)*"|'(?:[^'\\\r\n]|\\.)*'|(?!\[redacted)[^\s,;&"'(){}[\]]+/y
const CURL_USER = /(?<=\s)(-u[ \t]*|--user(?:[ \t]+|=))("[^"]*"|'[^']*'|\S+)/g

const KNOWN_SECRETS = [
  // Model services
  /(?<![\w-])sk-(?:ant-|proj-|svcacct-|or-)?[\w-]{16,}/g,
  /(?<![\w-])AIza[\w-]{30,}/g,
  /(?<![\w-])hf_[A-Za-z0-9]{20,}/g,
  // Source hosting, packages and payment
  /(?<![\w-])gh[pousr]_[A-Za-z0-9]{20,}/g,
  /(?<![\w-])github_pat_\w{20,}/g,
  /(?<![\w-])glpat-[\w-]{16,}/g,
  /(?<![\w-])npm_[A-Za-z0-9]{20,}/g,
  /(?<![\w-])[sr]k_(?:live|test)_[A-Za-z0-9]{16,}/g,
  // Chat services and clouds
  /(?<![\w-])xox[abeoprs]-[\w-]{10,}/g,
  /(?<![\w-])xapp-[\w-]{10,}/g,
  /(?<![\w-])(?:AKIA|ASIA)[A-Z0-9]{16}(?![A-Z0-9])/g,
  // JSON web tokens
  /(?<![\w-])eyJ[\w-]{8,}\.[\w-]{8,}\.[\w-]*/g,
]

/** The same text without its secrets. What has none comes back unchanged. */
export function redactSensitiveText(text: string): string {
  const withoutHeaders = text
    .replace(PRIVATE_KEY, '[redacted private key]')
    .replace(URL_USER, REDACTED)
    .replace(AUTHORIZATION, `$1${REDACTED}`)
    .replace(COOKIES, `$1${REDACTED}`)
  const withoutPairs = hideValues(hideValues(withoutHeaders, OPTION), ASSIGNMENT)
  const withoutUsers = withoutPairs.includes('curl')
    ? withoutPairs.replace(/^.*\bcurl\b.*$/gm, line => line.replace(CURL_USER, `$1${REDACTED}`))
    : withoutPairs
  return KNOWN_SECRETS.reduce((result, pattern) => result.replace(pattern, REDACTED), withoutUsers)
}

function hideValues(text: string, names: RegExp): string {
  let result = ''
  let copied = 0
  names.lastIndex = 0
  for (let match = names.exec(text); match; match = names.exec(text)) {
    if (!isSensitiveName(match[1] as string)) continue
    VALUE.lastIndex = names.lastIndex
    const value = VALUE.exec(text)?.[0]
    if (!value) continue
    const quote = /^["']/.exec(value)?.[0] ?? ''
    result += `${text.slice(copied, names.lastIndex)}${quote}${REDACTED}${quote}`
    copied = names.lastIndex + value.length
    names.lastIndex = copied
  }
  return result + text.slice(copied)
}

export const SENSITIVE_OUTPUT_PLACEHOLDER = '[Sensitive tool output omitted.]'
const SCAN_BUDGET = 4096

/** Arguments that tell what a call reads. */
const SOURCE_KEYS = ['command', 'filepath', 'path', 'pattern', 'query']
const CREDENTIAL_FILE =
  /(?:^|[\s/\\"'=:])(?:\.env(?!\.(?:example|sample|template))(?:\.[\w-]+)?|\.npmrc|\.netrc|\.pgpass|\.git-credentials|\.htpasswd|id_(?:rsa|dsa|ecdsa|ed25519)|[\w.-]+\.(?:pem|p12|pfx|key|keystore)|credentials(?:\.\w+)?|auth\.json|secrets?\.\w+)(?=$|[\s"'/\\;|&)*])/i

type Members = Record<string, unknown>

/** `{name: 'API_KEY', value: …}` hides a secret under a harmless key. */
function namesSecret(members: Members): boolean {
  return [members.name, members.key].some(name => typeof name === 'string' && isSensitiveName(name))
}

function isSecretPair(list: readonly unknown[]): boolean {
  return list.length === 2 && typeof list[0] === 'string' && isSensitiveName(list[0])
}

/**
 * Whether a tool call's value, or what the call returns, may hold secrets that no pattern finds. A value too large to
 * look through counts as one.
 */
export function isSensitiveToolValue(value: unknown): boolean {
  const pending: unknown[] = [value]
  for (let visited = 0; pending.length > 0; visited += 1) {
    if (visited >= SCAN_BUDGET) return true
    const current = pending.pop()
    if (typeof current !== 'object' || current === null) continue
    if (Array.isArray(current)) {
      if (isSecretPair(current)) return true
      if (current.length > SCAN_BUDGET) return true
      pending.push(...current)
      continue
    }
    const members = current as Members
    for (const key of Object.keys(members)) {
      const member = members[key]
      if (isSensitiveName(key) || (key === 'value' && namesSecret(members))) return true
      const isSource = SOURCE_KEYS.includes(key.toLowerCase().replace(/[_.-]/g, ''))
      if (isSource && [member].flat().some(source => typeof source === 'string' && readsSecret(source)))
        return true
      pending.push(member)
    }
  }
  return false
}

function readsSecret(source: string): boolean {
  return CREDENTIAL_FILE.test(source) || redactSensitiveText(source) !== source
}

/** A tool's value as JSON text without its secrets. Throws for one that can't be looked through completely. */
export function serializeToolValue(value: unknown): string {
  const seen = new Set<object>()
  let visited = 0
  const clean = (current: unknown): unknown => {
    visited += 1
    if (visited > SCAN_BUDGET) throw new Error('Tool value exceeds the trajectory scan budget.')
    if (typeof current === 'string') return redactSensitiveText(current)
    if (typeof current !== 'object' || current === null) return current
    if (seen.has(current)) throw new Error('Tool value contains a repeated object reference.')
    seen.add(current)
    if (Array.isArray(current)) return isSecretPair(current) ? [current[0], REDACTED] : current.map(clean)
    const members = current as Members
    let hidesValue: boolean
    try {
      hidesValue = namesSecret(members)
    } catch {
      throw new Error('Tool value contains an unreadable associated field.')
    }
    return Object.fromEntries(
      Object.keys(members).map(key => {
        const isSecret = isSensitiveName(key) || (key === 'value' && hidesValue)
        return [key, isSecret ? REDACTED : clean(members[key])]
      }),
    )
  }
  return JSON.stringify(clean(value)) ?? 'null'
}

const MAX_STORED_LENGTH = 8000
const CUT_LENGTH = 7800

function cutText(text: string): string {
  if (text.length <= MAX_STORED_LENGTH) return text
  return `${text.slice(0, CUT_LENGTH)}\n… [tool value truncated: persisted ${CUT_LENGTH} of ${text.length} characters]`
}

/** What of a tool's input or output is kept with the conversation. */
export function sanitizeToolValue(value: unknown): unknown {
  try {
    if (typeof value !== 'string') return sanitizeData(value)
    const json = parseJsonText(value)
    if (!json) return cutText(redactSensitiveText(value))
    return value.length > MAX_STORED_LENGTH ? SENSITIVE_OUTPUT_PLACEHOLDER : sanitizeData(json.value)
  } catch {
    return SENSITIVE_OUTPUT_PLACEHOLDER
  }
}

function sanitizeData(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  const text = serializeToolValue(value)
  return text.length > MAX_STORED_LENGTH ? cutText(text) : JSON.parse(text)
}

/** Log lines begin with brackets too, so only what really parses is taken for JSON. */
function parseJsonText(text: string): { value: unknown } | undefined {
  const trimmed = text.trim()
  if (!/^(?:\{[\s\S]*\}|\[[\s\S]*\])$/.test(trimmed)) return undefined
  try {
    return { value: JSON.parse(trimmed) }
  } catch {
    return undefined
  }
}
