import { beforeEach, expect, test, vi } from 'vitest'
import type { AuthState } from '../../shared/cloud-account.ts'

const auth = vi.hoisted(() => ({ finishLogin: vi.fn(), getState: vi.fn(), signOut: vi.fn() }))
vi.mock('../base/ipc.ts', () => ({ ipc: { client: { auth } } }))
const { finishLogin, isSignedIn, refreshLoginState, signOut } = await import('./login-session.ts')

const signedIn: AuthState = {
  status: 'authenticated',
  user: { email: 'ada@example.com', emailVerified: true, id: 'ada', image: null, name: 'Ada' },
}

beforeEach(async () => {
  sessionStorage.clear()
  auth.getState.mockResolvedValue(signedIn)
  expect(await refreshLoginState()).toBe(true)
})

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
  const asked = early ?? ask()
  finishSignOut({ browserOpened: false })
  await signingOut
  answer(signedIn)
  expect(await asked).toBe(false)
  expect(isSignedIn()).toBe(false)
})
