// Both the page and Node have it; this folder's types know neither.
declare const URL: new (address: string) => { protocol: string }

/** What an address in a document or a table may be, and what it stands for. */

export const ASSET_URL_PREFIX = 'asset:'

/** A path beside the document's own file: neither an address with a scheme nor one that starts at a root. */
export function isRelativeMediaPath(address: string): boolean {
  return !/^(?:[a-z][a-z\d+.-]*:|\/|\\\\|#|\?)/i.test(address)
}

export function isSupportedMediaUrl(address: string): boolean {
  if (!address || /\s/.test(address)) return false
  if (address.startsWith(ASSET_URL_PREFIX)) return address.length > ASSET_URL_PREFIX.length
  return isRelativeMediaPath(address) || isWebAddress(address)
}

function isWebAddress(address: string): boolean {
  try {
    return /^https?:$/.test(new URL(address).protocol)
  } catch {
    return false
  }
}
