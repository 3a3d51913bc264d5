import { randomBytes } from 'node:crypto'
import { BROWSER_SIGN_OUT_LIMIT_MS } from '../../shared/cloud-account.ts'
import { cloudAddress } from './cloud-addresses.ts'
import { callbackQuery } from './login-challenge.ts'

/** The browser has a sign-in of its own, which it would use for the next one without asking. It ends there. */
let pending: { nonce: string; expiresAt: number; isComplete: boolean } | undefined

/** The page of the browser that signs out there and then leads back here. */
export function buildSignOutStartUrl(logoutUrl: string): string {
  const nonce = randomBytes(32).toString('base64url')
  pending = { nonce, expiresAt: Date.now() + BROWSER_SIGN_OUT_LIMIT_MS, isComplete: false }
  const address = new URL(`${cloudAddress('webSite')}/auth/logout/start`)
  // Behind the "#", which browsers keep to themselves: the nonce reaches no server's log.
  address.hash = new URLSearchParams({ logout: logoutUrl, nonce, scheme: 'corvana' }).toString()
  return address.href
}

/** Takes `corvana://auth-logout?nonce=…` when it ends the sign-out that was started last. */
export function acceptSignOutCallbackUrl(text: string): boolean {
  const query = callbackQuery(text, 'auth-logout')
  if (!pending || pending.isComplete || Date.now() > pending.expiresAt || text.includes('#')) return false
  if (query?.size !== 1 || query.get('nonce') !== pending.nonce) return false
  pending.isComplete = true
  return true
}

/** Answers true once: the next sign-out must not be taken for finished because of this one. */
export function takeCompletedSignOut(): boolean {
  if (!pending?.isComplete) return false
  pending = undefined
  return true
}
