import { CloudAuthError } from './cloud-error.ts'

/**
 * Where the maker's cloud is. A release is built with these settings; a build without them reads them when it starts.
 * With neither there is no cloud, and everything local works all the same.
 */
const ADDRESSES = {
  api: () => process.env.CORVANA_CLOUD_API_URL,
  /** Where signing in and out begins in the browser. */
  webSite: () => process.env.CORVANA_CLOUD_SITE_URL,
  /** The identity provider's, the only one that a sign-out may lead to. */
  logout: () => process.env.CORVANA_CLOUD_LOGOUT_URL,
}

/** A build without it has nobody to sign in, and no agent of its own. */
export const hasCloud = (): boolean => Boolean(ADDRESSES.api())

export function cloudAddress(name: keyof typeof ADDRESSES): string {
  const address = ADDRESSES[name]()
  if (!address) {
    const message = 'This build of Corvana has no cloud to sign in to. Everything local works without it.'
    throw new CloudAuthError('SERVICE_UNAVAILABLE', message)
  }
  return address.replace(/\/+$/, '')
}
