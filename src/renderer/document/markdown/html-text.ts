const COMMON_ENTITIES: Record<string, string> = {
  amp: '&',
  apos: "'",
  gt: '>',
  lt: '<',
  nbsp: '\u00a0',
  quot: '"',
}
const namedEntities = new Map(Object.entries(COMMON_ENTITIES))

/** Turns character references into their characters, as a page does with text and attribute values. */
export function decodeEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(
    /&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z][a-z\d]*));/gi,
    (reference, decimal, hex, name) => {
      if (name) return decodeNamed(name) ?? reference
      const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex, 16)
      const isCharacter = code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff)
      return isCharacter ? String.fromCodePoint(code) : '\ufffd'
    },
  )
}

function decodeNamed(name: string): string | undefined {
  let character = namedEntities.get(name)
  if (character === undefined) {
    // The page knows all 2,000 of them; a text area's content is text, whatever it holds.
    const area = document.createElement('textarea')
    area.innerHTML = `&${name};`
    character = area.value
    namedEntities.set(name, character)
  }
  return character === `&${name};` ? undefined : character
}

export interface HtmlTag {
  name: string
  closing: boolean
  attribute: (name: string) => string | undefined
}

const TAG = /^<(\/?)([a-z][a-z\d-]*)/i

/** Reads one tag; comments and declarations are none. */
export function readHtmlTag(html: string): HtmlTag | undefined {
  const match = TAG.exec(html)
  if (!match) return undefined
  const name = match[2]!.toLowerCase()
  let attributes: Map<string, string> | undefined
  return {
    name,
    // Pages take "</br>" for a line break, too.
    closing: match[1] === '/' && name !== 'br',
    attribute: name => {
      attributes ??= readAttributes(html.slice(match[0].length))
      return attributes.get(name)
    },
  }
}

function readAttributes(text: string): Map<string, string> {
  const attributes = new Map<string, string>()
  const pattern = /([^\s=/>"']+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'=<>`]+)))?/g
  for (const [, name, double, single, bare] of text.matchAll(pattern)) {
    const key = name!.toLowerCase()
    if (!attributes.has(key)) attributes.set(key, decodeEntities(double ?? single ?? bare ?? ''))
  }
  return attributes
}

/** Elements that stand apart from the text around them. */
export const BLOCK_TAGS = new Set(
  (
    'address article aside blockquote body caption center dd details dialog div dl dt fieldset figcaption figure ' +
    'footer form h1 h2 h3 h4 h5 h6 header hgroup hr li main menu nav ol optgroup option p pre section select summary ' +
    'table tbody td tfoot th thead tr ul'
  ).split(' '),
)
