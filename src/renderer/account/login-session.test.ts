/*
 * Checks that late answers about the login can't undo a sign-out, and that a session which ended
 * elsewhere is treated differently from a sign-out. The ipc client is mocked, so each test decides
 * what the main process answers and when. The session lives in the module and is shared by the
 * tests, so each one starts by signing Ada in again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AuthState } from '../../shared/cloud-account.ts'

/**
 * `vi.mock` is moved above the other statements, so the object its factory uses has to be hoisted
 * too.
 */
const auth = vi.hoisted(() => ({ finishLogin: vi.fn(), getState: vi.fn(), signOut: vi.fn() }))
vi.mock('../base/ipc.ts', () => ({ ipc: { client: { auth } } }))
const { finishLogin, isSignedIn, isUndecided, noticeEndedSession, refreshLoginState, signOut } = await import(
  './login-session.ts'
)

const signedIn: AuthState = {
  status: 'authenticated',
  user: { email: 'ada@example.com', emailVerified: true, id: 'ada', image: null, name: 'Ada' },
}

beforeEach(async () => {
  sessionStorage.clear()
  auth.getState.mockResolvedValue(signedIn)
  expect(await refreshLoginState()).toBe(true)
})

// `finishLogin` is only tried before: once a sign-out is pending, it checks the browser's sign-out
// instead.
test.each([
  ['before', 'who is signed in', auth.getState, refreshLoginState],
  ['before', 'how a sign-in ended', auth.finishLogin, finishLogin],
  ['during', 'who is signed in', auth.getState, refreshLoginState],
])('what was asked %s a sign-out signs nobody in again: %s', async (when, _, procedure, ask) => {
  let answer = (_state: AuthState) => {}
  procedure.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  let finishSignOut = (_outcome: object) => {}
  auth.signOut.mockReturnValueOnce(
    new Promise(resolve => {
      finishSignOut = resolve
    }),
  )
  const early = when === 'before' ? ask() : undefined
  const signingOut = signOut()
  // In the 'during' case the sign-out has already raised the generation once, and it is the second
  // raise, at its end, that outdates this question.
  const asked = early ?? ask()
  finishSignOut({ browserOpened: false })
  await signingOut
  answer(signedIn)
  expect(await asked).toBe(false)
  expect(isSignedIn()).toBe(false)
})

test('a session that ended elsewhere leaves the user at work, a sign-out asks who is there', async () => {
  await noticeEndedSession()
  expect(isSignedIn()).toBe(true)
  auth.getState.mockResolvedValue({ status: 'signed-out' })
  await noticeEndedSession()
  // Not undecided although nobody is signed in, because the guest choice was set.
  expect([isSignedIn(), isUndecided()]).toEqual([false, false])

  auth.getState.mockResolvedValue(signedIn)
  // Signing in removes the guest choice, which would otherwise make the last expectation fail.
  await refreshLoginState()
  auth.getState.mockResolvedValue({ status: 'signed-out' })
  auth.signOut.mockResolvedValueOnce({ browserOpened: false })
  // What the sign-out has cut off notices it, too.
  await Promise.all([signOut(), noticeEndedSession()])
  // `signOut` marks itself as running before its first await, so the notice returns at once and
  // sets no guest choice.
  expect(isUndecided()).toBe(true)
})
