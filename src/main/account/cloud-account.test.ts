import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ADA, StandInCloud } from '../../../e2e/cloud.ts'
import { AuthSessionStore } from './auth-session-store.ts'
import { CloudApiClient } from './cloud-api-client.ts'
import { CloudAuthClient } from './cloud-auth-client.ts'
import { notifyCloudUserChanged } from './cloud-user-changes.ts'
import { acceptSignInCallbackUrl, createLoginChallenge } from './login-challenge.ts'
import { paymentPageUrl } from './payment-page.ts'

/** The account against the stand-in cloud, with a key ring that turns texts around. */

const turned = (text: string) => [...text].reverse().join('')
const keyRing = {
  isEncryptionAvailable: () => true,
  // On Linux the store also asks for the backend's name, and would refuse to write a token under
  // 'basic_text' or 'unknown'.
  getSelectedStorageBackend: (): ReturnType<Electron.SafeStorage['getSelectedStorageBackend']> =>
    'gnome_libsecret',
  encryptString: (text: string) => Buffer.from(turned(text)),
  decryptString: (bytes: Buffer) => turned(bytes.toString()),
}

let cloud: StandInCloud
let folder: string
let file: string
beforeEach(async () => {
  cloud = await StandInCloud.start()
  for (const [name, value] of Object.entries(cloud.env)) vi.stubEnv(name, value)
  // The store warns when it can't read a saved sign-in, which one test brings about on purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = mkdtempSync(path.join(tmpdir(), 'corvana-account-'))
  file = path.join(folder, 'auth-session.json')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
  await cloud.close()
})

/** The account as a new run of the application finds it. */
function run(storage = keyRing) {
  // A new store has nothing in memory, so a second call within a test learns of the sign-in only
  // from the file.
  const store = new AuthSessionStore(file, storage, notifyCloudUserChanged)
  const auth = new CloudAuthClient(store, fetch)
  return { api: new CloudApiClient(signal => auth.getServiceAuthorization(signal), fetch), auth, store }
}

/**
 * Leaves an accepted callback waiting for `finishLogin`. The challenge is created afresh for each
 * call, and the callback belongs to no particular store or client.
 */
function comeBackFromBrowser(user = ADA): void {
  acceptSignInCallbackUrl(
    cloud.signIn(`${cloud.address}/auth/desktop?challenge=${createLoginChallenge()}`, user),
  )
}

const exchanges = () => cloud.requests.filter(request => request.endsWith('/exchange')).length

test('one exchange answers everyone who waits, and the next run knows the user', async () => {
  const { auth, store } = run()
  comeBackFromBrowser()
  const signedIn = { status: 'authenticated', user: ADA }
  // Both calls start before either has an answer, so they must share one request; a second
  // exchange would show in the count.
  expect(await Promise.all([auth.finishLogin(), auth.finishLogin()])).toEqual([signedIn, signedIn])
  expect(exchanges()).toBe(1)
  // The callback was used up by the exchange, so nothing is left to finish.
  expect(await auth.finishLogin()).toBeNull()

  const { token = '' } = (await store.get()) ?? {}
  // The file holds the token reversed and then in base64, so the plain text must not appear in it.
  expect(readFileSync(file, 'utf8')).not.toContain(token)
  const next = run()
  expect(await next.auth.getState()).toEqual(signedIn)
  // A cloud in trouble says nothing about the session, so the saved user stays signed in. Only the
  // ended session further down removes the file.
  cloud.answers['GET /api/auth/get-session'] = () => ({ status: 503 })
  expect(await next.auth.getState()).toEqual(signedIn)
  delete cloud.answers['GET /api/auth/get-session']
  cloud.endSessions()
  expect(await next.auth.getState()).toEqual({ status: 'signed-out' })
  expect(existsSync(file)).toBe(false)
})

test('a sign-out while the cloud still answers a sign-in stays a sign-out', async () => {
  const { auth } = run()
  comeBackFromBrowser()
  let answer = (_: object) => {}
  // The exchange stays open until the test calls `answer`, so the sign-out can be placed between
  // request and reply.
  cloud.answers['POST /api/auth/desktop/exchange'] = () =>
    new Promise(resolve => {
      answer = resolve
    })
  const finishing = auth.finishLogin()
  // Without this wait the sign-out could come before the request, and the late reply would go
  // untested.
  await vi.waitFor(() => expect(exchanges()).toBe(1))
  expect(await auth.signOut()).toBe(`${cloud.address}/v2/logout?client=corvana`)
  const user = { email: 'ada@example.com', email_verified: true, image: null, name: null, user_id: 'ada' }
  answer({ body: { token: 'late', user } })
  // The late token must be dropped: the sign-out has changed the store since the exchange began.
  expect(await finishing).toBeNull()
  expect(await auth.getState()).toEqual({ status: 'signed-out' })
})

