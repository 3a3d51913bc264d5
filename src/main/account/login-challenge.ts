import { createHash, randomBytes } from 'node:crypto'

/*
 * A sign-in starts here, goes on in the browser and comes back as a link that any page or program could have opened.
 * Only the one that answers our own challenge counts, and only once; the code in it is worth nothing without the
 * verifier, which never leaves this process but to the cloud.
 */

let pending: { challenge: string; verifier: string } | undefined
let accepted: { code: string; verifier: string } | undefined

/** Replaces an earlier sign-in that nobody finished. */
export function createLoginChallenge(): string {
  const verifier = randomBytes(32).toString('base64url')
  const challenge = createHash('sha256').update(verifier, 'ascii').digest('base64url')
  pending = { challenge, verifier }
  accepted = undefined
  return challenge
}

export function forgetLoginChallenge(challenge: string): void {
  if (pending?.challenge === challenge) pending = undefined
}

/** Takes `corvana://auth?code=…&challenge=…` when it belongs to the sign-in that was started last. */
export function acceptSignInCallbackUrl(text: string): boolean {
  const query = callbackQuery(text, 'auth')
  const code = query?.get('code') ?? ''
  const challenge = query?.get('challenge')
  if (!pending || query?.size !== 2 || challenge !== pending.challenge) return false
  if (!/^[\w-]{32,128}$/.test(code)) return false
  accepted = { code, verifier: pending.verifier }
  pending = undefined
  return true
}

/** The query of a link to this application with the given host and nothing unusual about it. */
export function callbackQuery(text: string, host: string): URLSearchParams | undefined {
  if (!URL.canParse(text)) return undefined
  const url = new URL(text)
  const isOurs = url.protocol === 'corvana:' && url.host === host && /^\/?$/.test(url.pathname)
  return isOurs && !url.username && !url.password ? url.searchParams : undefined
}

/** Stays until it is forgotten, so that a failed exchange can be tried again. */
export function takeAcceptedLoginCode(): { code: string; verifier: string } | undefined {
  return accepted
}

export function forgetAcceptedLoginCode(code: string): void {
  if (accepted?.code === code) accepted = undefined
}

export function clearLoginState(): void {
  pending = undefined
  accepted = undefined
}
