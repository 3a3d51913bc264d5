import {
  type AuthState,
  BROWSER_SIGN_OUT_LIMIT_MS,
  type CloudUser,
  type SignInIntent,
} from '../../shared/cloud-account.ts'
import { ipc } from '../base/ipc.ts'
import { keptText } from '../base/kept-value.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'

/**
 * Who uses the window. The main process knows the account; this page keeps a copy, and two choices that outlive a
 * reload of the window but not the application: to go on without an account, and a sign-out that the browser has
 * still to finish.
 */

const GUEST = 'corvana-guest-mode'
const LOGOUT_PENDING = 'corvana-browser-logout-pending'
/** Until when the browser can finish the sign-out, in ms. Absent when no browser could be opened for it. */
const LOGOUT_EXPIRES = 'corvana-browser-logout-expires'

// Earlier versions kept it beyond the end of the application, which left nobody to finish the sign-out.
keptText(LOGOUT_PENDING, stored => stored, '').write(undefined)

interface LoginSession {
  /** Undefined until the main process has answered for the first time. */
  readonly user: CloudUser | null | undefined
  readonly isSigningOut: boolean
}

const session = new ValueStore<LoginSession>({ isSigningOut: false, user: undefined })
/** Raised by every sign-out: what was asked before one must not sign the user in again. */
let generation = 0

/** Tells everybody, also when only one of the choices in the page's storage has changed. */
function change(changes: Partial<LoginSession> = {}): void {
  session.set({ ...session.get(), ...changes })
}

export const subscribeLoginSession = session.subscribe

/** Told when somebody signs in or out, but not when it is first known who is there. */
export function onLoginUserChange(listener: () => void): () => void {
  let { user } = session.get()
  return session.subscribe(() => {
    const before = user
    user = session.get().user
    if (before !== undefined && before?.id !== user?.id) listener()
  })
}

/** What a component reads of the session with one of the functions below. */
export function useLoginSession<Value>(read: () => Value): Value {
  return useStoreValue(session, read)
}

export const getLoginUser = (): CloudUser | null => session.get().user ?? null
export const isSignedIn = (): boolean => Boolean(session.get().user)
export const isGuestMode = (): boolean => sessionStorage.getItem(GUEST) === 'true'
export const isSigningOut = (): boolean => session.get().isSigningOut
export const isBrowserLogoutPending = (): boolean => sessionStorage.getItem(LOGOUT_PENDING) === 'true'
/** The browser was opened for the sign-out, and may still finish it. */
export const isBrowserLogoutOpen = (): boolean =>
  isBrowserLogoutPending() && sessionStorage.getItem(LOGOUT_EXPIRES) !== null
/** Nobody is signed in, and nobody has chosen to do without. */
export const isUndecided = (): boolean => session.get().user === null && !isGuestMode()

/** The user goes on without an account. */
export function enterGuestMode(): void {
  sessionStorage.setItem(GUEST, 'true')
  change()
}

function applyLoginState(state: AuthState): boolean {
  const user = state.status === 'authenticated' ? state.user : null
  if (user) sessionStorage.removeItem(GUEST)
  change({ user })
  return isSignedIn()
}

export async function refreshLoginState(): Promise<boolean> {
  const asked = generation
  const state = await ipc.client.auth.getState()
  return asked === generation ? applyLoginState(state) : isSignedIn()
}

/** The session may have ended elsewhere. Whoever is at work goes on without it, and isn't sent to the welcome. */
export async function noticeEndedSession(): Promise<void> {
  if (isSigningOut() || !isSignedIn()) return
  const asked = generation
  const { status } = await ipc.client.auth.getState()
  if (asked === generation && status === 'signed-out') {
    sessionStorage.setItem(GUEST, 'true')
    change({ user: null })
  }
}

export class BrowserLogoutPendingError extends Error {
  override name = 'BrowserLogoutPendingError'
  override message = 'Finish browser sign-out before signing in again.'
}

/** Opens the browser. Still signed in there, it would bring the last user back without asking. */
export async function startLogin(intent: SignInIntent): Promise<void> {
  dropExpiredLogout()
  if (isSigningOut() || isBrowserLogoutOpen()) throw new BrowserLogoutPendingError()
  if (isBrowserLogoutPending()) endBrowserLogout()
  await ipc.client.auth.startLogin({ intent })
}

/** Takes up a sign-in that has come back from the browser; false when there is none. */
export async function finishLogin(): Promise<boolean> {
  if (isBrowserLogoutPending()) {
    await finishBrowserLogout()
    return false
  }
  const asked = generation
  const state = await ipc.client.auth.finishLogin()
  return state !== null && asked === generation ? applyLoginState(state) : false
}

function endBrowserLogout(): void {
  sessionStorage.removeItem(LOGOUT_PENDING)
  sessionStorage.removeItem(LOGOUT_EXPIRES)
  change()
}

/** The link back is no longer accepted then, so waiting for it would keep the user out for good. */
function dropExpiredLogout(): void {
  if (isBrowserLogoutOpen() && Date.now() >= Number(sessionStorage.getItem(LOGOUT_EXPIRES))) {
    endBrowserLogout()
  }
}

/** Signs out on this device, and opens the browser to sign out there. Again, when that wasn't finished. */
export async function signOut(): Promise<{ browserOpened: boolean }> {
  const wasPending = isBrowserLogoutPending()
  generation += 1
  sessionStorage.setItem(LOGOUT_PENDING, 'true')
  change({ isSigningOut: true })
  let answer: { browserOpened: boolean }
  try {
    answer = await ipc.client.auth.signOut()
  } catch (error) {
    if (!wasPending) sessionStorage.removeItem(LOGOUT_PENDING)
    change({ isSigningOut: false })
    throw error
  }
  generation += 1
  if (answer.browserOpened) {
    sessionStorage.setItem(LOGOUT_EXPIRES, String(Date.now() + BROWSER_SIGN_OUT_LIMIT_MS))
  } else sessionStorage.removeItem(LOGOUT_EXPIRES)
  change({ isSigningOut: false, user: null })
  return answer
}

/** Whether the browser has finished the sign-out by now. */
export async function finishBrowserLogout(): Promise<boolean> {
  if (isSigningOut() || !isBrowserLogoutPending()) return false
  const asked = generation
  const isFinished = await ipc.client.auth.finishLogout()
  if (asked !== generation) return false
  if (isFinished) endBrowserLogout()
  else dropExpiredLogout()
  return isFinished
}

/** What a screen says when signing out went wrong. */
export const SIGN_OUT_FAILURES = {
  notCleared: 'Corvana could not clear the saved session file. Please try again.',
  notOpened: 'Signed out on this device. Could not open the browser to finish signing out.',
}

const signInScreens = new Set<() => void>()

/** For a screen that signs in: it takes up what comes back from the browser and shows how that went. */
export function takeLoginCallbacks(screen: () => void): () => void {
  signInScreens.add(screen)
  return () => signInScreens.delete(screen)
}

/** The browser's answer may come when the user has left the sign-in for something else: then `otherwise` has it. */
export function followLoginCallbacks(otherwise: () => void): () => void {
  return window.browser.onAuthCallback(() => {
    if (signInScreens.size === 0) otherwise()
    else for (const screen of [...signInScreens]) screen()
  })
}
