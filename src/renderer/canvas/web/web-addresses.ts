import { atom } from 'tldraw'
import type { WebMediaGate } from '../../surface/asked-media.tsx'

/**
 * A canvas may come from a stranger, and an address tells him who looks at it. So nothing is asked of the web until the
 * user wants to see it: what belongs to the canvas lies in the project, or in the canvas itself.
 */

const allowed = atom<ReadonlySet<string>>('allowed web addresses', new Set())

const OWN_ADDRESS = /^(?:asset|blob|data):/i

export const mayLoad = (address: string): boolean =>
  address === '' || OWN_ADDRESS.test(address) || allowed.get().has(address)

export function allowLoading(...addresses: string[]): void {
  allowed.update(before => new Set([...before, ...addresses]))
}

/** For the documents and tables on a canvas. */
export const WEB_MEDIA: WebMediaGate = { allowLoading, mayLoad }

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
