import { fileOpenTarget } from '../../../shared/file-types.ts'
import { normalizeTypedUrl } from './link-preview.ts'

/**
 * Addresses that a link may hold. Documents link to project assets and to schemes that only the user's other programs
 * know, so all pass but those that would run as a script when clicked.
 */
export function isAllowedLinkAddress(address: string): boolean {
  // The page ignores control characters and blanks in front of and inside a scheme.
  return !/^(?:javascript|vbscript):/i.test(address.replace(/[\u0000-\u0020]/g, ''))
}

export const EMAIL_ADDRESS = /^[^\s@:/]+@(?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+[a-z]{2,}$/i

/** "notes.md" would be a host, too. */
export const isFileName = (text: string): boolean =>
  /^[^\s/:]+$/.test(text.trim()) && fileOpenTarget({ fileName: text.trim(), kind: 'file' }) !== null

/** What somebody has written as the address of a link: a page without its scheme, or else what leads there as it is. */
export function meantAddress(text: string): string {
  const address = text.trim()
  if (EMAIL_ADDRESS.test(address)) return `mailto:${address}`
  const isPage = !/^(?:[a-z][a-z\d+.-]*:(?!\d)|[./#?])/i.test(address) && !isFileName(address)
  return isPage && normalizeTypedUrl(address) !== null ? `https://${address}` : address
}
