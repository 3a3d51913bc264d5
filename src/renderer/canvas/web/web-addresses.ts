import { allowedWebMedia } from '../../surface/allowed-web-media.ts'

/**
 * A canvas may come from a stranger, and an address tells him who looks at it. So its own pictures, videos and bookmarks ask
 * nothing of the web until the user wants to see it: what belongs to the canvas lies in the project, or in the canvas itself.
 */

const OWN_ADDRESS = /^(?:asset|blob|data):/i

export const mayLoad = (address: string): boolean =>
  address === '' || OWN_ADDRESS.test(address) || allowedWebMedia.get().has(address)

export const hostOf = (address: string): string => {
  const full = address.replace(/^[\\/]{2}/, 'https://')
  return URL.canParse(full) ? new URL(full).host : ''
}

/** An escape could write any of these names. */
const LOADING_STYLE = /\\|(?:image|image-set|src|url)\(/i

/** A colour or another style that would make the page load something. */
export const loadsSomething = (style: string): boolean => LOADING_STYLE.test(style)

/** Stored data without such styles, for a kit that draws whatever stands in them. */
export function withoutLoadingStyles<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(withoutLoadingStyles) as Value
  if (typeof value !== 'object' || value === null) return value
  const kept = Object.entries(value).filter(
    ([, entry]) => typeof entry !== 'string' || !loadsSomething(entry),
  )
  return Object.fromEntries(kept.map(([key, entry]) => [key, withoutLoadingStyles(entry)])) as Value
}
