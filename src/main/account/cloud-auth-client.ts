import { z } from 'zod'
import { type AuthState, type CloudUser, CloudUserSchema } from '../../shared/cloud-account.ts'
import type { AuthSessionStore } from './auth-session-store.ts'
import { cloudAddress } from './cloud-addresses.ts'
import { accountChanged, CloudAuthError, cloudResponseError, cloudUnreachable } from './cloud-error.ts'
import { clearLoginState, forgetAcceptedLoginCode, takeAcceptedLoginCode } from './login-challenge.ts'

export type Fetch = (address: string, options?: RequestInit) => Promise<Response>

const REQUEST_LIMIT_MS = 10_000

const SIGNED_OUT: AuthState = { status: 'signed-out' }
const authenticated = (user: CloudUser): AuthState => ({ status: 'authenticated', user })

/** The cloud writes users its own way. */
const ApiUserSchema = z
  .object({
    email: z.unknown(),
    email_verified: z.unknown(),
    image: z.unknown(),
    name: z.unknown(),
    user_id: z.unknown(),
  })
  .transform(({ email_verified: emailVerified, user_id: id, ...same }) => ({ ...same, emailVerified, id }))
  .pipe(CloudUserSchema)

const ExchangeSchema = z.object({ token: z.string().min(1), user: ApiUserSchema })
const SessionSchema = z.object({ user: ApiUserSchema })
const ServiceTokenSchema = z.object({
  token: z.string().min(1),
  expires_at: z.iso.datetime({ offset: true }),
})
const SignOutSchema = z.object({ ok: z.literal(true), logout_url: z.url() })

export type ServiceToken = z.infer<typeof ServiceTokenSchema>

/** What every call of the cloud's services carries, and whose it is. */
export interface ServiceAuthorization extends ServiceToken {
  userId: string
  /** Whether the session that it was given for is still the stored one. */
  isCurrent(): Promise<boolean>
}

/** Signing in and out, and the right to use the cloud's services in between. */
export class CloudAuthClient {
  readonly #store: AuthSessionStore
  readonly #fetch: Fetch
  /** Counts sign-outs: an answer that was asked for before one must not sign the user in again. */
  #signOuts = 0
  #finishing: Promise<AuthState | null> | undefined

  constructor(store: AuthSessionStore, fetch: Fetch) {
    this.#store = store
    this.#fetch = fetch
  }

  /** Completes the sign-in whose link has come back from the browser; null when none has. */
  finishLogin(): Promise<AuthState | null> {
    if (this.#finishing) return this.#finishing
    const login = takeAcceptedLoginCode()
    if (!login) return Promise.resolve(null)
    const signOuts = this.#signOuts
    const finishing = this.#exchange(login)
      .catch(error => {
        if (signOuts !== this.#signOuts) return null
        throw error
      })
      .finally(() => {
        if (this.#finishing === finishing) this.#finishing = undefined
      })
    this.#finishing = finishing
    return finishing
  }

  async #exchange(login: { code: string; verifier: string }): Promise<AuthState | null> {
    const signOuts = this.#signOuts
    const { revision } = await this.#store.getSnapshot()
    const response = await this.#request('/api/auth/desktop/exchange', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(login),
    })
    const body = await readJson(response)
    if (!response.ok) {
      // The cloud knows this code no longer, so trying it again is of no use.
      if (response.status === 401) forgetAcceptedLoginCode(login.code)
      throw cloudResponseError(response.status, body, 'Could not finish sign-in.')
    }
    const session = accept(ExchangeSchema, body, 'Could not finish sign-in.')
    if (signOuts !== this.#signOuts || !(await this.#store.setIfRevision(revision, session))) return null
    forgetAcceptedLoginCode(login.code)
    return authenticated(session.user)
  }

  /** Asks the cloud whether the session still holds. Without an answer the stored one counts. */
  async getState(signal?: AbortSignal): Promise<AuthState> {
    const { revision, session } = await this.#store.getSnapshot()
    if (!session) return SIGNED_OUT
    try {
      const headers = bearer(session.token)
      const response = await this.#request('/api/auth/get-session', { headers, signal })
      if (response.status === 401) {
        if (await this.#store.clearIfRevision(revision)) return SIGNED_OUT
      } else if (response.ok) {
        const { user } = SessionSchema.parse(await response.json())
        if (await this.#store.setIfRevision(revision, { token: session.token, user }))
          return authenticated(user)
      }
    } catch (error) {
      console.warn('The sign-in could not be checked:', error)
    }
    return this.getCachedState()
  }

  async getCachedState(): Promise<AuthState> {
    const session = await this.#store.get()
    return session ? authenticated(session.user) : SIGNED_OUT
  }

  async getServiceAuthorization(signal?: AbortSignal): Promise<ServiceAuthorization> {
    const { revision, session } = await this.#store.getSnapshot()
    if (!session) throw new CloudAuthError('UNAUTHORIZED', 'Sign in to use Corvana Cloud.')
    const response = await this.#request('/api/auth/token', { headers: bearer(session.token), signal })
    const body = await readJson(response)
    const isCurrent = async () => {
      const stored = await this.#store.get()
      return stored?.token === session.token && stored.user.id === session.user.id
    }
    if (!(await isCurrent())) throw accountChanged()
    if (response.status === 401) await this.#store.clearIfRevision(revision)
    const fallback = 'Unable to authorize cloud use.'
    if (!response.ok) throw cloudResponseError(response.status, body, fallback)
    return { ...accept(ServiceTokenSchema, body, fallback), isCurrent, userId: session.user.id }
  }

  async getServiceToken(): Promise<ServiceToken> {
    const { expires_at, token } = await this.getServiceAuthorization()
    return { expires_at, token }
  }

  /** Signs out on this device first, whatever the cloud says. Answers where the browser has to sign out, too. */
  async signOut(): Promise<string | null> {
    this.#signOuts += 1
    clearLoginState()
    this.#finishing = undefined
    await this.#store.clear()
    try {
      const response = await this.#request('/api/auth/sign-out', { method: 'POST' })
      if (!response.ok) return null
      return acceptedLogoutUrl(SignOutSchema.parse(await response.json()).logout_url)
    } catch (error) {
      console.warn('The cloud could not be told of the sign-out:', error)
      return null
    }
  }

  async #request(path: string, options: RequestInit): Promise<Response> {
    const address = `${cloudAddress('api')}${path}`
    const limit = AbortSignal.timeout(REQUEST_LIMIT_MS)
    const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit
    try {
      return await this.#fetch(address, { ...options, credentials: 'omit', signal })
    } catch (error) {
      throw cloudUnreachable(error)
    }
  }
}

const bearer = (token: string) => ({ Authorization: `Bearer ${token}` })

/** Nothing when there is no JSON: the status then says it all. */
async function readJson(response: Response): Promise<unknown> {
  return response.json().catch(() => undefined)
}

function accept<T>(schema: z.ZodType<T>, body: unknown, failure: string): T {
  const parsed = schema.safeParse(body)
  if (parsed.success) return parsed.data
  throw new CloudAuthError('SERVICE_UNAVAILABLE', failure, parsed.error)
}

/** The browser opens this address, so it may be the identity provider's logout page and nothing else. */
function acceptedLogoutUrl(text: string): string | null {
  const url = new URL(text)
  const isExpected =
    url.origin === new URL(cloudAddress('logout')).origin &&
    url.pathname === '/v2/logout' &&
    !url.username &&
    !url.password &&
    !url.hash
  return isExpected ? url.href : null
}