test('a sign-out while the cloud still confirms the session stays a sign-out', async () => {
  const { auth } = run()
  comeBackFromBrowser()
  await auth.finishLogin()
  let answer = (_: object) => {}
  // Resolves once the session request has arrived, which proves that `getState` is waiting for the
  // cloud when the sign-out starts.
  const asked = new Promise<void>(resolve => {
    cloud.answers['GET /api/auth/get-session'] = () => {
      resolve()
      return new Promise(settle => {
        answer = settle
      })
    }
  })
  const checking = auth.getState()
  await asked
  await auth.signOut()
  const user = { email: 'ada@example.com', email_verified: true, image: null, name: null, user_id: 'ada' }
  // The reply confirms the user, yet it was asked for before the sign-out and must not bring the
  // session or its file back.
  answer({ body: { user } })
  expect(await checking).toEqual({ status: 'signed-out' })
  expect(existsSync(file)).toBe(false)
})

test('a sign-out leads the browser nowhere but to the identity provider', async () => {
  const { auth } = run()
  // In turn a foreign host, the right address with a fragment, and text that doesn't parse as an
  // address. The sign-out itself still succeeds and answers null in place of an address.
  for (const logout_url of [
    'https://elsewhere.test/v2/logout',
    `${cloud.address}/v2/logout#x`,
    'no address',
  ]) {
    cloud.answers['POST /api/auth/sign-out'] = () => ({ body: { ok: true, logout_url } })
    expect(await auth.signOut()).toBeNull()
  }
})

test('a failed exchange says why, and can be tried again unless the code is spent', async () => {
  const { auth } = run()
  comeBackFromBrowser()
  const name = 'POST /api/auth/desktop/exchange'
  // The order counts: all five attempts use the same callback, so each rejection shows that the
  // answer before it left the code usable. The 401 comes last because it spends the code, after
  // which `finishLogin` answers null.
  for (const [answer, message] of [
    [{ status: 503 }, 'Corvana Cloud is having trouble. Try again in a moment.'],
    [{ status: 429, body: { error: { code: 'RATE_LIMIT' } } }, 'Too many attempts. Try again in an hour.'],
    [{ status: 400, body: { error: { message: 'Use your work account.' } } }, 'Use your work account.'],
    [{ status: 200, body: {} }, 'Could not finish sign-in.'],
    [{ status: 401 }, 'Could not finish sign-in.'],
  ] as const) {
    cloud.answers[name] = () => answer
    await expect(auth.finishLogin()).rejects.toThrow(message)
  }
  expect(await auth.finishLogin()).toBeNull()
})

test('a token is never written in the clear, and a damaged file is no sign-in', async () => {
  const session = { token: 'secret', user: ADA }
  await run().store.set(session)
  // Differs from the good key ring only in the backend's name, which the store asks for on Linux
  // alone.
  const weak = run({ ...keyRing, getSelectedStorageBackend: () => 'basic_text' })
  if (process.platform === 'linux') {
    // The session now lives in this store's memory, and the file that the first store wrote is
    // gone.
    expect(await weak.store.set(session)).toEqual({ persisted: false })
    expect(await weak.store.get()).toEqual(session)
    expect(existsSync(file)).toBe(false)
  }
  // The version is right but the token and user are missing, so the record fails the schema and
  // the store deletes the file.
  writeFileSync(file, '{"version":1}')
  expect(await run().store.get()).toBeUndefined()
  expect(existsSync(file)).toBe(false)
})

test('what one user asked for is never answered to another', async () => {
  const { api, auth, store } = run()
  await expect(api.account()).rejects.toThrow('Sign in to use Corvana Cloud.')
  comeBackFromBrowser()
  await auth.finishLogin()
  expect(await api.account()).toMatchObject({ balance: { balance: 1200 }, entries: [], userId: ADA.id })

  cloud.answers['GET /v1/me/balance'] = () => ({ status: 402 })
  await expect(api.account()).rejects.toMatchObject({ code: 'FORBIDDEN' })
  // The user changes while the balance is under way: Ada's request is answered after the store
  // already holds another user, so the result must be refused.
  cloud.answers['GET /v1/me/balance'] = async () => {
    await store.set({ token: 'other', user: { ...ADA, id: 'user_eve' } })
    return { body: { balance: 7, by_type: {} } }
  }
  await expect(api.account()).rejects.toThrow('Your account changed. Please retry.')
})

test('a card is asked for on the payment provider’s pages alone', () => {
  const page = 'https://checkout.stripe.com/c/pay/cs_1'
  expect(paymentPageUrl(page, 'checkout')).toBe(page)
  // Each address departs from the accepted page in one point: scheme, host ending, port, user
  // name, or subdomain. The empty text is no address at all.
  for (const address of [
    page.replace('https', 'http'),
    page.replace('.com', '.com.evil.test'),
    page.replace('.com', '.com:8443'),
    page.replace('checkout', 'me@checkout'),
    page.replace('checkout', 'billing'),
    '',
  ]) {
    expect(() => paymentPageUrl(address, 'checkout')).toThrow('The payment page could not be opened.')
  }
})
